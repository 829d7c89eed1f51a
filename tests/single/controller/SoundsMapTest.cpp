#include "controller/SoundsMap.h"

#include "events/SoundEvent.h"
#include "managers/SoundsManager.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "single/GameTest.h"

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
    game.mode = "normal";
    game.setGameStarted(true);
    run->play(4);
    EXPECT_EQ(playing(), "gameMusic1 ");
    game.mode = "poi";
    game.setGameStarted(true);
    run->play(4);
    EXPECT_EQ(playing(), "poiMusic ");
    game.setStoryStarted(true);
    run->play(0.5);
    game.setMapStarted(true); // a story closed at once
    run->play(0.5);
    game.setStoryStarted(true);
    run->play(4);
    EXPECT_EQ(playing(), "storyMusic1 ");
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
    EXPECT_FALSE(has("mapMusic1") || has("gameMusic1"));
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
    Context::dispatcher().send(SoundEvent::TOGGLE_MUSIC);
    run->play(0.2);
    EXPECT_EQ(playing(), "mapMusic1 ");
}

} // namespace
