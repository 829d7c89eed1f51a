#include "controller/SoundsMap.h"

#include "LevelPlayer.h"
#include "events/SoundEvent.h"
#include "managers/SoundsManager.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "single/GameTest.h"
#include "sound/Mixer.h"

#include <cmath>
#include <numeric>

namespace {

struct SoundsMapTest : GameTest {
    static std::string playing()
    {
        std::string all;
        for (const char* id : {"mapMusic1", "gameMusic1", "storyMusic1", "poiMusic"})
            if (SoundsManager::current().isPlaying(id))
                all += std::string(id) + " ";
        return all;
    }
};

TEST_F(SoundsMapTest, every_place_has_its_music)
{
    GameModel& game = GameModel::current();
    game.setMapStarted(true);
    run->play(1);
    EXPECT_EQ(playing(), "mapMusic1 ");
    for (const auto& [mode, music] : {std::pair(GameModel::NORMAL_MODE, "gameMusic1 "),
                                      {GameModel::POI_MODE, "poiMusic "},
                                      {GameModel::EGL_MODE, "poiMusic "},
                                      {GameModel::LIVE_OP_MODE, "poiMusic "}}) {
        game.mode = mode;
        game.setGameStarted(true);
        run->play(4);
        EXPECT_EQ(playing(), music) << mode;
    }
    game.setStoryStarted(true);
    run->play(0.5);
    game.setMapStarted(true); // a story closed at once
    run->play(0.5);
    game.setStoryStarted(true);
    run->play(4);
    EXPECT_EQ(playing(), "storyMusic1 ");
}

/// Whoever taps on quickly comes to the next place while the music of the last one still fades.
TEST_F(SoundsMapTest, however_hastily_one_comes_somewhere_its_music_is_heard)
{
    GameModel& game = GameModel::current();
    const auto go = [&game](const std::string& mode) {
        game.mode = mode;
        mode.empty() ? game.setMapStarted(true) : game.setGameStarted(true);
    };
    for (const double pause : {0.02, 0.35, 0.9, 1.0, 1.02, 2.5, 3.1})
        for (const auto& [mode, music, volume] : {std::tuple("normal", "gameMusic1", 1.0), {"poi", "poiMusic", 1.0}}) {
            go(mode);
            run->play(pause);
            go("");
            run->play(pause);
            go(mode);
            run->play(pause);
            GameModel::current().setGameStarted(false); // between two levels
            run->play(pause);
            go(mode);
            run->play(1.2);
            EXPECT_EQ(SoundsManager::current().getVolume(music), volume) << music << " after " << pause;
            run->play(4);
            EXPECT_EQ(playing(), std::string(music) + " ") << "after " << pause;
            EXPECT_EQ(SoundsManager::current().getVolume(music), volume) << music << " after " << pause;
        }
}

TEST_F(SoundsMapTest, a_tune_goes_on_where_it_stopped)
{
    GameModel& game = GameModel::current();
    const auto place = [] { return SoundsManager::current().getPosition("mapMusic1") / 1000; };
    game.setMapStarted(true);
    run->play(20);
    const double left = place();
    EXPECT_GT(left, 19);
    game.mode = "normal";
    game.setGameStarted(true);
    run->play(30);
    game.setMapStarted(true);
    run->play(2);
    EXPECT_NEAR(place(), left + 2, 0.2);
}

TEST_F(SoundsMapTest, the_tune_of_the_levels_changes_every_few_levels)
{
    std::string heard;
    for (int level = 1; level <= 25; ++level) {
        GameModel::current().startGame(level);
        run->play(0.5);
        for (int tune = 1; tune <= 8; ++tune)
            if (const std::string id = "gameMusic" + std::to_string(tune);
                SoundsManager::current().isPlaying(id) && !SoundsManager::current().isFading(id))
                heard += std::to_string(tune);
        GameModel::current().setGameStarted(false);
        run->play(5);
    }
    EXPECT_EQ(heard, "1112223334445556667778881");
}

TEST_F(SoundsMapTest, only_one_world_keeps_its_music)
{
    const auto has = [](const char* id) { return SoundsManager::current().hasSound(id); };
    GameModel::current().setMapStarted(true);
    SoundsMap::current().loadMusicByMap(2);
    run->play(1);
    EXPECT_TRUE(has("mapMusic1") && has("mapMusic2"));
    LevelsModel::SELECTED_MAP = 2;
    GameModel::current().setMapStarted(true);
    run->play(6);
    EXPECT_TRUE(SoundsManager::current().isPlaying("mapMusic2"));
    EXPECT_FALSE(has("mapMusic1"));
    EXPECT_TRUE(has("poiMusic"));
    SoundsMap::current().loadMusicByMap(1); // on the way back
    EXPECT_TRUE(has("mapMusic1"));
}

TEST_F(SoundsMapTest, what_the_player_switches_off_stays_off)
{
    GameModel::current().setMapStarted(true);
    Context::dispatcher().send(SoundEvent::TOGGLE_MUSIC);
    Context::dispatcher().send(SoundEvent::TOGGLE_SOUNDS);
    run->play(1);
    start();
    EXPECT_FALSE(SoundsMap::musicActive());
    EXPECT_FALSE(SoundsMap::soundsActive());
    GameModel::current().setMapStarted(true);
    run->play(1);
    EXPECT_EQ(playing(), "");
    EXPECT_FALSE(SoundsManager::current().playSound("openPanel"));
    EXPECT_FALSE(SoundsManager::current().hasSound("mapMusic1")) << "nobody would hear it";
    Context::dispatcher().send(SoundEvent::TOGGLE_MUSIC);
    run->play(0.2);
    EXPECT_EQ(playing(), "mapMusic1 ");
}

/// A level that is won, a house, a level that is lost, one whose tune the network would have to bring, and the map
/// between them, as the ears have it.
TEST_F(SoundsMapTest, an_evening_has_no_silent_second)
{
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    ASSERT_TRUE(player.openLevel(1));
    Mixer::current().record();
    player.winLevel();
    run->play(5);
    ASSERT_TRUE(player.openLevel(30001));
    player.winLevel();
    run->play(5);
    ASSERT_TRUE(player.openLevel(2));
    GameModel::current().endGame(GameModel::END_TIMEOUT);
    run->play(15);
    EXPECT_EQ(GameRun::screen(), ScreensMap::MAP_SCREEN);
    GameRun::command("network off");
    ASSERT_TRUE(player.openLevel(4));
    run->play(5);

    constexpr size_t SECOND = 2 * 44'100;
    constexpr double SILENCE = -55; // decibels
    const std::vector<float> heard = Mixer::current().takeRecord();
    EXPECT_GT(heard.size(), 50 * SECOND);
    for (size_t at = 0; at + SECOND <= heard.size(); at += SECOND) {
        const auto begin = heard.begin() + static_cast<ptrdiff_t>(at);
        const double power = std::inner_product(begin, begin + SECOND, begin, 0.0) / SECOND;
        EXPECT_GT(10 * std::log10(power + 1e-9), SILENCE) << "after " << at / SECOND << " seconds";
    }
}

} // namespace
