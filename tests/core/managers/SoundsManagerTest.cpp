/*
 * Checks how sounds are started, repeated, faded, muted, paused and loaded, addressed by name, by
 * category or all at once. The fixture loads three clips of equal length and puts two of them in
 * the music category, which leaves "tap" as the sound outside it. Tests start a sound, move time
 * ahead with application.play and then read volume, position or playing state. Members are built
 * in the order folder, application, manager, since the application takes the folder's path, and
 * they are destroyed in reverse.
 */
#include "managers/SoundsManager.h"

#include "TestFolder.h"
#include "app/Application.h"
#include "base/Missing.h"
#include "codec/Zip.h"
#include "files/Folder.h"
#include "managers/AssetsManager.h"
#include "platform/sound/Tones.h"
#include "sound/SoundClip.h"

#include <gtest/gtest.h>

namespace {

struct SoundsManagerTest : testing::Test {
    TestFolder folder;
    Application application{{.isClockHeld = true, .packagedFolder = folder.path()}};
    SoundsManager sounds;

    void SetUp() override
    {
        // The last argument marks "song" and "other" as synchronised, but not "tap". Comparing
        // with a std::string compares the text and not the pointers.
        for (const char* id : {"tap", "song", "other"}) // two seconds each
            sounds.loadSound(id, make<SoundClip>(std::vector<float>(4 * 44'100, 0.2f)), 1, id != std::string("tap"));
        sounds.addCategory(SoundsManager::MUSIC_CATEGORY, {"song", "other"});
    }
};

TEST_F(SoundsManagerTest, a_synchronised_sound_cannot_be_started_while_it_is_playing)
{
    const Ref<SoundChannel> first = sounds.playSound("song", 0.5);
    // The second call returns the running channel and its volume of 1 is ignored, so 0.5 remains.
    EXPECT_EQ(sounds.playSound("song", 1), first);
    EXPECT_EQ(sounds.getVolume("song"), 0.5);
    application.play(2.1);
    EXPECT_FALSE(sounds.isPlaying("song"));
    // A volume of -1 means that the sound is not playing, which differs from 0 for a muted one.
    EXPECT_EQ(sounds.getVolume("song"), -1);
}

TEST_F(SoundsManagerTest, a_sound_cannot_be_started_again_within_40_ms)
{
    int started = 0;
    sounds.onPlay = [&started](const auto&, const auto&) { ++started; };
    const Ref<SoundChannel> first = sounds.playSound("tap");
    application.play(0.02);
    EXPECT_EQ(sounds.playSound("tap"), first);
    EXPECT_EQ(started, 1);
    // 20 + 30 = 50 ms have now passed since the first start, which is beyond the limit of 40 ms.
    application.play(0.03);
    EXPECT_NE(sounds.playSound("tap"), first)
        << "after 50 ms the sound can start again, for example when the next coin lands";
    sounds.stopSound("tap");
    EXPECT_TRUE(sounds.playSound("tap")) << "a stopped sound can start again immediately";
    sounds.stopAllSounds();
    EXPECT_TRUE(sounds.playSound("tap"));
    // The four starts are the first one, the one after 50 ms and one after each stop. The refused
    // call does not reach onPlay.
    EXPECT_EQ(started, 4);
}

TEST_F(SoundsManagerTest, a_faded_sound_stops_and_has_its_own_volume_when_it_is_played_again)
{
    sounds.playSound("song", 0.8, 0, 0);
    application.play(5);
    EXPECT_TRUE(sounds.isPlaying("song")) << "with 0 loops the sound is repeated without end";
    sounds.fadeSound(SoundsManager::MUSIC_CATEGORY);
    application.play(0.5);
    // A fade takes about one second, so half of 0.8 is left after 0.5 s. At 1.1 s the sound has
    // ended.
    EXPECT_NEAR(sounds.getVolume("song"), 0.4, 0.05);
    application.play(0.6);
    EXPECT_FALSE(sounds.isPlaying("song"));
    // Without a volume argument the sound takes the 0.8 of its earlier start, neither the 1 given
    // at loading nor the level the fade had reached.
    EXPECT_EQ(sounds.playSound("song")->volume(), 0.8);
}

TEST_F(SoundsManagerTest, repeated_calls_of_fadeSound_do_not_make_the_fade_longer)
{
    sounds.playSound("song", 0.8, 0, 0);
    // Eleven steps of 0.1 s add up to 1.1 s, just longer than one fade. If each call began a new
    // fade, the sound would still be playing.
    for (int i = 0; i < 11; ++i) {
        sounds.fadeSound("song");
        application.play(0.1);
    }
    EXPECT_FALSE(sounds.isPlaying("song"));
}

TEST_F(SoundsManagerTest, a_fading_sound_can_be_made_loud_again)
{
    sounds.playSound("song", 0.8, 0, 0);
    sounds.fadeSound("song");
    application.play(0.5);
    sounds.fadeInSound("song");
    // Only fading out counts as fading here, so the answer is false as soon as the volume rises
    // again.
    EXPECT_FALSE(sounds.isFading("song"));
    application.play(1);
    EXPECT_EQ(sounds.getVolume("song"), 0.8);
}

TEST_F(SoundsManagerTest, playSoundRange_repeats_the_range)
{
    // The range from 500 to 1000 ms played three times lasts 1.5 s, so the sound is alive at 1.4 s
    // and gone at 1.7 s.
    sounds.playSoundRange("tap", 0, 500, 1000, 3);
    application.play(1.4);
    EXPECT_TRUE(sounds.isPlaying("tap"));
    application.play(0.3);
    EXPECT_FALSE(sounds.isPlaying("tap"));
}

TEST_F(SoundsManagerTest, mutes_a_sound_a_category_or_all_sounds)
{
    sounds.playSound("song", 0.7, 0, 0);
    sounds.muteSound(true, SoundsManager::MUSIC_CATEGORY);
    EXPECT_EQ(sounds.getVolume("song"), 0);
    // A muted sound that is not yet playing does not start, and the call returns an empty
    // reference. "song" was already running and merely drops to volume 0.
    EXPECT_FALSE(sounds.playSound("other"));
    EXPECT_TRUE(sounds.playSound("tap"));
    EXPECT_TRUE(sounds.isMute("other"));
    sounds.muteSound(false, "other");
    EXPECT_FALSE(sounds.isMute(SoundsManager::MUSIC_CATEGORY)) << "one sound of this category is not muted";
    // "song" is muted and "other" is not, so the category counts as not muted. The first call
    // therefore mutes both and the second unmutes both. Flipping each sound on its own would leave
    // "song" muted.
    sounds.toggleSound(SoundsManager::MUSIC_CATEGORY);
    sounds.toggleSound(SoundsManager::MUSIC_CATEGORY);
    EXPECT_EQ(sounds.getVolume("song"), 0.7);
    sounds.muteSound(true);
    EXPECT_TRUE(sounds.isMute());
}

TEST_F(SoundsManagerTest, stopAllMusicExcept_cancels_an_earlier_stop_of_that_music)
{
    sounds.playSound("song", 0, 0, 0);
    sounds.playSound("other", 0, 0, 0);
    sounds.stopAllMusicExcept("other");
    application.play(1);
    // After one second the stop of "song" is not finished yet. Unless this call cancelled it,
    // "song" would be silent at the end.
    sounds.stopAllMusicExcept("song");
    application.play(4);
    EXPECT_TRUE(sounds.isPlaying("song"));
    EXPECT_FALSE(sounds.isPlaying("other"));
}

TEST_F(SoundsManagerTest, playSoundRange_repeats_a_range_at_the_end_of_the_sound)
{
    // The range ends where the two-second clip ends, so reaching the end of the clip must start
    // the next repeat instead of stopping the sound.
    sounds.playSoundRange("tap", 0, 1500, 2000, 3);
    application.play(1.4);
    EXPECT_TRUE(sounds.isPlaying("tap"));
    application.play(0.3);
    EXPECT_FALSE(sounds.isPlaying("tap"));
}

TEST_F(SoundsManagerTest, a_fading_range_keeps_its_volume_when_it_is_repeated)
{
    sounds.playSoundRange("tap", 1, 0, 300, 0);
    sounds.fadeSound("tap");
    // The 300 ms range has started over by now. The volume must follow the fade to 0.5 and not
    // jump back to 1 at the repeat.
    application.play(0.5);
    EXPECT_NEAR(sounds.getVolume("tap"), 0.5, 0.05);
    application.play(0.6);
    EXPECT_FALSE(sounds.isPlaying("tap"));
}

TEST_F(SoundsManagerTest, a_muted_sound_that_was_faded_out_does_not_play_after_unmuting)
{
    sounds.playSound("song", 0.7, 0, 0);
    sounds.muteSound(true, "song");
    // The fade has to run to its end although the volume is already 0, otherwise unmuting would
    // bring the sound back.
    sounds.fadeAllSound();
    application.play(1.1);
    sounds.muteSound(false, "song");
    EXPECT_FALSE(sounds.isPlaying("song"));
}

TEST_F(SoundsManagerTest, a_muted_sound_stays_silent_when_its_volume_is_set)
{
    sounds.playSound("song", 0.7, 0, 0);
    sounds.muteSound(true, "song");
    // The new volume is only remembered while the sound is muted and takes effect on unmuting.
    sounds.setVolume(0.4, "song");
    EXPECT_EQ(sounds.getVolume("song"), 0);
    sounds.muteSound(false, "song");
    EXPECT_EQ(sounds.getVolume("song"), 0.4);
}

TEST_F(SoundsManagerTest, resumeSound_continues_at_the_paused_position)
{
    sounds.playSound("song", 0.7);
    application.play(0.5);
    EXPECT_NEAR(sounds.pauseSound("song"), 500, 20);
    // pauseSound returns the position in milliseconds, or -1 when the sound is already paused.
    EXPECT_EQ(sounds.pauseSound("song"), -1);
    application.play(1);
    EXPECT_NEAR(sounds.resumeSound("song")->position(), 500, 20);
    EXPECT_EQ(sounds.getVolume("song"), 0.7);
}

TEST_F(SoundsManagerTest, sounds_stop_when_the_manager_is_deleted)
{
    Ref<SoundChannel> channel;
    {
        SoundsManager others;
        others.loadSound("song", make<SoundClip>(std::vector<float>(4 * 44'100, 0.2f)));
        // Played without end, the sound cannot finish by itself, and the reference outside the
        // block keeps the channel readable after its manager is gone.
        channel = others.playSound("song", 0, 0, 0);
    }
    EXPECT_FALSE(channel->isPlaying());
}

TEST_F(SoundsManagerTest, loads_only_the_sounds_in_the_catalogue)
{
    const std::string tone = tones::wav(tones::sine(441, 4410));
    ASSERT_TRUE(Folder(folder.path())
                    .write("assets/sounds/SoundsM.zip", Zip::write({{"openPanel.wav", tone}, {"coinFly.wav", tone}})));
    SoundsManager::SOUNDS_REV = 7;
    int loaded = 0;
    const auto count = [&loaded] { ++loaded; };
    sounds.loadSoundsPackage(sounds, "/assets/sounds/Nothing", count);
    // The zip holds openPanel and coinFly, the catalogue names openPanel and unknown. Only the
    // name found in both is loaded, with the volume of its catalogue entry.
    sounds.loadSoundsPackage(sounds, "/assets/sounds/SoundsM", count,
                             Value::record({{"openPanel", Value::record({{"volume", 0.3}, {"synch", true}})},
                                            {"unknown", Value::record()}}));
    sounds.playSound("openPanel");
    EXPECT_TRUE(Missing::all().empty()) << "a sound that is still loading must not be reported as missing";
    application.play(0.1);
    EXPECT_EQ(loaded, 1);
    EXPECT_FALSE(sounds.hasSound("coinFly"));
    EXPECT_FALSE(sounds.hasSound("unknown"));
    ASSERT_TRUE(sounds.hasSound("openPanel"));
    EXPECT_EQ(sounds.playSound("openPanel")->volume(), 0.3);

    sounds.loadSoundsPackage(sounds, "/assets/sounds/SoundsM", count);
    application.play(0.05);
    EXPECT_TRUE(sounds.hasSound("coinFly")) << "without a catalogue all sounds are loaded";
}

TEST_F(SoundsManagerTest, music_can_be_played_while_it_is_loading)
{
    ASSERT_TRUE(
        Folder(folder.path()).write("assets/sounds/music/mapMusic1.mp3", tones::mp3(tones::sine(441, 2 * 44'100))));
    bool isLoaded = false;
    EXPECT_TRUE(sounds.loadSound(sounds, "mapMusic1", "/assets/sounds/music/mapMusic1.mp3", 0.5, true,
                                 [&isLoaded] { isLoaded = true; }));
    EXPECT_FALSE(sounds.loadSound(sounds, "mapMusic1", "/assets/sounds/music/mapMusic1.mp3"))
        << "the sound is loading already";
    // Playing is accepted before the data is there. The position checked below shows that the
    // sound really began once it was loaded.
    EXPECT_TRUE(sounds.playSound("mapMusic1"));
    EXPECT_FALSE(isLoaded);
    application.play(0.5);
    EXPECT_TRUE(isLoaded);
    EXPECT_GT(sounds.getPosition("mapMusic1"), 300);
}

TEST_F(SoundsManagerTest, music_that_cannot_be_downloaded_is_read_from_the_packaged_files)
{
    ASSERT_TRUE(
        Folder(folder.path()).write("assets/sounds/music/mapMusic1.mp3", tones::mp3(tones::sine(441, 2 * 44'100))));
    // Nothing normally listens on this local port, so the download fails and the packaged file has
    // to be used.
    AssetsManager::REMOTE_BASE_PATH = "http://127.0.0.1:1";
    bool isLoaded = false;
    sounds.loadSound(sounds, "mapMusic1", "/assets/sounds/music/mapMusic1.mp3", 0.5, true,
                     [&isLoaded] { isLoaded = true; });
    application.play(5);
    EXPECT_TRUE(isLoaded);
    EXPECT_TRUE(sounds.playSound("mapMusic1"));
    application.play(0.5);
    EXPECT_GT(sounds.getPosition("mapMusic1"), 300);
}

} // namespace
