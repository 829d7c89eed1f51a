/*
 * Runs the whole game for given stretches of time and checks which music and sounds are heard
 * while it moves between maps, levels, stories and ads. A test changes the state through the game
 * model, dispatched events or a level player, then lets time pass with `run->play`, because fades
 * and screen changes need time to finish. Results are read in two ways: by asking the sound
 * manager about ids, or by recording the mixer's output and measuring its longest silence.
 * Expected strings are compared exactly, so a missing piece of music fails a test just like an
 * extra one.
 */
#include "controller/SoundsMap.h"

#include "LevelPlayer.h"
#include "Progress.h"
#include "events/MapInit.h"
#include "events/OpenPanelEvent.h"
#include "events/ScreenEvent.h"
#include "events/SoundEvent.h"
#include "events/UserEvent.h"
#include "managers/SoundsManager.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "model/WorldPlan.h"
#include "single/GameTest.h"
#include "sound/Mixer.h"
#include "view/game/Board.h"
#include "view/map/Map.h"
#include "view/screens/MapScreen.h"

#include <cmath>
#include <fstream>
#include <numeric>

namespace {

struct SoundsMapTest : GameTest {
    // Joins the ids that are playing, each followed by a space, in the fixed order of the list.
    // Two overlapping pieces therefore both appear, and silence gives an empty string. Other ids,
    // such as `mapMusic2`, go unnoticed here.
    static std::string playingMusic()
    {
        std::string all;
        for (const char* id : {"mapMusic1", "gameMusic1", "storyMusic1", "poiMusic"})
            if (SoundsManager::current().isPlaying(id))
                all += std::string(id) + " ";
        return all;
    }
};

TEST_F(SoundsMapTest, map_levels_and_story_have_their_own_music)
{
    GameModel& game = GameModel::current();
    game.setMapStarted(true);
    run->play(1);
    EXPECT_EQ(playingMusic(), "mapMusic1 ");
    for (const auto& [mode, music] : {std::pair(GameModel::NORMAL_MODE, "gameMusic1 "),
                                      {GameModel::POI_MODE, "poiMusic "},
                                      {GameModel::EGL_MODE, "poiMusic "},
                                      {GameModel::LIVE_OP_MODE, "poiMusic "}}) {
        // The mode has to be in place before the game is started, because the music is chosen by
        // it.
        game.mode = mode;
        game.setGameStarted(true);
        run->play(4);
        EXPECT_EQ(playingMusic(), music) << mode;
    }
    // The story opens, closes after half a second and opens again half a second later, so these
    // changes come in quick succession. Four seconds later neither the map's music nor the last
    // level's may be left.
    game.setStoryStarted(true);
    run->play(0.5);
    game.setMapStarted(true); // as if the player closed the story immediately
    run->play(0.5);
    game.setStoryStarted(true);
    run->play(4);
    EXPECT_EQ(playingMusic(), "storyMusic1 ");
}

/// The player can reach the next screen while the music of the last one is still fading out.
TEST_F(SoundsMapTest, the_right_music_plays_after_quick_changes_of_screens)
{
    GameModel& game = GameModel::current();
    const auto changeScreen = [&game](const std::string& mode) {
        game.mode = mode;
        mode.empty() ? game.setMapStarted(true) : game.setGameStarted(true);
    };
    // One pause serves for all four gaps of a round. With 0.02 the last change comes 0.08 s after
    // the first, with 3.1 it comes 12.4 s after it. The rounds share one game, so each begins with
    // the music that the previous one left playing.
    for (const double pause : {0.02, 0.35, 0.9, 1.0, 1.02, 2.5, 3.1})
        for (const auto& [mode, music, volume] : {std::tuple("normal", "gameMusic1", 1.0), {"poi", "poiMusic", 1.0}}) {
            changeScreen(mode);
            run->play(pause);
            changeScreen("");
            run->play(pause);
            changeScreen(mode);
            run->play(pause);
            GameModel::current().setGameStarted(false); // between two levels
            run->play(pause);
            changeScreen(mode);
            run->play(1.2);
            // The volume must be back at exactly its full value 1.2 s after the last change. The
            // second check, 4 s later, catches a fade-out left over from an earlier change that
            // would still lower or stop the music.
            EXPECT_EQ(SoundsManager::current().getVolume(music), volume) << music << " after " << pause;
            run->play(4);
            EXPECT_EQ(playingMusic(), std::string(music) + " ") << "after " << pause;
            EXPECT_EQ(SoundsManager::current().getVolume(music), volume) << music << " after " << pause;
        }
}

TEST_F(SoundsMapTest, music_continues_where_it_stopped)
{
    GameModel& game = GameModel::current();
    // The manager's position is divided by 1000 to get seconds.
    const auto position = [] { return SoundsManager::current().getPosition("mapMusic1") / 1000; };
    game.setMapStarted(true);
    run->play(20);
    const double stoppedAt = position();
    EXPECT_GT(stoppedAt, 19);
    game.mode = "normal";
    game.setGameStarted(true);
    run->play(30);
    game.setMapStarted(true);
    run->play(2);
    // If the music stopped at 19.9 s, it should now be near 21.9. Starting again from the
    // beginning would give about 2 instead. The time spent in the level must not count.
    EXPECT_NEAR(position(), stoppedAt + 2, 0.2);
}

TEST_F(SoundsMapTest, the_music_changes_every_few_levels)
{
    std::string playedMusic;
    for (int level = 1; level <= 25; ++level) {
        GameModel::current().startGame(level);
        run->play(0.5);
        // Adds one digit per level for the tune that is playing. A tune that is fading out is
        // skipped, as it would add a second digit.
        for (int tune = 1; tune <= 8; ++tune)
            if (const std::string id = "gameMusic" + std::to_string(tune);
                SoundsManager::current().isPlaying(id) && !SoundsManager::current().isFading(id))
                playedMusic += std::to_string(tune);
        GameModel::current().setGameStarted(false);
        run->play(5);
    }
    // Each tune lasts three levels and there are eight: levels 1 to 3 use tune 1, levels 22 to 24
    // use tune 8, and level 25 begins again with tune 1. A level without a tune, or with two,
    // would change the length of 25 digits.
    EXPECT_EQ(playedMusic, "1112223334445556667778881");
}

TEST_F(SoundsMapTest, only_the_music_of_one_world_stays_loaded)
{
    const auto hasSound = [](const char* id) { return SoundsManager::current().hasSound(id); };
    GameModel::current().setMapStarted(true);
    // Loads the second world's music while the first map is still active, so both must be
    // available for a while.
    SoundsMap::current().loadMusicByMap(2);
    run->play(1);
    EXPECT_TRUE(hasSound("mapMusic1") && hasSound("mapMusic2"));
    // The selected map must be set before the map starts, as the start decides which music plays
    // and which is dropped.
    LevelsModel::SELECTED_MAP = 2;
    GameModel::current().setMapStarted(true);
    run->play(6);
    EXPECT_TRUE(SoundsManager::current().isPlaying("mapMusic2"));
    EXPECT_FALSE(hasSound("mapMusic1"));
    EXPECT_TRUE(hasSound("poiMusic"));
    SoundsMap::current().loadMusicByMap(1); // the player returns to the first world
    // No time passes after the call, so the sound must be known to the manager at once.
    EXPECT_TRUE(hasSound("mapMusic1"));
}

TEST_F(SoundsMapTest, sounds_and_music_stay_off_after_a_restart)
{
    GameModel::current().setMapStarted(true);
    Context::dispatcher().send(SoundEvent::TOGGLE_MUSIC);
    Context::dispatcher().send(SoundEvent::TOGGLE_SOUNDS);
    run->play(1);
    // Both switches were turned off before this restart, so they must be restored from something
    // that outlives the running game.
    start();
    EXPECT_FALSE(SoundsMap::musicActive());
    EXPECT_FALSE(SoundsMap::soundsActive());
    GameModel::current().setMapStarted(true);
    run->play(1);
    EXPECT_EQ(playingMusic(), "");
    EXPECT_FALSE(SoundsManager::current().playSound("openPanel"));
    EXPECT_FALSE(SoundsManager::current().hasSound("mapMusic1")) << "music that is switched off isn't loaded";
    // Switching the music on must load and start the current map's music by itself, without
    // another change of screen.
    Context::dispatcher().send(SoundEvent::TOGGLE_MUSIC);
    run->play(0.2);
    EXPECT_EQ(playingMusic(), "mapMusic1 ");
    ASSERT_TRUE(run->tap("settingsButton"));
    run->play(1);
    const auto isSwitchOn = [](const char* name) {
        return dynamic_cast<const Button&>(*GameRun::find(Context::stage(), name)).isSelected();
    };
    EXPECT_TRUE(isSwitchOn("musicButton"));
    EXPECT_FALSE(isSwitchOn("soundButton"));
}

/// Returns the duration of the longest silence in seconds.
double longestSilence(const std::vector<float>& samples)
{
    // The samples of both channels alternate, so a block has 4410 values. Blocks don't overlap,
    // and an incomplete one at the end is ignored.
    constexpr size_t SAMPLES_PER_BLOCK = 2 * 2205; // 50 ms of stereo sound
    constexpr double MAX_SILENCE_DECIBELS = -55;   // decibels
    size_t silentBlocks = 0, longestBlocks = 0;
    for (size_t offset = 0; offset + SAMPLES_PER_BLOCK <= samples.size(); offset += SAMPLES_PER_BLOCK) {
        const auto begin = samples.begin() + static_cast<ptrdiff_t>(offset);
        // The product of the block with itself is the sum of its squares, which gives the mean
        // power. The start value 0.0 makes the sum a double.
        const double power = std::inner_product(begin, begin + SAMPLES_PER_BLOCK, begin, 0.0) / SAMPLES_PER_BLOCK;
        // The small addend avoids the logarithm of zero: a block of zeros gives -90 decibels. The
        // limit of -55 corresponds to an effective amplitude of about 0.0018. A single louder
        // block resets the count.
        silentBlocks = 10 * std::log10(power + 1e-9) < MAX_SILENCE_DECIBELS ? silentBlocks + 1 : 0;
        longestBlocks = std::max(longestBlocks, silentBlocks);
    }
    // There are 20 blocks in a second, so 7 silent blocks in a row are 0.35 s. Empty input gives
    // 0.
    return static_cast<double>(longestBlocks) / 20;
}

// The tests require less than this value, so 6 silent blocks (0.3 s) pass and 7 fail.
constexpr double MAX_SILENCE_SECONDS = 0.35; // music contains such short pauses

/// Neither returning from another app nor a change of screens may start the music during an ad.
TEST_F(SoundsMapTest, the_game_is_silent_during_an_ad_on_iOS)
{
    // The temporary stream is closed at the end of this statement, so the file is complete before
    // the game starts again.
    std::ofstream(folder.path() + "/device.json") << R"({"systemText": "iPhone OS 14.4 iPhone12,1"})";
    start();
    EventSender& dispatcher = Context::dispatcher();
    GameModel::current().setGameStarted(true);
    run->play(3);
    Mixer::current().startRecording();
    // The first call discards what was recorded before, so that only the given seconds are
    // measured.
    const auto silence = [this](double seconds) {
        Mixer::current().takeRecording();
        run->play(seconds);
        return longestSilence(Mixer::current().takeRecording());
    };
    dispatcher.send(SoundEvent::PAUSE_SOUNDS);
    run->play(0.1);
    dispatcher.send(UserEvent::USER_LOADED);
    EXPECT_NEAR(silence(1), 1, 0.1);
    // The map's music becomes due while the sounds are paused. It must stay silent until they
    // resume, and then play instead of the level's music.
    GameModel::current().setMapStarted(true);
    EXPECT_NEAR(silence(5), 5, 0.1);
    dispatcher.send(SoundEvent::UN_PAUSE_SOUNDS);
    EXPECT_LT(silence(2), MAX_SILENCE_SECONDS);
    EXPECT_EQ(playingMusic(), "mapMusic1 ");
}

/// Records the sound of several levels: a won level, a house, a lost level, and one whose music can't be downloaded.
TEST_F(SoundsMapTest, there_is_no_silence_between_levels_and_the_map)
{
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    ASSERT_TRUE(player.openLevel(1));
    Mixer::current().startRecording();
    player.winLevel();
    run->play(5);
    ASSERT_TRUE(player.openLevel(30001));
    player.winLevel();
    run->play(5);
    ASSERT_TRUE(player.openLevel(2));
    GameModel::current().endGame(GameModel::END_TIMEOUT);
    run->play(15);
    EXPECT_EQ(GameRun::screenName(), ScreensMap::MAP_SCREEN);
    // The network goes off before level 4 because that is the first level with the second tune;
    // levels 1 and 2 share the first.
    GameRun::command("network off");
    ASSERT_TRUE(player.openLevel(4));
    run->play(5);
    const std::vector<float> samples = Mixer::current().takeRecording();
    // Requires more than 50 s of stereo sound. Without this check, an empty recording would pass
    // as one without silence.
    EXPECT_GT(samples.size(), 50 * 2 * 44'100u);
    EXPECT_LT(longestSilence(samples), MAX_SILENCE_SECONDS);
}

TEST_F(SoundsMapTest, the_sound_of_moving_tiles_ends_when_they_stand_still)
{
    constexpr double STEP_SECONDS = 0.02, MOVE = 3; // `MOVE`: units per step that count as a movement
    Progress::winLevelsUpTo(80);
    for (const int level : {3, 80}) {
        // Despite their names, these hold the time of the last step with a movement and of the
        // last step in which the sound was playing. Both stop advancing once the board is at rest.
        double time = 0, stillSince = 0, silentSince = 0;
        std::map<const Tile*, Point> places;
        const auto watch = [&](double seconds) {
            // The small limit absorbs rounding errors, so that 3 s are 150 steps and not one more.
            for (; seconds > 1e-9; seconds -= STEP_SECONDS) {
                run->play(STEP_SECONDS);
                time += STEP_SECONDS;
                if (SoundsManager::current().isPlaying("reshuffle"))
                    silentSince = time;
                if (const Board* board = LevelPlayer::board())
                    for (const Ref<Tile>& tile : board->allTiles())
                        if (const Point before = std::exchange(places[tile.get()], tile->position());
                            (before - tile->position()).length() > MOVE)
                            stillSince = time;
            }
        };
        // The level player passes its time through `watch`, so movements and sounds are also
        // tracked while the level opens.
        ASSERT_TRUE(LevelPlayer(watch).openLevel(level));
        watch(3);
        // Proves that the sound was played at all; two times of zero would otherwise match.
        EXPECT_GT(silentSince, 0);
        EXPECT_NEAR(silentSince, stillSince, 0.25) << level;
    }
}

/// Loading the map takes some time on an old phone.
TEST_F(SoundsMapTest, the_music_of_a_level_plays_until_the_map_is_visible)
{
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    ASSERT_TRUE(player.openLevel(2));
    GameModel::current().endGame(GameModel::END_EXIT);
    double volume = 0;
    // The volume is noted only before the map has started, so the last value is the one just
    // before the change. A fade that began too early would leave it below 1.
    EXPECT_TRUE(player.playUntil([&volume] {
        if (!GameModel::current().mapStarted())
            volume = SoundsManager::current().getVolume("gameMusic1");
        return GameModel::current().mapStarted();
    }));
    EXPECT_EQ(volume, 1);
}

/// The player sees the story between the two maps. On a slow device, the music is loaded late.
TEST_F(SoundsMapTest, only_one_piece_of_music_plays_while_a_new_world_opens)
{
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    Progress::winLevelsUpTo(WorldPlan::levelsBefore(2));
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = 1}});
    run->play(6);
    PopUpManager::current().closeAllPanels();
    Map::openWorld(2);
    const auto isMapShown = [] { return MapScreen::shownMap() && MapScreen::shownMap()->mapNo() == 2; };
    std::string previousMusic, order;
    // Waits at most 20 s. The rest of the pass still runs when the map appears, so its music must
    // be playing by that step.
    for (int moment = 0; moment < 400 && !isMapShown(); ++moment) {
        run->play(0.05);
        std::string currentMusic;
        for (const char* id : {"mapMusic1", "mapMusic2", "storyMusic2"})
            if (SoundsManager::current().isPlaying(id) && !SoundsManager::current().isFading(id))
                currentMusic += std::string(id) + " ";
        // Adds an entry only when the music differs from the previous step. A silent step would
        // add a lone slash and an overlap would put two ids into one entry, so the expected order
        // rules out both.
        if (std::exchange(previousMusic, currentMusic) != currentMusic)
            order += "/ " + currentMusic;
        // Closes the story after about 5 s.
        if (moment == 100)
            EXPECT_TRUE(run->tap("closeButton"));
    }
    EXPECT_TRUE(isMapShown());
    EXPECT_EQ(order, "/ mapMusic1 / storyMusic2 / mapMusic2 ");
}

