/*
 * Checks the settings of a running level: how they pause it, how they are closed, and how the
 * player leaves from there. The fixture opens level 3 and records each reported end of the attempt
 * in `ending`. Tests work through named buttons, touches and system commands such as `leave` and
 * `return`, play some time, and then ask whether the level is paused and the exit button is on the
 * screen. Both answers must agree, since open settings and a paused level belong together.
 */
#include "LevelPlayer.h"
#include "app/Window.h"
#include "controller/SoundsMap.h"
#include "events/GameEvent.h"
#include "events/OpenAlertEvent.h"
#include "events/ScreenEvent.h"
#include "managers/LangManager.h"
#include "model/GameModel.h"
#include "model/LivesModel.h"
#include "single/GameTest.h"
#include "utils/AlignUtil.h"
#include "view/alerts/level/ExitGameAlert.h"

namespace {

/// Tests the pause button of a level and the settings that it opens.
struct SettingsBarTest : GameTest, Owner {
    // The function reads `run` at each call instead of storing the game itself, so the player also
    // works with a game that replaces the first one.
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};
    std::string ending;

    void SetUp() override
    {
        GameTest::SetUp();
        listen(Context::dispatcher(), GameEvent::END_GAME_CALLED, &SettingsBarTest::onEnd);
        ASSERT_TRUE(player.openLevel(3));
        run->play(1);
        // players who haven't won a level can't leave it
        UserModel::current().user()->levels[1] = {.stars = 1, .wins = 1};
    }
    // Appends instead of assigning, so an attempt that ended twice would not compare equal to a
    // single kind of end.
    void onEnd(const GameEvent::AttemptEnd& end) { ending += end.endType; }

    // The same button opens and closes the settings, so the meaning of a call depends on the state
    // before it, and two calls cancel each other.
    void tapPause()
    {
        EXPECT_TRUE(run->tap("settingsButton"));
        run->play(0.5);
    }
    static Rect boundsOf(const std::string& name)
    {
        const DisplayObject* view = GameRun::find(Context::stage(), name);
        return view ? view->bounds(Context::stage()) : Rect();
    }
    static bool isPaused() { return GamePause::isOn(); }
    static bool isOpen() { return GameRun::isOnScreen("exitButton"); }
};

TEST_F(SettingsBarTest, pauses_the_level_while_it_is_open)
{
    // The settings can be closed by the pause button, a touch on the stage, the resume button and
    // the back key. Each must also let the level continue, or the next pass would start with open
    // settings.
    const std::function<void()> closingActions[] = {[&] { tapPause(); },
                                                    [&] {
                                                        player.tap(Point{300, 300});
                                                    },
                                                    [&] { EXPECT_TRUE(run->tap("Resume")); },
                                                    [] { GameRun::command("back"); }};
    for (const auto& close : closingActions) {
        tapPause();
        EXPECT_TRUE(isPaused() && isOpen());
        close();
        run->play(0.5);
        EXPECT_FALSE(isPaused() || isOpen());
    }
    GameRun::command("leave");
    GameRun::command("return");
    run->play(0.5);
    EXPECT_TRUE(isPaused() && isOpen()) << "the level is paused when the player returns from another app";
}

/// The help button opens the mail program, which appears after an unknown time.
TEST_F(SettingsBarTest, the_level_is_paused_after_the_player_has_written_a_mail)
{
    // The delays cover a mail program that appears at once as well as one that appears after a
    // second. In each case a single tap must then close the settings, which also leaves a running
    // level for the next pass.
    for (const double seconds : {0.0, 0.1, 0.2, 1.0}) {
        tapPause();
        EXPECT_TRUE(run->tap("helpButton"));
        run->play(seconds);
        GameRun::command("leave");
        GameRun::command("return");
        run->play(1);
        EXPECT_TRUE(isPaused() && isOpen()) << seconds;
        tapPause();
        EXPECT_FALSE(isPaused() || isOpen()) << seconds;
    }
}

TEST_F(SettingsBarTest, a_tap_beside_the_settings_closes_them_in_both_orientations)
{
    for (const auto& [width, height] : {std::pair(960, 540), {540, 960}}) {
        tapPause();
        Window::current().resize(width, height);
        run->play(3);
        const Rect card = boundsOf("support");
        // Uniting the card with a rectangle that lies inside it gives the card again. A button
        // that sticks out on some side would make the result larger.
        for (const char* button : {"soundButton", "exitButton", "resumeButton"})
            EXPECT_EQ(unite(card, boundsOf(button)), card) << button << ", " << width;
        // Three points across the width, from 10% to 98%, must hit an object that has the same
        // parent as the settings button. So the touch is caught there and does not reach the tiles
        // behind.
        for (const double part : {0.1, 0.5, 0.98}) {
            const Point position{AlignUtil::STAGE_WIDTH * part, AlignUtil::STAGE_HEIGHT * 0.3};
            const DisplayObject* hit = Context::stage().hitTest(position);
            EXPECT_TRUE(hit && hit->parent() && hit->parent()->childByName("settingsButton")) << width << ", " << part;
        }
        player.tap(AlignUtil::screenCenter());
        run->play(0.5);
        EXPECT_FALSE(isPaused() || isOpen()) << width;
    }
}

