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

/// The longest that nothing is heard, in seconds.
double longestSilence(const std::vector<float>& heard)
{
    constexpr size_t MOMENT = 2 * 2205; // samples: 50 ms
    constexpr double SILENCE = -55;     // decibels
    size_t moments = 0, longest = 0;
    for (size_t at = 0; at + MOMENT <= heard.size(); at += MOMENT) {
        const auto begin = heard.begin() + static_cast<ptrdiff_t>(at);
        const double power = std::inner_product(begin, begin + MOMENT, begin, 0.0) / MOMENT;
        moments = 10 * std::log10(power + 1e-9) < SILENCE ? moments + 1 : 0;
        longest = std::max(longest, moments);
    }
    return static_cast<double>(longest) / 20;
}

constexpr double A_BREATH = 0.35; // seconds, as tunes have them

/// Meanwhile the player is back from another app, and the next screen has come.
TEST_F(SoundsMapTest, on_an_iphone_an_advert_is_heard_alone)
{
    std::ofstream(folder.path() + "/device.json") << R"({"systemText": "iPhone OS 14.4 iPhone12,1"})";
    start();
    EventSender& dispatcher = Context::dispatcher();
    GameModel::current().setGameStarted(true);
    run->play(3);
    Mixer::current().record();
    const auto silence = [this](double seconds) {
        Mixer::current().takeRecord();
        run->play(seconds);
        return longestSilence(Mixer::current().takeRecord());
    };
    dispatcher.send(SoundEvent::PAUSE_SOUNDS);
    run->play(0.1);
    dispatcher.send(UserEvent::USER_LOADED);
    EXPECT_NEAR(silence(1), 1, 0.1);
    GameModel::current().setMapStarted(true);
    EXPECT_NEAR(silence(5), 5, 0.1);
    dispatcher.send(SoundEvent::UN_PAUSE_SOUNDS);
    EXPECT_LT(silence(2), A_BREATH);
    EXPECT_EQ(playing(), "mapMusic1 ");
}

/// A level that is won, a house, a level that is lost, one whose tune the network would have to bring, and the map
/// between them, as the ears have it.
TEST_F(SoundsMapTest, an_evening_has_no_silence)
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
    const std::vector<float> heard = Mixer::current().takeRecord();
    EXPECT_GT(heard.size(), 50 * 2 * 44'100u);
    EXPECT_LT(longestSilence(heard), A_BREATH);
}

TEST_F(SoundsMapTest, tiles_clatter_until_they_lie_still)
{
    constexpr double STEP = 0.02, MOVE = 3; // units in a step
    Progress::reach(80);
    for (const int level : {3, 80}) {
        double time = 0, still = 0, silent = 0;
        std::map<const Tile*, Point> places;
        const auto watch = [&](double seconds) {
            for (; seconds > 1e-9; seconds -= STEP) {
                run->play(STEP);
                time += STEP;
                if (SoundsManager::current().isPlaying("reshuffle"))
                    silent = time;
                if (const Board* board = LevelPlayer::board())
                    for (const Ref<Tile>& tile : board->allTiles())
                        if (const Point before = std::exchange(places[tile.get()], tile->position());
                            (before - tile->position()).length() > MOVE)
                            still = time;
            }
        };
        ASSERT_TRUE(LevelPlayer(watch).openLevel(level));
        watch(3);
        EXPECT_GT(silent, 0);
        EXPECT_NEAR(silent, still, 0.25) << level;
    }
}

/// An old phone needs a while for that.
TEST_F(SoundsMapTest, a_level_is_heard_until_the_map_is_there)
{
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    ASSERT_TRUE(player.openLevel(2));
    GameModel::current().endGame(GameModel::END_EXIT);
    double volume = 0;
    EXPECT_TRUE(player.playUntil([&volume] {
        if (!GameModel::current().mapStarted())
            volume = SoundsManager::current().getVolume("gameMusic1");
        return GameModel::current().mapStarted();
    }));
    EXPECT_EQ(volume, 1);
}

/// From one map over the story to the next, whose tunes come late on a slow device.
TEST_F(SoundsMapTest, a_new_world_opens_with_one_tune_at_a_time)
{
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    Progress::reach(WorldPlan::levelsBefore(2));
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = 1}});
    run->play(6);
    PopUpManager::current().closeAllPanels();
    Map::openWorld(2);
    const auto isThere = [] { return MapScreen::shownMap() && MapScreen::shownMap()->mapNo() == 2; };
    std::string last, order;
    for (int moment = 0; moment < 400 && !isThere(); ++moment) {
        run->play(0.05);
        std::string now;
        for (const char* id : {"mapMusic1", "mapMusic2", "storyMusic2"})
            if (SoundsManager::current().isPlaying(id) && !SoundsManager::current().isFading(id))
                now += std::string(id) + " ";
        if (std::exchange(last, now) != now)
            order += "/ " + now;
        if (moment == 100)
            EXPECT_TRUE(run->tap("closeButton"));
    }
    EXPECT_TRUE(isThere());
    EXPECT_EQ(order, "/ mapMusic1 / storyMusic2 / mapMusic2 ");
}

TEST_F(SoundsMapTest, nothing_of_a_story_is_heard_before_its_curtain_is_up)
{
    Progress::reach(20);
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = 1}});
    run->play(6);
    PopUpManager::current().closeAllPanels();
    run->play(1);
    std::string heard;
    SoundsManager::current().onPlay = [&heard](const std::string& id, const auto&) { heard += id + " "; };
    Context::dispatcher().addListener<ScreenEvent>(ScreenEvent::LOADING_HIDED, run->game,
                                                   [&heard](const ScreenEvent&) { heard += "/ "; });
    Context::dispatcher().send(OpenPanelEvent::STORY_PANEL, {.initObj = {.fromButton = true}});
    run->play(6);
    EXPECT_EQ(heard, "/ storyMusic1 ");
    SoundsManager::current().onPlay = {};
}

/// Each world has a fanfare of its own, and some people want none.
TEST_F(SoundsMapTest, a_victory_leaves_no_silence_behind)
{
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    Mixer::current().record();
    for (int world = 1; world <= WorldPlan::COUNT; ++world) {
        if (world % 5 == 0)
            Context::dispatcher().send(SoundEvent::TOGGLE_SOUNDS);
        const int level = WorldPlan::levelsBefore(world) + 2;
        Progress::reach(level - 1);
        ASSERT_TRUE(player.openLevel(level));
        run->play(1);
        Mixer::current().takeRecord();
        GameModel::current().endGame(GameModel::END_SUCCESS);
        run->play(8);
        EXPECT_EQ(GameRun::screen(), ScreensMap::MAP_SCREEN);
        const std::vector<float> heard = Mixer::current().takeRecord();
        EXPECT_LT(longestSilence(heard), A_BREATH) << "in world " << world;
        EXPECT_LT(std::ranges::max(heard), 0.95) << "it is too loud in world " << world;
    }
}

} // namespace
