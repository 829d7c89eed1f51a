#include "model/TutorialsModel.h"

#include "LevelPlayer.h"
#include "Progress.h"
#include "codec/Json.h"
#include "events/TutorialEvent.h"
#include "managers/StorageManager.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "single/GameTest.h"
#include "time/Random.h"
#include "utils/AlignUtil.h"
#include "view/panels/tutorial/TutorialPanel.h"

namespace {

struct TutorialsModelTest : GameTest {
    TutorialsModelTest() { isTaught = true; }

    LevelPlayer player{[this](double seconds) { run->play(seconds); }};

    /// The game's own table.
    static Value table() { return StorageManager::current().gameData()["TUTORIALS"]; }
    /// From now on these steps alone, none of which was seen.
    static void teach(const Value& entries) { TutorialsModel::current().loadTutorials(entries); }
    static void teach(const char* entries) { teach(*Json::read(entries)); }
    void tell(const std::string& trigger, const Value& value = {}, std::function<void()> callBack = {})
    {
        Context::dispatcher().send(TutorialEvent::TRIGGER_TUTORIAL,
                                   {.trigger = trigger, .triggerValue = value, .callBack = std::move(callBack)});
        run->play(0.5);
    }
    static std::string shown()
    {
        for (const Value& entry : table().items())
            if (TutorialsModel::isTutorialDisplayed(entry["id"].text()))
                return entry["id"].text();
        return TutorialsModel::isTutorialDisplayed() ? "another" : "";
    }
    void tap(Point place)
    {
        Touches::current().begin(1, place);
        run->play(0.02);
        Touches::current().end(1, place);
        run->play(0.33); // a press counts so long after the one before
    }
    void turn(int width, int height)
    {
        Window::current().resize(width, height);
        run->play(2.5); // the stage is covered meanwhile
    }
    static const TutorialPanel* panel()
    {
        for (const Ref<DisplayObject>& child : PopUpManager::current().displayRoot().children())
            if (const auto* found = dynamic_cast<const TutorialPanel*>(child.get()); found && found->alpha() == 1)
                return found;
        return nullptr;
    }
};

TEST_F(TutorialsModelTest, an_occasion_shows_the_first_step_that_waits_for_it)
{
    const char* const TABLE = R"([
        {"id": "seen", "trigger": ["returnToMap", 2], "persistency": true},
        {"id": "level2_5_advance", "trigger": ["returnToMap", 2]},
        {"id": "level3_0_advance", "trigger": ["gameReady", 3]},
        {"id": "level2_2_play", "trigger": ["levelStartPanel", 0]},
        {"id": "level9_0_fullScreen", "trigger": ["gameReady", 9]},
        {"id": "poi2_start", "trigger": ["foundAllAvailableItems"]}])";
    const struct {
        const char* trigger;
        Value value;
        const char* shown;
    } cases[] = {{"returnToMap", 2, "level2_5_advance"},
                 {"returnToMap", "2", "level2_5_advance"},
                 {"returnToMap", "2_i", ""},
                 {"returnToMap", {}, ""},
                 {"gameReady", 2, ""},
                 {"gameReady", 3, ""}, // not in a level
                 {"gameReady", 9, ""}, // in a browser only
                 {"levelStartPanel", "", "level2_2_play"},
                 {"foundAllAvailableItems", {}, "poi2_start"},
                 {"foundAllAvailableItems", 0, ""}};
    for (const auto& [trigger, value, expected] : cases) {
        teach(TABLE);
        TutorialsModel::current().loadCompletedTutorials(Value::record({{"seen", true}}));
        tell(trigger, value);
        EXPECT_EQ(shown(), expected) << trigger << " " << value.text();
        Context::dispatcher().send(TutorialEvent::CLOSE_TUTORIAL);
        tell(trigger, value);
        EXPECT_EQ(shown(), "") << "once is enough";
    }
}

TEST_F(TutorialsModelTest, whoever_waits_for_the_end_hears_of_it)
{
    teach(R"([{"id": "level2_2_play", "trigger": ["a"]}, {"id": "level2_5_advance", "trigger": ["b"]},
              {"id": "level2_4_prize", "trigger": ["tutorialClosed", "level2_2_play"]}])");
    int ends = 0;
    const auto count = [&ends] { ++ends; };
    tell("a", {}, count);
    tell("b", {}, count); // another one shows
    EXPECT_EQ(shown(), "level2_2_play");
    Context::dispatcher().send(TutorialEvent::CLOSE_TUTORIAL, {.tutorialId = "level2_5_advance"});
    EXPECT_EQ(shown(), "level2_2_play");
    EXPECT_EQ(ends, 0);
    turn(960, 540);
    EXPECT_EQ(shown(), "level2_2_play");
    EXPECT_EQ(ends, 1) << "its panel was replaced";
    Context::dispatcher().send(TutorialEvent::CLOSE_TUTORIAL);
    EXPECT_EQ(shown(), "level2_4_prize") << "it follows at once";
    run->play(1);
    EXPECT_EQ(ends, 2);
    Context::dispatcher().send(TutorialEvent::CLOSE_TUTORIAL);
    run->play(1);
    tell("b", {}, count);
    EXPECT_EQ(shown(), "level2_5_advance") << "what was dropped has its next occasion";
    run.reset(); // with the panel that still shows
}

