/*
 * Plays ten minutes on a held clock and compares a repeating timer, a chain of delayed calls, a
 * tween and a looped sound after each minute.
 */
#include "app/Application.h"
#include "display/Container.h"
#include "sound/SoundChannel.h"
#include "sound/SoundClip.h"
#include "time/Timer.h"
#include "tween/Tween.h"

#include <gtest/gtest.h>

namespace {

/// Timers, tweens and sounds use the same clock, so they must not drift apart within ten minutes.
TEST(TenMinutes, timers_tweens_and_sounds_stay_synchronised)
{
    struct Game : Owner {
        Application application{{.isClockHeld = true}};
        Ref<Container> boat = make<Container>();
        Ref<SoundChannel> sound;
        int ticks = 0;
        int calls = 0;

        // Each call schedules the next, so small delays could add up, unlike with `repeat`. The
        // check therefore allows a difference of 1.
        void countCall()
        {
            ++calls;
            later(1, &Game::countCall);
        }
        void play()
        {
            constexpr int PLAY_SECONDS = 600;
            repeat(std::chrono::seconds(1), [this] { ++ticks; });
            // Moves by one unit per second, so x is the elapsed time in seconds.
            tween(*boat, PLAY_SECONDS, {.x = PLAY_SECONDS}, Ease::linear);
            later(1, &Game::countCall);
            sound = SoundClip(std::vector<float>(2 * 44'100, 0.1f)).play(1, 0, PLAY_SECONDS); // a sound of one second
            // Stops after nine minutes, while the sound must still be playing.
            for (int minute = 1; minute < 10; ++minute) {
                application.play(60);
                EXPECT_EQ(ticks, minute * 60);
                EXPECT_NEAR(boat->x(), minute * 60, 0.02);
                EXPECT_NEAR(calls, minute * 60, 1);
                // Gives the distance to the nearest whole second, so 59.999 counts as -0.001 and
                // not as 0.999.
                const double part = std::remainder(sound->position() / 1000, 1);
                EXPECT_NEAR(part, 0, 0.002) << "the sound must be repeated exactly once a second";
                EXPECT_TRUE(sound->isPlaying());
            }
            // Goes to 600.1 seconds, just past the end of the tween and the sound.
            application.play(60.1);
            EXPECT_EQ(boat->x(), PLAY_SECONDS);
            EXPECT_FALSE(sound->isPlaying());
        }
    };
    Game().play();
}

} // namespace
