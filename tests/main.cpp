// Runs the tests of a program. One that hangs is noticed by its silence, however busy the machine is.
#include <SDL.h>
#include <array>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

namespace {

constexpr unsigned LONGEST_SILENCE = 600; // seconds; the longest test takes a minute with the sanitizers

std::array<char, 300> running; // the test that runs now, as a signal may read it

void giveUp(int)
{
    for (const char* part : {"\nNothing was heard any more of ", static_cast<const char*>(running.data()), "\n"})
        if (::write(STDERR_FILENO, part, std::char_traits<char>::length(part)) < 0)
            break;
    std::abort();
}

struct Watch : testing::EmptyTestEventListener {
    void OnTestStart(const testing::TestInfo& test) override
    {
        std::snprintf(running.data(), running.size(), "%s.%s", test.test_suite_name(), test.name());
        ::alarm(LONGEST_SILENCE);
    }
    /// It may also hang at its end.
    void OnTestProgramEnd(const testing::UnitTest&) override { ::alarm(LONGEST_SILENCE); }
};

} // namespace

int main(int count, char** arguments)
{
    testing::InitGoogleMock(&count, arguments);
    std::signal(SIGALRM, giveUp);
    ::setenv("SDL_NO_SIGNAL_HANDLERS", "1", 0); // or whoever ends the program is not heard
    testing::UnitTest::GetInstance()->listeners().Append(new Watch);
    SDL_InitSubSystem(SDL_INIT_VIDEO); // or each run of the game loads the drivers anew
    return RUN_ALL_TESTS();
}