TEST_F(SoundsMapTest, the_music_of_a_story_starts_after_the_loading_curtain_has_opened)
{
    Progress::winLevelsUpTo(20);
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = 1}});
    run->play(6);
    PopUpManager::current().closeAllPanels();
    run->play(1);
    std::string events;
    // The callback and the listener below write to the same string, which shows their order.
    // Sounds played before this point aren't recorded.
    SoundsManager::current().onPlay = [&events](const std::string& id, const auto&) { events += id + " "; };
    Context::dispatcher().addListener<ScreenEvent>(ScreenEvent::LOADING_HIDED, run->game,
                                                   [&events](const ScreenEvent&) { events += "/ "; });
    Context::dispatcher().send(OpenPanelEvent::STORY_PANEL, {.initObj = {.fromButton = true}});
    run->play(6);
    EXPECT_EQ(events, "/ storyMusic1 ");
    // The callback refers to a local string, so it must be removed before the test ends.
    SoundsManager::current().onPlay = {};
}

/// Each world has its own sound for victories. In some worlds, the test switches the sounds off.
TEST_F(SoundsMapTest, there_is_no_silence_after_a_victory)
{
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    Mixer::current().startRecording();
    for (int world = 1; world <= WorldPlan::WORLD_COUNT; ++world) {
        // Switches at every fifth world: worlds 5 to 9 run without sounds, worlds 10 to 14 with
        // them. While they are off, the music alone must fill the time after the victory.
        if (world % 5 == 0)
            Context::dispatcher().send(SoundEvent::TOGGLE_SOUNDS);
        // If 20 levels come before a world, this plays level 22 after winning the first 21.
        const int level = WorldPlan::levelsBefore(world) + 2;
        Progress::winLevelsUpTo(level - 1);
        ASSERT_TRUE(player.openLevel(level));
        run->play(1);
        // Discards the sound of opening the level, so that only the victory and the return to the
        // map are measured.
        Mixer::current().takeRecording();
        GameModel::current().endGame(GameModel::END_SUCCESS);
        run->play(8);
        EXPECT_EQ(GameRun::screenName(), ScreensMap::MAP_SCREEN);
        const std::vector<float> samples = Mixer::current().takeRecording();
        EXPECT_LT(longestSilence(samples), MAX_SILENCE_SECONDS) << "in world " << world;
        EXPECT_LT(std::ranges::max(samples), 0.95) << "too loud in world " << world;
    }
}

} // namespace
