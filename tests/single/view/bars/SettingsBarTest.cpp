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

/// The pause button of a level, and what it opens.
struct SettingsBarTest : GameTest, Owner {
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};
    std::string ending;

    void SetUp() override
    {
        GameTest::SetUp();
        listen(Context::dispatcher(), GameEvent::END_GAME_CALLED, &SettingsBarTest::onEnd);
        ASSERT_TRUE(player.openLevel(3));
        run->play(1);
        UserModel::current().user()->levels[1] = {.stars = 1, .wins = 1}; // who has won none can't leave
    }
    void onEnd(const GameEvent::End& end) { ending += end.endType; }

    void tapPause()
    {
        EXPECT_TRUE(run->tap("settingsButton"));
        run->play(0.5);
    }
    static Rect boundsOf(const std::string& name)
    {
        const DisplayObject* seen = GameRun::find(Context::stage(), name);
        return seen ? seen->bounds(Context::stage()) : Rect();
    }
    static bool isPaused() { return GamePause::isOn(); }
    static bool isOpen() { return GameRun::sees("exitButton"); }
};

TEST_F(SettingsBarTest, pauses_the_level_until_it_closes)
{
    const std::function<void()> ways[] = {[&] { tapPause(); },
                                          [&] {
                                              player.tap(Point{300, 300});
                                          },
                                          [&] { EXPECT_TRUE(run->tap("Resume")); }, [] { GameRun::command("back"); }};
    for (const auto& close : ways) {
        tapPause();
        EXPECT_TRUE(isPaused() && isOpen());
        close();
        run->play(0.5);
        EXPECT_FALSE(isPaused() || isOpen());
    }
    GameRun::command("leave");
    GameRun::command("return");
    run->play(0.5);
    EXPECT_TRUE(isPaused() && isOpen()) << "whoever comes back finds the level as he left it";
}

/// The mail program comes as soon as it can, or only just then.
TEST_F(SettingsBarTest, whoever_writes_to_us_finds_the_level_as_he_left_it)
{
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

TEST_F(SettingsBarTest, a_tap_anywhere_ends_the_pause_however_the_device_is_held)
{
    for (const auto& [width, height] : {std::pair(960, 540), {540, 960}}) {
        tapPause();
        Window::current().resize(width, height);
        run->play(3);
        const Rect card = boundsOf("support");
        for (const char* button : {"soundButton", "exitButton", "resumeButton"})
            EXPECT_EQ(unite(card, boundsOf(button)), card) << button << ", " << width;
        for (const double part : {0.1, 0.5, 0.98}) {
            const Point place{AlignUtil::STAGE_WIDTH * part, AlignUtil::STAGE_HEIGHT * 0.3};
            const DisplayObject* hit = Context::stage().hitTest(place);
            EXPECT_TRUE(hit && hit->parent() && hit->parent()->childByName("settingsButton")) << width << ", " << part;
        }
        player.tap(AlignUtil::screenCenter());
        run->play(0.5);
        EXPECT_FALSE(isPaused() || isOpen()) << width;
    }
}

/// A phone that is laid aside anywhere else turns its screen off.
TEST_F(SettingsBarTest, the_screen_stays_on_while_the_level_is_in_play)
{
    const auto staysOn = [] { return Window::current().isKeptLit(); };
    EXPECT_TRUE(staysOn());
    tapPause();
    EXPECT_FALSE(staysOn());
    tapPause();
    EXPECT_TRUE(staysOn());
    GameRun::command("leave");
    EXPECT_FALSE(staysOn());
    GameRun::command("return");
    GameModel::current().endGame(GameModel::END_EXIT);
    run->play(5);
    EXPECT_EQ(GameRun::screen(), ScreensMap::MAP_SCREEN);
    EXPECT_FALSE(staysOn());
    start();
    EXPECT_FALSE(staysOn());
    ASSERT_TRUE(player.openLevel(3));
    EXPECT_TRUE(staysOn());
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN}); // as a sign-in may do
    run->play(5);
    EXPECT_EQ(GameRun::screen(), ScreensMap::MAP_SCREEN);
    EXPECT_FALSE(staysOn());
}

TEST_F(SettingsBarTest, switches_sounds_for_good)
{
    tapPause();
    for (const bool isOn : {false, true}) {
        EXPECT_TRUE(run->tap("soundButton"));
        EXPECT_EQ(SoundsMap::soundsActive(), isOn);
    }
    EXPECT_TRUE(run->tap("musicButton"));
    EXPECT_FALSE(SoundsMap::musicActive());
    EXPECT_TRUE(isPaused()) << "the settings stay open";
}

TEST_F(SettingsBarTest, leads_out_of_the_level_after_a_question)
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
    EXPECT_TRUE(run->tap("exitButton")) << "that of the question";
    run->play(1);
    EXPECT_EQ(ending, GameModel::END_EXIT);
}

TEST_F(SettingsBarTest, the_question_before_leaving_names_a_price_only_where_there_is_one)
{
    const auto asks = [this](const char* key) {
        Context::dispatcher().send(OpenAlertEvent::EXIT_GAME_ALERT);
        run->play(1);
        EXPECT_EQ(GameRun::sees("brokenLife"), std::string_view(key) == "alert_exit_body");
        bool isSaid = false;
        for (const Ref<DisplayObject>& child : PopUpManager::current().getPanel<ExitGameAlert>()->children())
            if (const auto* text = dynamic_cast<const TextField*>(child.get()))
                isSaid = isSaid || text->text() == LangManager::current().getLang(key);
        PopUpManager::current().closeAllPanels();
        run->play(1);
        return isSaid;
    };
    EXPECT_TRUE(asks("alert_exit_body"));
    LivesModel::current().awardOfflineLives(0, 60);
    EXPECT_TRUE(asks("alert_exit_body_free"));
    ASSERT_TRUE(player.openLevel(3));
    run->play(60);
    ASSERT_FALSE(LivesModel::current().hasUnlimitedLives());
    EXPECT_TRUE(asks("alert_exit_body_free")) << "the attempt has cost none";
    ASSERT_TRUE(player.playUntil([this] { return !player.followWay() && GameModel::current().isWon(); }, 100));
    EXPECT_TRUE(asks("alert_exit_body_won"));
}

} // namespace
