#include "app/Application.h"
#include "display/Container.h"
#include "sound/SoundChannel.h"
#include "sound/SoundClip.h"
#include "time/Timer.h"
#include "tween/Tween.h"

#include <gtest/gtest.h>

namespace {

/// One clock moves everything: after ten minutes a timer, a movement, a delayed call and a sound still agree.
TEST(TenMinutes, timers_movements_and_sounds_agree)
{
    struct Game : Owner {
        Application application{{.isHeld = true}};
        Ref<Container> boat = make<Container>();
        Ref<SoundChannel> sound;
        int ticks = 0;
        int hops = 0;

        void hop()
        {
            ++hops;
            later(1, &Game::hop);
        }
        void play()
        {
            constexpr int TIMES = 600;
            repeat(std::chrono::seconds(1), [this] { ++ticks; });
            tween(*boat, TIMES, {.x = TIMES}, Ease::linear);
            later(1, &Game::hop);
            sound = SoundClip(std::vector<float>(2 * 44'100, 0.1f)).play(1, 0, TIMES); // a second of it
            for (int minute = 1; minute < 10; ++minute) {
                application.play(60);
                EXPECT_EQ(ticks, minute * 60);
                EXPECT_NEAR(boat->x(), minute * 60, 0.02);
                EXPECT_NEAR(hops, minute * 60, 1);
                const double part = std::remainder(sound->position() / 1000, 1);
                EXPECT_NEAR(part, 0, 0.002) << "the sound begins anew with each second";
                EXPECT_TRUE(sound->isPlaying());
            }
            application.play(60.1);
            EXPECT_EQ(boat->x(), TIMES);
            EXPECT_FALSE(sound->isPlaying());
        }
    };
    Game().play();
}

} // namespace
