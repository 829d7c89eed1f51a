#include "LevelPlayer.h"
#include "codec/Json.h"
#include "events/AppUIEvent.h"
#include "managers/LangManager.h"
#include "model/LivesModel.h"
#include "services/CallsMap.h"
#include "single/GameTest.h"
#include "utils/AlignUtil.h"

#include <fstream>
#include <set>

namespace {

struct StartScreenTest : GameTest {
    static StartScreen& screen()
    {
        return dynamic_cast<StartScreen&>(*ScreensManager::current().getScreen(ScreensMap::START_SCREEN));
    }
    static int openPanels(std::string_view name)
    {
        int count = 0;
        for (const Ref<DisplayObject>& child : PopUpManager::current().displayRoot().children())
            count += child->name == name;
        return count;
    }
};

TEST_F(StartScreenTest, there_is_always_a_button_to_start_the_game)
{
    const struct {
        const char* flags; // which kinds of login the server allows
        std::vector<std::string> expectedButtons;
    } cases[] = {{R"({})", {"Just play", "Sign in"}},
                 {R"({"guest_login": {"Android": "0"}})", {"Sign in"}},
                 {R"({"facebook_login": {"iOS": "1"}})", {"Just play"}},
                 {R"({"guest_login": {}, "facebook_login": {}, "apple_login": {"Android": "1"}})", {"Just play"}}};
    for (const auto& test : cases) {
        start();
        CallsMap::THIRD_PARTY_LOGIN = *Json::read(test.flags);
        screen().showButtons();
        std::vector<std::string> visibleButtons;
        for (const char* label : {"Just play", "Sign in"})
            if (run->isOnScreen(label))
                visibleButtons.push_back(label);
        EXPECT_EQ(visibleButtons, test.expectedButtons) << test.flags;
    }
}

/// Foldable phones have nearly square screens.
TEST_F(StartScreenTest, the_buttons_are_inside_the_screen_for_all_aspect_ratios)
{
    constexpr int SCREEN_HEIGHT = 800;
    for (double aspectRatio = 0.4; aspectRatio < 2.5; aspectRatio += 0.05) {
        Window::current().resize(static_cast<int>(SCREEN_HEIGHT * aspectRatio), SCREEN_HEIGHT);
        for (const char* label : {"Just play", "Sign in"}) {
            const DisplayObject* button = GameRun::find(Context::stage(), label);
            ASSERT_TRUE(button) << label;
            const Rect bounds = button->bounds(Context::stage());
            EXPECT_EQ(unite(bounds, AlignUtil::stageRect()), AlignUtil::stageRect())
                << label << " at " << aspectRatio << ":1";
        }
    }
}

TEST_F(StartScreenTest, a_new_player_chooses_a_language_and_then_the_story_opens_once)
{
    ASSERT_TRUE(run->tap("Just play"));
    run->play(1);
    EXPECT_FALSE(run->isOnScreen("closeButton")) << "players who close every panel would see this one again and again";
    Context::dispatcher().send(AppUIEvent::PRESS_BACK_BUTTON);
    run->play(1);
    EXPECT_TRUE(run->tap("Deutsch"));
    EXPECT_TRUE(run->tap("Auswählen")) << "the button is already translated";
    EXPECT_EQ(LangManager::current().locale(), "de");
    run->play(0.2);
    constexpr int MAX_RED = 64; // the red component of the sky of the start screen is greater
    EXPECT_LT(run->application.picture().rgba.front(), MAX_RED) << "the start screen must not be visible for a moment";
    run->play(0.8);
    EXPECT_EQ(openPanels("localesPanel"), 0);
    EXPECT_EQ(openPanels("storyPanel"), 1);
    screen().setCurrentScreen(); // as if the network had returned meanwhile
    EXPECT_EQ(openPanels("storyPanel"), 1);
    EXPECT_EQ(storedRecord()["userData"]["locale"].text(), "de");
}

TEST_F(StartScreenTest, the_language_is_not_asked_again_after_a_restart)
{
    ASSERT_TRUE(run->tap("Just play"));
    run->play(1);
    ASSERT_TRUE(run->tap("Select")); // accepts the preselected language
    run->play(1);
    kill();
    start();
    ASSERT_TRUE(run->tap("Just play"));
    run->play(1);
    EXPECT_EQ(openPanels("localesPanel"), 0);
    EXPECT_EQ(openPanels("storyPanel"), 1);
}

TEST_F(StartScreenTest, a_login_does_not_skip_the_choice_of_a_language)
{
    ASSERT_TRUE(run->tap("Just play"));
    run->play(1);
    screen().setCurrentScreen(); // as if the answer to a login had arrived
    run->play(1);
    EXPECT_EQ(openPanels("localesPanel"), 1);
    EXPECT_EQ(openPanels("storyPanel"), 0);
    ASSERT_TRUE(run->tap("Select"));
    run->play(1);
    EXPECT_EQ(openPanels("storyPanel"), 1);
}

TEST_F(StartScreenTest, players_who_sign_in_first_also_choose_a_language)
{
    ASSERT_TRUE(run->tap("Sign in"));
    EXPECT_EQ(openPanels("fbConnectingPanel"), 1);
    run->play(4);
    EXPECT_EQ(openPanels("fbConnectingPanel"), 0) << "otherwise the panel would be behind the choice of a language";
    ASSERT_TRUE(run->tap("Deutsch"));
    ASSERT_TRUE(run->tap("Auswählen"));
    run->play(1);
    EXPECT_EQ(openPanels("storyPanel"), 1);
    EXPECT_FALSE(run->isOnScreen("Sign in"));
    EXPECT_EQ(storedRecord()["userData"]["locale"].text(), "de");
}

TEST_F(StartScreenTest, the_buttons_do_not_move_while_the_player_signs_in)
{
    const auto bounds = [] { return GameRun::find(Context::stage(), "Just play")->bounds(Context::stage()); };
    const Rect before = bounds();
    run->tap("Sign in");
    for (int moment = 0; moment < 30; ++moment, run->play(0.1))
        ASSERT_EQ(bounds(), before) << moment;
    EXPECT_FALSE(run->isOnScreen("Sign in"));
}

TEST_F(StartScreenTest, after_a_failed_login_all_buttons_work)
{
    run->command("login fail");
    run->tap("Sign in");
    run->play(2);
    EXPECT_TRUE(run->tap("OK"));
    run->play(1);
    EXPECT_TRUE(run->isOnScreen("Sign in"));
    EXPECT_TRUE(run->tap("Just play"));
    EXPECT_EQ(openPanels("localesPanel"), 1);
}

/// The device asks the player for his permission until he has agreed once.
TEST_F(StartScreenTest, players_can_sign_in_with_the_account_of_an_iPhone)
{
    std::ofstream(folder.path() + "/device.json") << R"({"systemText": "iPhone OS 14.4 iPhone12,1"})";
    const auto signIn = [this](const char* answer) {
        run->command(answer);
        const Rect above = GameRun::find(Context::stage(), "Just play")->bounds(Context::stage());
        LevelPlayer([this](double seconds) { run->play(seconds); }).tap({above.center().x, above.bottom() + 40});
        run->play(2);
        return openPanels("localesPanel") == 1;
    };
    start();
    EXPECT_FALSE(signIn("signin fail"));
    EXPECT_TRUE(signIn("signin ok"));
    kill();
    start();
    EXPECT_TRUE(signIn("signin fail"));
}

/// If the game is killed during the first level, the player must get his life back.
TEST_F(StartScreenTest, killing_the_game_in_the_first_level_costs_no_life)
{
    UserModel::current().setLocale("en");
    for (int attempt = 0; attempt < 6; ++attempt) {
        screen().setCurrentScreen();
        run->play(1);
        PopUpManager::current().getPanel("storyPanel")->close();
        run->play(10);
        ASSERT_TRUE(LevelPlayer::board()) << attempt;
        EXPECT_EQ(LivesModel::current().fullLives(), 3) << attempt;
        EXPECT_EQ(storedRecord()["lives"]["lives"].integer(), 3) << attempt;
        kill();
        start();
    }
}

TEST_F(StartScreenTest, the_progress_bar_shows_its_percentage_and_ends_with_100)
{
    for (const char* network : {"network on", "network slow 1"}) {
        SCOPED_TRACE(network);
        const TestFolder newDevice;
        run.reset();
        run = std::make_unique<GameRun>(server.address(), newDevice);
        run->command(network);
        std::set<std::string> texts;
        std::string lastText;
        for (int moment = 0; moment < 300 && !run->isOnScreen("Just play"); ++moment, run->play(0.02)) {
            const auto* bar = dynamic_cast<const LinearProgress*>(run->find(Context::stage(), "progress"));
            const auto* text = dynamic_cast<const TextField*>(run->find(Context::stage(), "percentage"));
            if (!bar || text->text().empty())
                continue;
            lastText = text->text();
            texts.insert(lastText);
            EXPECT_NEAR(std::stoi(lastText), 100 * bar->value(), 1);
        }
        EXPECT_GT(texts.size(), 5u);
        EXPECT_EQ(lastText, "100%");
        run.reset(); // ends the game before its folder is deleted
    }
}

/// The first start of a new player needs the server, which can be slow or unreachable.
TEST_F(StartScreenTest, the_progress_bar_moves_as_long_as_the_game_tries_to_connect)
{
    const auto bar = [] {
        return dynamic_cast<const LinearProgress&>(*GameRun::find(Context::stage(), "progress")).value();
    };
    const auto expectProgress = [this] {
        std::set<std::string> texts;
        for (int moment = 0; moment < 6; ++moment, run->play(0.1))
            texts.insert(dynamic_cast<const TextField&>(*GameRun::find(Context::stage(), "percentage")).text());
        EXPECT_GT(texts.size(), 2u);
        EXPECT_FALSE(run->isOnScreen("serverErrorAlert"));
    };
    const TestFolder newDevice;
    const auto startGame = [&](const char* network) {
        run.reset();
        run = std::make_unique<GameRun>(server.address(), newDevice);
        run->command(network);
        run->play(2);
    };
    startGame("network silent");
    expectProgress();
    startGame("network off");
    for (int attempt = 0; attempt < 2; ++attempt) {
        EXPECT_EQ(bar(), 0);
        ASSERT_TRUE(run->tap("OK"));
        run->play(0.3);
        expectProgress();
        EXPECT_GT(bar(), 0.5);
        run->play(2);
        EXPECT_FALSE(run->isOnScreen("Just play")) << "without an answer from the server there is no account";
    }
}

} // namespace