TEST_F(TutorialsModelTest, touches_reach_the_game_where_it_is_light)
{
    const auto show = [this](const char* type) {
        const std::string entry = std::string(R"([{"id": "poi3_start", "trigger": ["a"], "type": ")") + type +
                                  R"(", "bubbles": [[100, 600, 200, 100]], "touchBubbles": [
                                  {"type": "ellipse", "x": 100, "y": 600, "width": 200, "height": 100}]}])";
        teach(entry.c_str());
        tell("a");
    };
    const auto reaches = [](Point place) {
        const DisplayObject* hit = Context::stage().hitTest(place);
        return !hit || !panel() || !hit->isInside(*panel());
    };
    show("forcedClick");
    ASSERT_TRUE(panel());
    EXPECT_TRUE(reaches({200, 650}));
    EXPECT_TRUE(TutorialsModel::isLocationPermitted({200, 650}));
    for (const Point place : {Point{105, 605}, {300, 650}, {200, 700}, {500, 300}}) {
        EXPECT_FALSE(reaches(place)) << place.x;
        EXPECT_FALSE(TutorialsModel::isLocationPermitted(place)) << place.x;
    }
    for (int i = 0; i < 5; ++i)
        tap({20, 300});
    EXPECT_EQ(shown(), "poi3_start");
    tap({20, 300});
    EXPECT_EQ(shown(), "") << "whoever does not find it is let go on";

    run->play(1);
    show("simpleClick");
    ASSERT_TRUE(panel());
    EXPECT_FALSE(reaches({200, 650}));
    tap({200, 650});
    EXPECT_EQ(shown(), "");
}

/// On all screens and in both positions, whether what it points at is there or not.
TEST_F(TutorialsModelTest, no_step_keeps_anybody_from_anything)
{
    Random::current().seed(1); // some deals come to a dead end before all steps have been seen
    const auto showAll = [this](const char* where) {
        for (const Value& entry : table().items()) {
            const Value own = entry.copy();
            own.set("trigger", Value::list({"test"}));
            teach(Value::list({own}));
            tell("test");
            const std::string id = entry["id"].text(), name = std::string(where) + " " + id;
            if (!panel()) {
                EXPECT_FALSE(TutorialsModel::isTutorialDisplayed()) << name;
                continue;
            }
            const DisplayObject* message = panel()->childByName("tutorialMessage");
            const Rect place = message->bounds(Context::stage());
            EXPECT_TRUE(place.x >= 0 && place.y >= 0 && place.right() <= AlignUtil::STAGE_WIDTH &&
                        place.bottom() <= AlignUtil::STAGE_HEIGHT)
                << name;
            run->play(1);
            if (TutorialsModel::isLocationPermitted({3, 3})) // the whole board is free
                player.takePair();
            else
                for (int taps = 0; taps < 6 && TutorialsModel::isTutorialDisplayed(); ++taps)
                    tap({3, 3});
            run->play(0.2);
            EXPECT_FALSE(TutorialsModel::isTutorialDisplayed()) << name;
            run->play(0.5);
            EXPECT_FALSE(panel()) << name;
        }
    };
    showAll("start");
    Progress::reach(30);
    ASSERT_TRUE(player.openLevel(3));
    showAll("level");
    turn(960, 540);
    showAll("wide level");
    const int tiles = GameModel::current().tilesLeft();
    EXPECT_TRUE(player.takePair());
    EXPECT_LT(GameModel::current().tilesLeft(), tiles) << "the level goes on as if nothing had been";
}

TEST_F(TutorialsModelTest, what_was_learnt_stays_on_every_device)
{
    teach(R"([{"id": "level2_1_helper", "trigger": ["a"], "persistency": true},
              {"id": "level2_2_2_helper", "trigger": ["b"]}])");
    Progress::reach(20);
    ASSERT_TRUE(player.openLevel(7));
    const int amount = HelpersModel::current().getAmount("magnifyingGlass");
    for (const char* trigger : {"a", "b"}) {
        tell(trigger);
        EXPECT_TRUE(TutorialsModel::isTutorialDisplayed());
        teach(table()); // the player signs in, and all comes anew
        Context::dispatcher().send(TutorialEvent::CLOSE_TUTORIAL);
        run->play(1);
        teach(R"([{"id": "level2_2_2_helper", "trigger": ["b"]}])");
    }
    const int reward = HelpersModel::current().getHelper("magnifyingGlass")->rewardNo();
    EXPECT_GT(reward, 0);
    EXPECT_EQ(HelpersModel::current().getAmount("magnifyingGlass"), amount + reward);
    run->play(2);
    EXPECT_TRUE(stored()["tutorials"].has("level2_1_helper"));
    EXPECT_FALSE(stored()["tutorials"].has("level2_2_2_helper"));
    start();
    EXPECT_TRUE(TutorialsModel::hasCompletedTutorial("level2_1_helper"));
    EXPECT_EQ(HelpersModel::current().getAmount("magnifyingGlass"), amount + reward);
}

} // namespace
