#include "LevelPlayer.h"
#include "codec/Json.h"
#include "controller/CallsMap.h"
#include "events/AppUIEvent.h"
#include "managers/LangManager.h"
#include "model/LivesModel.h"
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

TEST_F(StartScreenTest, there_is_always_a_way_in)
{
    const struct {
        const char* flags; // guest, network, device
        std::vector<std::string> ways;
    } cases[] = {{R"({})", {"Just play", "Sign in"}},
                 {R"({"guest_login": {"Android": "0"}})", {"Sign in"}},
                 {R"({"facebook_login": {"iOS": "1"}})", {"Just play"}},
                 {R"({"guest_login": {}, "facebook_login": {}, "apple_login": {"Android": "1"}})", {"Just play"}}};
    for (const auto& each : cases) {
        start();
        CallsMap::THIRD_PARTY_LOGIN = *Json::read(each.flags);
        screen().showButtons();
        std::vector<std::string> seen;
        for (const char* way : {"Just play", "Sign in"})
            if (run->sees(way))
                seen.push_back(way);
        EXPECT_EQ(seen, each.ways) << each.flags;
    }
}

/// Also on a phone that unfolds, which is nearly square.
TEST_F(StartScreenTest, the_ways_in_lie_on_the_screen_whatever_its_shape)
{
    constexpr int SIDE = 800;
    for (double form = 0.4; form < 2.5; form += 0.05) {
        Window::current().resize(static_cast<int>(SIDE * form), SIDE);
        for (const char* way : {"Just play", "Sign in"}) {
            const DisplayObject* button = GameRun::find(Context::stage(), way);
            ASSERT_TRUE(button) << way;
            const Rect place = button->bounds(Context::stage());
            EXPECT_EQ(unite(place, AlignUtil::stageRect()), AlignUtil::stageRect()) << way << " at " << form << ":1";
        }
    }
}

TEST_F(StartScreenTest, a_new_player_chooses_a_language_and_is_led_on_once)
{
    ASSERT_TRUE(run->tap("Just play"));
    run->play(1);
    EXPECT_FALSE(run->sees("closeButton")) << "whoever closes each window by habit would come back to it for ever";
    Context::dispatcher().send(AppUIEvent::PRESS_BACK_BUTTON);
    run->play(1);
    EXPECT_TRUE(run->tap("Deutsch"));
    EXPECT_TRUE(run->tap("Auswählen")) << "the choice goes on in the language that was found";
    EXPECT_EQ(LangManager::current().locale(), "de");
    run->play(0.2);
    constexpr int DIM = 64; // the sky's red
    EXPECT_LT(run->application.picture().rgba.front(), DIM) << "the start screen flashes up once more";
    run->play(0.8);
    EXPECT_EQ(openPanels("localesPanel"), 0);
    EXPECT_EQ(openPanels("storyPanel"), 1);
    screen().setCurrentScreen(); // as when the network comes back meanwhile
    EXPECT_EQ(openPanels("storyPanel"), 1);
    EXPECT_EQ(stored()["userData"]["locale"].text(), "de");
}

TEST_F(StartScreenTest, whoever_leaves_during_the_first_level_is_not_asked_for_his_language_again)
{
    ASSERT_TRUE(run->tap("Just play"));
    run->play(1);
    ASSERT_TRUE(run->tap("Select")); // as it stands
    run->play(1);
    kill();
    start();
    ASSERT_TRUE(run->tap("Just play"));
    run->play(1);
    EXPECT_EQ(openPanels("localesPanel"), 0);
    EXPECT_EQ(openPanels("storyPanel"), 1);
}

TEST_F(StartScreenTest, nothing_leads_past_the_choice_of_a_language)
{
    ASSERT_TRUE(run->tap("Just play"));
    run->play(1);
    screen().setCurrentScreen(); // a login is answered
    run->play(1);
    EXPECT_EQ(openPanels("localesPanel"), 1);
    EXPECT_EQ(openPanels("storyPanel"), 0);
    ASSERT_TRUE(run->tap("Select"));
    run->play(1);
    EXPECT_EQ(openPanels("storyPanel"), 1);
}