/// During a level, the player may think for a long time without touching the screen. Everywhere else, the phone may
/// turn the screen off.
TEST_F(SettingsBarTest, the_screen_stays_on_during_a_level)
{
    const auto isKeptOn = [] { return Window::current().isScreenKeptOn(); };
    EXPECT_TRUE(isKeptOn());
    tapPause();
    EXPECT_FALSE(isKeptOn());
    tapPause();
    EXPECT_TRUE(isKeptOn());
    GameRun::command("leave");
    EXPECT_FALSE(isKeptOn());
    GameRun::command("return");
    GameModel::current().endGame(GameModel::END_EXIT);
    run->play(5);
    EXPECT_EQ(GameRun::screenName(), ScreensMap::MAP_SCREEN);
    EXPECT_FALSE(isKeptOn());
    start();
    EXPECT_FALSE(isKeptOn());
    ASSERT_TRUE(player.openLevel(3));
    EXPECT_TRUE(isKeptOn());
    // signing in can also open the map during a level
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    run->play(5);
    EXPECT_EQ(GameRun::screenName(), ScreensMap::MAP_SCREEN);
    EXPECT_FALSE(isKeptOn());
}

TEST_F(SettingsBarTest, can_switch_sounds_and_music)
{
    tapPause();
    // Sounds are on at first, so the first tap switches them off and the second one switches them
    // on again.
    for (const bool isOn : {false, true}) {
        EXPECT_TRUE(run->tap("soundButton"));
        EXPECT_EQ(SoundsMap::soundsActive(), isOn);
    }
    EXPECT_TRUE(run->tap("musicButton"));
    EXPECT_FALSE(SoundsMap::musicActive());
    EXPECT_TRUE(isPaused()) << "the settings must stay open";
}

TEST_F(SettingsBarTest, the_player_can_leave_the_level_after_a_confirmation)
{
    tapPause();
    EXPECT_TRUE(run->tap("exitButton"));
    run->play(0.5);
    EXPECT_TRUE(run->tap("resumeButton"));
    run->play(1);
    EXPECT_FALSE(isPaused() || isOpen());
    EXPECT_EQ(ending, "");

    tapPause();
    run->tap("exitButton");
    run->play(0.5);
    EXPECT_TRUE(run->tap("exitButton")) << "the button of the alert that asks for a confirmation";
    run->play(1);
    EXPECT_EQ(ending, GameModel::END_EXIT);
}

TEST_F(SettingsBarTest, the_alert_before_leaving_mentions_a_life_only_if_the_player_loses_one)
{
    const auto showsText = [this](const char* key) {
        Context::dispatcher().send(OpenAlertEvent::EXIT_GAME_ALERT);
        run->play(1);
        // The keys are compared as `string_view`, because comparing two `const char*` would
        // compare addresses. The picture of the broken life must appear together with the text
        // about losing a life, and with no other text.
        EXPECT_EQ(GameRun::isOnScreen("brokenLife"), std::string_view(key) == "alert_exit_body");
        bool wasFound = false;
        for (const Ref<DisplayObject>& child : PopUpManager::current().getPanel<ExitGameAlert>()->children())
            if (const auto* text = dynamic_cast<const TextField*>(child.get()))
                wasFound = wasFound || text->text() == LangManager::current().getLang(key);
        PopUpManager::current().closeAllPanels();
        run->play(1);
        return wasFound;
    };
    EXPECT_TRUE(showsText("alert_exit_body"));
    LivesModel::current().awardOfflineLives(0, 60);
    EXPECT_TRUE(showsText("alert_exit_body_free"));
    // This attempt starts while lives are unlimited, and that minute then runs out during the
    // level. The text must depend on what the attempt has cost at its start, not on the lives at
    // the moment of leaving.
    ASSERT_TRUE(player.openLevel(3));
    run->play(60);
    ASSERT_FALSE(LivesModel::current().hasUnlimitedLives());
    EXPECT_TRUE(showsText("alert_exit_body_free")) << "this attempt has cost no life";
    // Each step takes one pair of the solution. The condition holds when no pair can be taken any
    // more and the level is won.
    ASSERT_TRUE(player.playUntil([this] { return !player.followSolution() && GameModel::current().isWon(); }, 100));
    EXPECT_TRUE(showsText("alert_exit_body_won"));
}

} // namespace
