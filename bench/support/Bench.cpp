#include "Bench.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <valgrind/callgrind.h>

namespace {

constexpr const char* IS_COUNTING = "BENCH_IS_COUNTING";

/// Starts this program once more and reads the count that valgrind prints at its end; 0 if there is none.
double runUnderValgrind()
{
    setenv("BENCH_PROGRAM", std::filesystem::read_symlink("/proc/self/exe").c_str(), 1);
    setenv(IS_COUNTING, "1", 1);
    FILE* output = popen("valgrind --tool=callgrind --callgrind-out-file=/dev/null --instr-atstart=no "
                         "\"$BENCH_PROGRAM\" 2>&1",
                         "r");
    double count = 0;
    char line[1024];
    while (output && std::fgets(line, sizeof line, output)) {
        const std::string text = line;
        if (const size_t place = text.find("Collected : "); place != std::string::npos)
            count = std::atof(text.c_str() + place + 12);
    }
    return output && pclose(output) == 0 ? count : 0;
}

} // namespace

int Bench::count(const Figure& figure, double pieces, const std::function<void()>& work)
{
    if (std::getenv(IS_COUNTING)) {
        work();
        CALLGRIND_START_INSTRUMENTATION;
        work();
        CALLGRIND_STOP_INSTRUMENTATION;
        return 0;
    }
    const double result = runUnderValgrind() / pieces;
    if (result <= 0) {
        std::printf("%s could not be counted: is valgrind installed?\n", figure.name.c_str());
        return 1;
    }
    return report(figure, result);
}

int Bench::report(const Figure& figure, double result)
{
    std::printf("%s %.4g %s %.4g\n", figure.name.c_str(), result, figure.unit.c_str(), figure.limit);
    return result <= figure.limit ? 0 : 1;
}