TEST_F(StartScreenTest, whoever_signs_in_at_once_chooses_a_language_too)
{
    ASSERT_TRUE(run->tap("Sign in"));
    EXPECT_EQ(openPanels("fbConnectingPanel"), 1);
    run->play(4);
    EXPECT_EQ(openPanels("fbConnectingPanel"), 0) << "it would lie below the choice";
    ASSERT_TRUE(run->tap("Deutsch"));
    ASSERT_TRUE(run->tap("Auswählen"));
    run->play(1);
    EXPECT_EQ(openPanels("storyPanel"), 1);
    EXPECT_FALSE(run->sees("Sign in"));
    EXPECT_EQ(stored()["userData"]["locale"].text(), "de");
}

TEST_F(StartScreenTest, nothing_hops_away_from_whoever_signs_in)
{
    const auto place = [] { return GameRun::find(Context::stage(), "Just play")->bounds(Context::stage()); };
    const Rect before = place();
    run->tap("Sign in");
    for (int moment = 0; moment < 30; ++moment, run->play(0.1))
        ASSERT_EQ(place(), before) << moment;
    EXPECT_FALSE(run->sees("Sign in"));
}

TEST_F(StartScreenTest, a_login_that_fails_leaves_all_ways_open)
{
    run->command("login fail");
    run->tap("Sign in");
    run->play(2);
    EXPECT_TRUE(run->tap("OK"));
    run->play(1);
    EXPECT_TRUE(run->sees("Sign in"));
    EXPECT_TRUE(run->tap("Just play"));
    EXPECT_EQ(openPanels("localesPanel"), 1);
}

/// The device asks him until he has said yes.
TEST_F(StartScreenTest, an_iphones_own_account_lets_its_player_in_and_is_remembered)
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

/// Whoever ends the game in the first level has all lives when it begins anew.
TEST_F(StartScreenTest, a_beginning_that_was_broken_off_costs_no_life)
{
    UserModel::current().setLocale("en");
    for (int beginning = 0; beginning < 6; ++beginning) {
        screen().setCurrentScreen();
        run->play(1);
        PopUpManager::current().getPanel("storyPanel")->close();
        run->play(10);
        ASSERT_TRUE(LevelPlayer::board()) << beginning;
        EXPECT_EQ(LivesModel::current().fullLives(), 3) << beginning;
        EXPECT_EQ(stored()["lives"]["lives"].whole(), 3) << beginning;
        kill();
        start();
    }
}

TEST_F(StartScreenTest, the_bar_says_how_full_it_is_and_is_full_in_the_end)
{
    for (const char* network : {"network on", "network slow 1"}) {
        SCOPED_TRACE(network);
        const TestFolder newDevice;
        run.reset();
        run = std::make_unique<GameRun>(server.address(), newDevice);
        run->command(network);
        std::set<std::string> said;
        std::string last;
        for (int moment = 0; moment < 300 && !run->sees("Just play"); ++moment, run->play(0.02)) {
            const auto* bar = dynamic_cast<const LinearProgress*>(run->find(Context::stage(), "progress"));
            const auto* text = dynamic_cast<const TextField*>(run->find(Context::stage(), "percentage"));
            if (!bar || text->text().empty())
                continue;
            last = text->text();
            said.insert(last);
            EXPECT_NEAR(std::stoi(last), 100 * bar->value(), 1);
        }
        EXPECT_GT(said.size(), 5u);
        EXPECT_EQ(last, "100%");
        run.reset(); // before its folder
    }
}

/// For which the server needs long, or which fails at once.
TEST_F(StartScreenTest, a_try_is_seen_to_go_on_until_it_ends)
{
    const auto bar = [] {
        return dynamic_cast<const LinearProgress&>(*GameRun::find(Context::stage(), "progress")).value();
    };
    const auto expectMoves = [this] {
        std::set<std::string> said;
        for (int moment = 0; moment < 6; ++moment, run->play(0.1))
            said.insert(dynamic_cast<const TextField&>(*GameRun::find(Context::stage(), "percentage")).text());
        EXPECT_GT(said.size(), 2u);
        EXPECT_FALSE(run->sees("serverErrorAlert"));
    };
    const TestFolder newDevice;
    const auto begin = [&](const char* network) {
        run.reset();
        run = std::make_unique<GameRun>(server.address(), newDevice);
        run->command(network);
        run->play(2);
    };
    begin("network silent");
    expectMoves();
    begin("network off");
    for (int another = 0; another < 2; ++another) {
        EXPECT_EQ(bar(), 0);
        ASSERT_TRUE(run->tap("OK"));
        run->play(0.3);
        expectMoves();
        EXPECT_GT(bar(), 0.5);
        run->play(2);
        EXPECT_FALSE(run->sees("Just play")) << "he has no account";
    }
}

} // namespace
