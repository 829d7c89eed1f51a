/*
 * Counts a program's instructions by running it a second time under valgrind, and compares the
 * result with a limit. The started process goes through the same main() and finds an environment
 * variable set, so it does the work with counting switched on and returns 0. The first process
 * reads the counts, from valgrind's output or from files written for the frames, and reports them.
 * Code before the measuring call therefore runs in both processes and must prepare the same work.
 */
#include "Bench.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <unistd.h>
#include <valgrind/callgrind.h>

namespace {

constexpr const char* VALGRIND_VARIABLE = "BENCH_IS_COUNTING";
const std::string FRAME_NAME_PREFIX = "bench frame ";

/// Starts this program again under valgrind and returns the number of instructions that valgrind prints at the end.
/// Returns 0 if that fails.
double countInstructionsUnderValgrind(const std::string& output = "/dev/null", const std::string& options = "")
{
    // The link is resolved here, because in the shell it would lead to another program. Passing
    // the path through the environment lets it contain spaces.
    setenv("BENCH_PROGRAM", std::filesystem::read_symlink("/proc/self/exe").c_str(), 1);
    setenv("BENCH_OUTPUT", output.c_str(), 1);
    setenv(VALGRIND_VARIABLE, "1", 1);
    const std::string command = "valgrind --tool=callgrind --callgrind-out-file=\"$BENCH_OUTPUT\" --instr-atstart=no " +
                                options + " \"$BENCH_PROGRAM\" 2>&1";
    FILE* told = popen(command.c_str(), "r");
    double count = 0;
    char line[1024];
    while (told && std::fgets(line, sizeof line, told)) {
        const std::string text = line;
        // The searched text has 12 characters, so "Collected : 53000" gives 53000.
        if (const size_t place = text.find("Collected : "); place != std::string::npos)
            count = std::atof(text.c_str() + place + 12);
    }
    // A failed process gives 0 even if a count was printed, for example when the work has aborted.
    return told && pclose(told) == 0 ? count : 0;
}

struct Frame {
    std::string name;
    double instructions = 0;
};

/// Reads the file that valgrind has written about one thread in one frame.
Frame readMeasuredFrame(const std::filesystem::path& path)
{
    std::ifstream file(path);
    Frame frame;
    for (std::string line; std::getline(file, line);)
        if (const size_t place = line.find(FRAME_NAME_PREFIX); place != std::string::npos)
            frame.name = line.substr(place + FRAME_NAME_PREFIX.size());
        else if (line.starts_with("totals: "))
            frame.instructions = std::stod(line.substr(8));
    return frame;
}

} // namespace

int Bench::countInstructions(const Metric& figure, double pieces, const std::function<void()>& work)
{
    if (isUnderValgrind()) {
        // This first round is not counted, so work that is needed only once, such as filling
        // caches, stays out of the figure.
        work();
        CALLGRIND_START_INSTRUMENTATION;
        work();
        CALLGRIND_STOP_INSTRUMENTATION;
        return 0;
    }
    const double result = countInstructionsUnderValgrind() / pieces;
    if (result <= 0) {
        std::printf("%s could not be counted: is valgrind installed?\n", figure.name.c_str());
        return 1;
    }
    return report(figure, result);
}

bool Bench::isUnderValgrind()
{
    return std::getenv(VALGRIND_VARIABLE);
}

int Bench::countWorstFrames(const std::vector<std::pair<std::string, Metric>>& parts,
                            const std::function<void()>& course)
{
    if (isUnderValgrind()) {
        CALLGRIND_START_INSTRUMENTATION;
        // Unlike in countInstructions(), the work does not run beforehand, so first-time work
        // counts.
        course();
        CALLGRIND_STOP_INSTRUMENTATION;
        return 0;
    }
    const char* kept = std::getenv("BENCH_FRAMES");
    const std::filesystem::path folder =
        kept ? kept : std::filesystem::temp_directory_path() / ("bench-" + std::to_string(getpid()));
    // Files of an earlier run would be taken for frames of this one. A folder named in
    // BENCH_FRAMES loses its old contents here too, but keeps the new files.
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder);
    countInstructionsUnderValgrind(folder / "frame", "--separate-threads=yes");
    std::vector<Frame> worst(parts.size());
    for (const auto& file : std::filesystem::directory_iterator(folder))
        if (file.path().string().ends_with("-01")) // the main thread's files; there is one for each frame
            if (const Frame frame = readMeasuredFrame(file); !frame.name.empty())
                for (size_t i = 0; i < parts.size(); ++i)
                    if (frame.name.starts_with(parts[i].first) && frame.instructions > worst[i].instructions)
                        worst[i] = frame;
    if (!kept)
        std::filesystem::remove_all(folder);
    int result = 0;
    for (size_t i = 0; i < parts.size(); ++i) {
        if (worst[i].name.empty()) {
            std::printf("%s could not be counted: is valgrind installed?\n", parts[i].second.name.c_str());
            result = 1;
            continue;
        }
        std::fprintf(stderr, "worst frame: %s\n", worst[i].name.c_str());
        result |= report(parts[i].second, worst[i].instructions);
    }
    return result;
}

void Bench::recordFrame(const std::string& name)
{
    const std::string mark = FRAME_NAME_PREFIX + name;
    // Valgrind writes the counts since the last dump and sets them back to zero, so frames do not
    // add up. Outside valgrind the request does nothing.
    CALLGRIND_DUMP_STATS_AT(mark.c_str());
}

int Bench::report(const Metric& figure, double result)
{
    std::printf("%s %.4g %s %.4g\n", figure.name.c_str(), result, figure.unit.c_str(), figure.limit);
    // A result equal to the limit passes. The unrounded value is compared: 450.04 is printed as
    // 450 but fails a limit of 450.
    return result <= figure.limit ? 0 : 1;
}
