// Runs the tests of a program, and names the test that crashes or hangs.
#include <SDL.h>
#include <array>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

namespace {

constexpr unsigned TEST_TIMEOUT_SECONDS = 600; // the longest test takes a minute with the sanitizers

std::array<char, 300> runningTest; // a plain array, because signal handlers read it

void printRunningTest(const char* what)
{
    for (const char* part : {"\n", what, static_cast<const char*>(runningTest.data()), "\n"})
        if (::write(STDERR_FILENO, part, std::char_traits<char>::length(part)) < 0)
            return;
}

void onTimeout(int)
{
    printRunningTest("Timeout in ");
    std::_Exit(EXIT_FAILURE);
}

/// Names the test that crashed, then lets the previous handler continue, such as that of a sanitizer.
template <int SIGNAL>
struct CrashHandler {
    inline static struct sigaction previousHandler;

    CrashHandler()
    {
        struct sigaction action = {};
        action.sa_flags = SA_ONSTACK;
        action.sa_handler = [](int) {
            printRunningTest("Crash in ");
            ::sigaction(SIGNAL, &previousHandler, nullptr); // the signal is raised again when this handler returns
        };
        ::sigaction(SIGNAL, &action, &previousHandler);
    }
};

/// Gives signal handlers a stack of their own, so that they also run after a stack overflow. Sanitizers do this
/// themselves.
void setSignalStack()
{
    static std::array<char, 1 << 16> memory;
    stack_t stack;
    if (::sigaltstack(nullptr, &stack) == 0 && stack.ss_flags == SS_DISABLE) {
        stack = {.ss_sp = memory.data(), .ss_flags = 0, .ss_size = memory.size()};
        ::sigaltstack(&stack, nullptr);
    }
}

struct TestWatcher : testing::EmptyTestEventListener {
    void OnTestStart(const testing::TestInfo& test) override
    {
        std::snprintf(runningTest.data(), runningTest.size(), "%s.%s", test.test_suite_name(), test.name());
        ::alarm(TEST_TIMEOUT_SECONDS);
    }
    /// The program may also hang while it ends.
    void OnTestProgramEnd(const testing::UnitTest&) override { ::alarm(TEST_TIMEOUT_SECONDS); }
};

} // namespace

int main(int count, char** arguments)
{
    testing::InitGoogleMock(&count, arguments);
    std::signal(SIGALRM, onTimeout);
    setSignalStack();
    const CrashHandler<SIGSEGV> onBadAccess;
    const CrashHandler<SIGBUS> onBusError;
    const CrashHandler<SIGFPE> onBadArithmetic;
    const CrashHandler<SIGILL> onBadInstruction;
    const CrashHandler<SIGABRT> onAbort;        // a failed assertion, or an exception that nobody catches
    ::setenv("SDL_NO_SIGNAL_HANDLERS", "1", 0); // otherwise Ctrl-C does not end the program
    testing::UnitTest::GetInstance()->listeners().Append(new TestWatcher);
    SDL_InitSubSystem(SDL_INIT_VIDEO); // otherwise each test that starts the game loads the drivers again
    return RUN_ALL_TESTS();
}
