#pragma once

#include <functional>
#include <string>
#include <utility>
#include <vector>

/// Counts processor instructions, since their number does not depend on how busy the machine is. A benchmark is a
/// program that ends like this:
///
///     int main()
///     {
///         Scene scene(1000);
///         return Bench::countInstructions({"sprites", "instructions each", 450}, 1000, [&] { scene.draw(); });
///     }
/// The program prints a line `name value unit limit` and returns 0, or 1 if the value exceeds the limit.
class Bench {
public:
    struct Metric {
        std::string name;
        std::string unit;
        double limit;
    };

    /// Prints a result that was measured in another way. Returns 1 if it exceeds the limit.
    static int report(const Metric& figure, double result);
    /// Counts the instructions of `work` and divides them by `pieces`. To count, the program starts itself again under
    /// valgrind, so everything before this call has to give the same result each time. `work` runs twice; only the
    /// second run counts.
    static int countInstructions(const Metric& figure, double pieces, const std::function<void()>& work);
    /// Counts the instructions of the main thread in the most expensive frame of `course`, which has to call
    /// `recordFrame` after each frame.
    static int countWorstFrame(const Metric& figure, const std::function<void()>& course)
    {
        return countWorstFrames({{"", figure}}, course);
    }
    /// Like `countWorstFrame`, but with one result for each part of the course. A part consists of the frames whose
    /// names begin with its text. To find out where the time goes, set the variable BENCH_FRAMES to a folder:
    /// valgrind's files are kept there for `callgrind_annotate`.
    static int countWorstFrames(const std::vector<std::pair<std::string, Metric>>& parts,
                                const std::function<void()>& course);
    /// Returns true in the second start of the program, which runs under valgrind. The first start may have prepared
    /// files for it.
    static bool isUnderValgrind();
    /// Ends a frame and gives it a name, which is printed if the frame is the most expensive one.
    static void recordFrame(const std::string& name);
};
