#pragma once

#include <functional>
#include <string>
#include <utility>
#include <vector>

/// Measures so that a busy machine makes no difference. A benchmark is a program that ends so:
///
///     int main()
///     {
///         Scene scene(1000);
///         return Bench::count({"sprites", "instructions each", 450}, 1000, [&] { scene.draw(); });
///     }
///
/// It prints `name figure unit limit` and gives the program's result: 0, or 1 if the figure is past the limit.
class Bench {
public:
    struct Figure {
        std::string name;
        std::string unit;
        double limit;
    };

    /// For what was measured in another way.
    static int report(const Figure& figure, double result);
    /// Processor instructions of the work, divided by the number of its pieces. The work runs once before, to warm up.
    /// The program is started a second time for it, under valgrind; what it does before must come out the same.
    static int count(const Figure& figure, double pieces, const std::function<void()>& work);
    /// Processor instructions of the game's thread in the worst frame of a course of the game, which is played in the
    /// same way. The course calls `Bench::endFrame` after each.
    static int countWorstFrame(const Figure& figure, const std::function<void()>& course)
    {
        return countWorstFrames({{"", figure}}, course);
    }
    /// A figure for each part of the course: that of the frames whose names begin so. The variable BENCH_FRAMES names a
    /// folder that keeps what valgrind tells of each frame, for `callgrind_annotate`.
    static int countWorstFrames(const std::vector<std::pair<std::string, Figure>>& parts,
                                const std::function<void()>& course);
    /// Whether this is the second start of the program, which finds what the first one has prepared.
    static bool isCounting();
    /// The name tells where the course is.
    static void endFrame(const std::string& name);
};
