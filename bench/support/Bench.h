#pragma once

#include <functional>
#include <string>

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
    static int countWorstFrame(const Figure& figure, const std::function<void()>& course);
    /// The name tells where the course is.
    static void endFrame(const std::string& name);
};
