#include "managers/SoundsManager.h"

#include "app/Application.h"
#include "sound/SoundClip.h"

#include <gtest/gtest.h>

namespace {

struct SoundsManagerTest : testing::Test {
    Application application{{.isHeld = true}};
    SoundsManager sounds;

    void SetUp() override
    {
        for (const char* id : {"tap", "song", "other"}) // two seconds each
            sounds.loadSound(id, make<SoundClip>(SoundClip::Take(4 * 44'100, 0.2f)), 1, id != std::string("tap"));
        sounds.addCategory(SoundsManager::MUSIC_CATEGORY, {"song", "other"});
    }
};

TEST_F(SoundsManagerTest, a_synchronised_sound_plays_once_at_a_time)
{
    const Ref<SoundChannel> first = sounds.playSound("song", 0.5);
    EXPECT_EQ(sounds.playSound("song", 1), first);
    EXPECT_EQ(sounds.getVolume("song"), 0.5);
    EXPECT_NE(sounds.playSound("tap"), sounds.playSound("tap"));
    application.play(2.1);
    EXPECT_FALSE(sounds.isPlaying("song"));
    EXPECT_EQ(sounds.getVolume("song"), -1);
}

TEST_F(SoundsManagerTest, a_fade_ends_in_a_stop_and_leaves_the_volume_for_the_next_play)
{
    sounds.playSound("song", 0.8, 0, 0);
    application.play(5);
    EXPECT_TRUE(sounds.isPlaying("song")) << "0 passes play on and on";
    sounds.fadeSound(SoundsManager::MUSIC_CATEGORY);
    application.play(0.5);
    EXPECT_NEAR(sounds.getVolume("song"), 0.4, 0.05);
    application.play(0.6);
    EXPECT_FALSE(sounds.isPlaying("song"));
    EXPECT_EQ(sounds.playSound("song")->volume(), 0.8);
}

TEST_F(SoundsManagerTest, a_range_is_played_as_often_as_asked)
{
    sounds.playSoundRange("tap", 0, 500, 1000, 3);
    application.play(1.4);
    EXPECT_TRUE(sounds.isPlaying("tap"));
    application.play(0.3);
    EXPECT_FALSE(sounds.isPlaying("tap"));
}

TEST_F(SoundsManagerTest, muting_reaches_one_sound_a_category_or_all)
{
    sounds.playSound("song", 0.7, 0, 0);
    sounds.muteSound(true, SoundsManager::MUSIC_CATEGORY);
    EXPECT_EQ(sounds.getVolume("song"), 0);
    EXPECT_FALSE(sounds.playSound("other"));
    EXPECT_TRUE(sounds.playSound("tap"));
    EXPECT_TRUE(sounds.isMute("other"));
    sounds.muteSound(false, "other");
    EXPECT_FALSE(sounds.isMute(SoundsManager::MUSIC_CATEGORY)) << "one of them is heard";
    sounds.toggleSound(SoundsManager::MUSIC_CATEGORY);
    sounds.toggleSound(SoundsManager::MUSIC_CATEGORY);
    EXPECT_EQ(sounds.getVolume("song"), 0.7);
    sounds.muteSound(true);
    EXPECT_TRUE(sounds.isMute());
}

TEST_F(SoundsManagerTest, music_that_is_wanted_again_is_not_stopped)
{
    sounds.playSound("song", 0, 0, 0);
    sounds.playSound("other", 0, 0, 0);
    sounds.stopAllMusicExcept("other");
    application.play(1);
    sounds.stopAllMusicExcept("song");
    application.play(4);
    EXPECT_TRUE(sounds.isPlaying("song"));
    EXPECT_FALSE(sounds.isPlaying("other"));
}

} // namespace
