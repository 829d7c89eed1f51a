#include "Progress.h"
#include "codec/Json.h"
#include "controller/AutoPopController.h"
#include "controller/CallsMap.h"
#include "controller/EventsMap.h"
#include "events/MapInit.h"
#include "events/ScreenEvent.h"
#include "events/UserEvent.h"
#include "managers/LangManager.h"
#include "model/FriendsModel.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/LevelsModel.h"
#include "model/LivesModel.h"
#include "single/GameTest.h"
#include "text/Keyboard.h"
#include "text/TextField.h"
#include "touch/ScrollContainer.h"
#include "utils/AlignUtil.h"
#include "view/map/Map.h"
#include "view/map/MapCamera.h"
#include "view/map/MapFriends.h"
#include "view/map/MapLevel.h"
#include "view/panels/friends/SendLivesPanel.h"
#include "view/screens/MapScreen.h"

#include <fstream>
#include <set>

namespace {

/// A player who is signed in, with all friends that a developer has.
struct FriendsPanelsTest : testing::Test {
    TestFolder folder;
    GameServer server{{.content = CONTENT, .friends = "server/friends.json"}};
    std::unique_ptr<GameRun> run;

    void SetUp() override
    {
        run = std::make_unique<GameRun>(server.address(), folder);
        run->play(6);
        CallsMap::current().loginUser();
        run->play(4);
        ASSERT_TRUE(Context::isFBConnected());
        run->loadPanels();
        closeAll(); // after the story the first level begins by itself
        run->play(6);
        for (int level = 1; level <= 4; ++level)
            UserModel::current().saveUserScore("endSuccess", {.levelNo = level, .score = 900, .stars = 1});
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
        run->play(8);
        closeAll();
        AutoPopController::current().clearPendingEvents();
        ASSERT_TRUE(MapScreen::shownMap());
    }

    void open(std::string_view name, double seconds = 1) const
    {
        EventsMap::current().open(name);
        run->play(seconds);
    }
    void closeAll() const
    {
        PopUpManager::current().closeAllPanels();
        run->play(1);
    }
    size_t giftsOf(const std::string& member) const { return server.player(member)["server"]["gifts"].size(); }

    /// All texts that can be seen.
    static std::string read(const DisplayObject& view)
    {
        if (!view.isVisible() || view.alpha() == 0)
            return "";
        if (const auto* field = dynamic_cast<const TextField*>(&view))
            return field->text() + "\n";
        std::string all;
        if (const auto* container = dynamic_cast<const Container*>(&view))
            for (const Ref<DisplayObject>& child : container->children())
                all += read(*child);
        return all;
    }
    static std::string read() { return read(Context::stage()); }
    static bool reads(const std::string& text) { return read().find(text) != std::string::npos; }
    /// So many friends with names that no row has room for, and pictures that are not there.
    static void befriend(int count)
    {
        const Value friends = Value::list();
        for (int i = 0; i < count; ++i)
            friends.add(Value::record(
                {{"userId", "friend" + std::to_string(i)},
                 {"username", "Ναταλία-Αλεξάνδρα Παπακωνσταντίνου-Büyükşahin der Ältere " + std::to_string(i)},
                 {"photoPath", "http://127.0.0.1:1/gone.png"},
                 {"levelNums", Value::list({1})},
                 {"highScores", Value::list({1000 + i})}}));
        FriendsModel::current().loadGameFriends(friends);
        FriendsModel::current().loadInvitableFriends(friends);
    }
};

TEST_F(FriendsPanelsTest, the_gifts_panel_stays_in_the_middle_when_the_device_is_turned)
{
    constexpr int WORLD = 6; // whose guide stands outside the frame
    Progress::reach(LevelsModel::current().getMaxLevelForMap(WORLD));
    open("giftsPanel", 3);
    const auto offset = [] { // of the frame from the middle of the screen
        const Rect frame = GameRun::find(Context::stage(), "support")->bounds(Context::stage());
        return frame.center().x - AlignUtil::stageRect().center().x;
    };
    const double before = offset();
    for (int turns = 0; turns < 2; ++turns) {
        Window::current().resize(Window::current().height(), Window::current().width());
        run->play(1);
        EXPECT_NEAR(offset(), before, 2);
    }
}

TEST_F(FriendsPanelsTest, gifts_are_accepted_and_answered)
{
    LivesModel::current().refillLives();
    open("giftsPanel");
    EXPECT_TRUE(reads("A gift from Jonas: Shuffle")) << "which the envelope has told of";
    ASSERT_TRUE(run->tap("sendTab"));
    EXPECT_TRUE(reads("Extra life")) << "what can be sent";
    ASSERT_TRUE(run->tap("Received"));
    EXPECT_TRUE(reads("A gift from Jonas: Shuffle"));
    EXPECT_TRUE(reads("Full")) << "no life is missing";
    LivesModel::current().removeLife(1, false, 0, 0);
    run->play(0.5);
    EXPECT_FALSE(reads("Full"));

    const int pending = HelpersModel::current().giftsPendingAccept();
    ASSERT_TRUE(run->tap("Accept"));
    EXPECT_EQ(HelpersModel::current().giftsPendingAccept(), pending - 1);
    run->tapAtOnce("Send 1 back"); // a double tap on "Accept" is one tap
    run->play(1);
    EXPECT_EQ(giftsOf("eleni") + giftsOf("jonas") + giftsOf("mehmet"), 0u);
    ASSERT_TRUE(run->tap("Send 1 back"));
    run->play(2);
    EXPECT_EQ(HelpersModel::current().messages().size(), static_cast<size_t>(pending) - 1);
    EXPECT_EQ(giftsOf("eleni") + giftsOf("jonas") + giftsOf("mehmet"), 1u);
}

TEST_F(FriendsPanelsTest, each_gift_stands_in_one_row)
{
    HelpersModel& helpers = HelpersModel::current();
    const Value gifts = *Json::read(R"([
        {"id": "1", "from": {"id": "eleni", "name": "Eleni"}, "data": {"gift": "life"}},
        {"id": "2", "from": {"id": "jonas", "name": "Jonas"}, "data": {"gift": "bomb"}},
        {"id": "3", "from": {"id": "mehmet", "name": "Mehmet"}, "data": {"gift": "bomb"}}])");
    helpers.registerMessages(gifts);
    helpers.acceptGift("bomb", "2");
    open("giftsPanel");
    helpers.registerMessages(Value::list({gifts[2]})); // the first was accepted on another device
    run->play(1);
    const std::string all = read();
    for (const char* sender : {"from Jonas", "from Mehmet"})
        EXPECT_TRUE(reads(sender) && all.find(sender) == all.rfind(sender)) << all;
}

TEST_F(FriendsPanelsTest, each_accepted_life_is_counted_as_it_lands)
{
    LivesModel& lives = LivesModel::current();
    lives.refillLives();
    for (int i = 0; i < 3; ++i)
        lives.removeLife(1, false, 0, 0);
    HelpersModel::ENABLE_LIFE_GIFT = true;
    HelpersModel::current().registerMessages(*Json::read(R"([
        {"id": "1", "from": {"id": "eleni", "name": "Eleni"}, "data": {"gift": "life"}},
        {"id": "2", "from": {"id": "jonas", "name": "Jonas"}, "data": {"gift": "life"}}])"));
    open("giftsPanel");
    const int before = lives.fullLives();
    for (const int accepted : {1, 2}) {
        ASSERT_TRUE(run->tap("Accept"));
        EXPECT_EQ(lives.fullLives(), before + accepted);
        EXPECT_EQ(lives.shownLives().full(), before);
    }
    std::set<int> shown;
    for (int moment = 0; moment < 40; ++moment, run->play(0.1))
        shown.insert(lives.shownLives().full());
    EXPECT_EQ(shown, (std::set{before, before + 1, before + 2}));
}

TEST_F(FriendsPanelsTest, the_guides_of_all_worlds_that_were_reached_stand_on_the_panel)
{
    for (const int world : {5, 14}) {
        Progress::reach(LevelsModel::current().getMaxLevelForMap(world) - 1);
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = world}});
        run->play(8);
        closeAll();
        open("giftsPanel");
        ASSERT_TRUE(run->tap("sendTab"));
        for (int guide = 1; guide <= world + 1; ++guide)
            EXPECT_EQ(GameRun::sees("mascot" + std::to_string(guide)), guide <= world) << guide << " of " << world;
        closeAll();
    }
}

TEST_F(FriendsPanelsTest, the_chosen_friends_get_a_life)
{
    FriendsModel::current().loadGameFriends(
        Json::read(R"([{"userId": "sofia", "username": "Sofia"}, {"userId": "anna", "username": "Anna"}])").value());
    open("giftsPanel");
    ASSERT_TRUE(run->tap("sendTab"));
    ASSERT_TRUE(run->tap("sendButton"));
    run->play(1);
    const auto* panel = PopUpManager::current().getPanel<SendLivesPanel>();
    ASSERT_TRUE(panel);
    ASSERT_TRUE(run->tap("Select all")) << "all are chosen at first";
    ASSERT_TRUE(run->tap("Sofia"));
    ASSERT_TRUE(run->tap("Anna"));
    ASSERT_TRUE(run->tap("Anna"));
    ASSERT_TRUE(run->tap("Send"));
    run->play(2);
    EXPECT_EQ(giftsOf("sofia"), 1u);
    EXPECT_EQ(giftsOf("anna"), 0u);

    open("sendLivesPanel");
    EXPECT_FALSE(run->tap("Sofia")) << "has to wait";
    ASSERT_TRUE(run->tap("Send")) << "to Anna";
    run->play(2);
    EXPECT_EQ(giftsOf("anna"), 1u);

    open("sendLivesPanel");
    const auto* subtitle = dynamic_cast<const TextField*>(GameRun::find(Context::stage(), "txtSubtitle"));
    ASSERT_TRUE(subtitle);
    EXPECT_EQ(subtitle->text(), LangManager::current().getLang("panel_sendLives_allSent"))
        << "nobody is left to ask for";
    const auto* all = dynamic_cast<const Button*>(GameRun::find(Context::stage(), "Select all"));
    EXPECT_TRUE(all && !all->isSelected()) << "nobody is chosen";
}

/// The server's answer brings all friends anew.
TEST_F(FriendsPanelsTest, who_is_chosen_stays_so_and_where_he_is)
{
    const auto meet = [] { befriend(12); };
    const auto chosen = [](const char* panel) {
        std::string all;
        const std::function<void(const DisplayObject&)> look = [&](const DisplayObject& view) {
            if (const auto* button = dynamic_cast<const Button*>(&view))
                all += button->isSelected() ? "x" : "-";
            if (const auto* container = dynamic_cast<const Container*>(&view))
                for (const Ref<DisplayObject>& child : container->children())
                    look(*child);
        };
        look(*PopUpManager::current().getPanel(panel));
        return all + read(*PopUpManager::current().getPanel(panel));
    };
    meet();
    for (const char* panel : {"sendLivesPanel", "inviteFriendsPanel", "levelStarPanel"}) {
        open(panel);
        run->tap("Select all");
        for (const char* one : {"Ναταλία-Αλεξάνδρα Παπακωνσταντίνου-Büyükşahin der Ältere 3"})
            run->tap(one);
        const auto list = [panel] {
            return dynamic_cast<ScrollContainer*>(
                PopUpManager::current().getPanel(panel)->childByName("scrollContainer"));
        };
        if (list())
            list()->setScroll(50);
        const std::string before = chosen(panel);
        meet();
        run->play(0.5);
        EXPECT_EQ(chosen(panel), before) << panel;
        if (list())
            EXPECT_EQ(list()->scroll(), 50) << panel;
        closeAll();
    }
}

/// Nothing but emoji, or nothing at all.
TEST_F(FriendsPanelsTest, who_has_no_name_that_can_be_seen_is_a_friend)
{
    for (const char* name : {"", "  ", "🦊 🐻"}) {
        FriendsModel::current().loadGameFriends(
            Value::list({Value::record({{"userId", "sofia"}, {"username", name}})}));
        open("sendLivesPanel");
        EXPECT_TRUE(reads("\na friend\n")) << '"' << name << '"';
        closeAll();
    }
}

TEST_F(FriendsPanelsTest, friends_who_do_not_play_yet_are_invited_by_a_tap)
{
    FriendsModel::current().loadGameFriends(Value::list());
    FriendsModel::current().loadInvitableFriends(Json::read(R"([{"userId": "luca", "username": "Luca"}])").value());
    UserModel::current().user()->levels[1].highScore = 0;
    run->command("login cancel");
    for (const bool isSent : {false, true}) {
        open("levelStarPanel");
        ASSERT_TRUE(reads("Luca"));
        ASSERT_TRUE(run->tap("Invite"));
        run->play(1);
        EXPECT_EQ(reads("Luca"), !isSent);
        closeAll();
        run->command("login ok");
    }
    Context::dispatcher().send(UserEvent::OUT_OF_DATE);
    run->play(2);
    const auto offered = FriendsModel::current().getFriendsToInvite();
    EXPECT_FALSE(offered.empty());
    EXPECT_EQ(std::ranges::count(offered, "luca", &FriendVO::userId), 0) << "the server tells of him again";
}

TEST_F(FriendsPanelsTest, a_friend_who_plays_by_now_is_not_invited)
{
    server.makePlayer("luca");
    Context::dispatcher().send(UserEvent::OUT_OF_DATE);
    run->play(2);
    EXPECT_TRUE(FriendsModel::current().getFriendById("luca"));
    std::vector<std::string> invitable;
    for (const FriendVO* one : FriendsModel::current().getFriendsToInvite())
        invitable.push_back(one->username);
    EXPECT_EQ(invitable, (std::vector<std::string>{"Ingrid", "Pablo"}));
}

TEST_F(FriendsPanelsTest, friends_are_found_by_how_their_names_begin)
{
    const Value friends = Value::list();
    for (const char* name : {"Işıl", "Ilgaz", "İpek", "Anna", "andrew", "Joan", "Ωmega"})
        friends.add(Value::record({{"userId", name}, {"username", name}}));
    FriendsModel::current().loadInvitableFriends(friends);
    const std::pair<const char*, std::vector<const char*>> cases[] = {
        {"ışıl", {"Işıl"}}, {"IŞ", {"Işıl"}}, {"ipek", {"İpek"}}, {"an", {"Anna", "andrew"}}, {"ω", {"Ωmega"}}};
    open("inviteFriendsPanel");
    ASSERT_TRUE(run->tap("txtSearch"));
    for (const auto& [written, found] : cases) {
        Keyboard::current().press(TextKey::SELECT_ALL);
        Keyboard::current().type(written);
        run->play(0.5);
        for (const Value& one : friends.items())
            EXPECT_EQ(reads(one["username"].text()), std::ranges::count(found, one["username"].text()) == 1)
                << written << ": " << one["username"].text();
    }
}

TEST_F(FriendsPanelsTest, friends_compete_in_a_level)
{
    UserModel::current().user()->levels[1].highScore = 2150;
    open("levelStarPanel");
    const std::string texts = read();
    EXPECT_TRUE(reads("High scores"));
    const auto* first = dynamic_cast<const Container*>(GameRun::find(Context::stage(), "Eleni"));
    ASSERT_TRUE(first);
    EXPECT_EQ(dynamic_cast<const TextField&>(*first->childByName("txtRank")).text(), "1");
    closeAll();
    const auto ranking = FriendsModel::current().getTopScoresProvider(1);
    ASSERT_GT(ranking.size(), 5u);
    EXPECT_EQ(ranking.front()->username, "Eleni");
    EXPECT_NE(texts.find("Eleni"), std::string::npos);
}

TEST_F(FriendsPanelsTest, a_long_list_stays_readable)
{
    for (const int count : {0, 1, 500}) {
        befriend(count);
        for (const char* name : {"sendLivesPanel", "inviteFriendsPanel", "levelStarPanel"}) {
            open(name);
            if (count > 0)
                EXPECT_TRUE(reads("Ναταλία")) << name << count;
            closeAll();
        }
    }
}

TEST_F(FriendsPanelsTest, nothing_is_left_of_friends_after_the_logout)
{
    for (const char* name : {"giftsPanel", "sendLivesPanel", "inviteFriendsPanel", "levelStarPanel"}) {
        open(name);
        run->tap("Received");
        ASSERT_TRUE(reads("Eleni") || reads("Luca")) << name;
        CallsMap::current().logoutUser();
        run->play(2);
        for (const char* one : {"Eleni", "Jonas", "Sofia", "Luca"})
            EXPECT_FALSE(reads(one)) << name << " still shows " << one;
        closeAll();
        CallsMap::current().loginUser();
        run->play(4);
        closeAll();
    }
    CallsMap::current().logoutUser();
    run->play(2);
    for (const auto& file : std::filesystem::recursive_directory_iterator(folder.path()))
        if (file.is_regular_file()) {
            std::ifstream stream(file.path(), std::ios::binary);
            const std::string bytes((std::istreambuf_iterator<char>(stream)), {});
            EXPECT_EQ(bytes.find("eleni"), std::string::npos) << file.path();
        }
    run.reset();
    run = std::make_unique<GameRun>(server.address(), folder);
    run->play(6);
    EXPECT_TRUE(FriendsModel::current().gameFriends().empty()) << "a new start";
    EXPECT_EQ(HelpersModel::current().giftsPendingAccept(), 0);
}

TEST_F(FriendsPanelsTest, friends_stand_on_the_map_until_the_player_passes_them)
{
    EXPECT_TRUE(run->sees("Jonas")) << "at level 4";
    EXPECT_FALSE(run->sees("Eleni")) << "far away";
    ASSERT_TRUE(run->tap("giftsButton"));
    run->play(1);
    EXPECT_TRUE(EventsMap::isOpen("giftsPanel"));
    run->command("network off");
    run->play(2);
    EXPECT_FALSE(EventsMap::isOpen("giftsPanel"));
    run->command("network on");
    run->play(2);

    const struct {
        const char* ending;
        bool wasWon, isTold;
    } games[] = {{GameModel::END_SUCCESS, false, true},
                 {GameModel::END_SUCCESS, true, false},
                 {GameModel::END_TIMEOUT, true, false},
                 {GameModel::END_EXIT, true, false}};
    for (const auto& [ending, wasWon, isTold] : games) {
        GameModel::current().lastEnd.wasLevelPassed = wasWon;
        AutoPopController& pops = AutoPopController::current();
        pops.registerGameEndData({.levelNo = 4, .mode = "normal", .ending = ending});
        pops.showAutoPopElements();
        bool isPassed = false;
        for (int panel = 0; panel < 8; ++panel) {
            run->play(1);
            isPassed |= reads("At level 4, you passed Jonas");
            closeAll();
        }
        EXPECT_EQ(isPassed, isTold) << ending << (wasWon ? ", played again" : "");
    }

    CallsMap::current().logoutUser();
    run->play(2);
    EXPECT_FALSE(run->sees("Jonas"));
}

TEST_F(FriendsPanelsTest, friends_are_back_with_the_network)
{
    for (const bool isSignedIn : {true, false}) {
        if (!isSignedIn)
            CallsMap::current().logoutUser();
        for (const char* name : {"levelStarPanel", "giftsPanel"}) {
            run->command("network off");
            Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
            run->play(6);
            closeAll();
            open(name);
            EXPECT_TRUE(reads("You’re offline")) << name;
            run->command("network on");
            run->play(1);
            EXPECT_FALSE(reads("You’re offline")) << name;
            closeAll();
            EXPECT_EQ(run->sees("Jonas"), isSignedIn) << "on the map";
        }
    }
}

TEST_F(FriendsPanelsTest, a_rating_is_paid_once)
{
    const int coins = UserModel::current().coins();
    open("ratePanel");
    closeAll();
    EXPECT_EQ(UserModel::current().coins(), coins);
    for (int i = 0; i < 2; ++i) {
        open("ratePanel");
        ASSERT_TRUE(run->tap("Rate"));
        EXPECT_EQ(UserModel::current().shownCoins(), coins + 100 * i);
        run->play(4);
    }
    EXPECT_EQ(UserModel::current().shownCoins(), coins + 100) << "they have landed";
    EXPECT_EQ(UserModel::current().coins(), coins + 100);
    EXPECT_TRUE(UserModel::current().hasRated());
}

TEST_F(FriendsPanelsTest, a_tap_on_a_friend_on_the_map_is_for_him_alone_and_a_drag_for_the_map)
{
    Progress::reach(14);
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    run->play(6);
    closeAll();
    MapScreen::shownMap()->camera().focus(12); // where Sofia and Mehmet stand
    run->play(2);
    const auto* friends = dynamic_cast<MapFriends*>(MapScreen::shownMap()->node(12)->childAt(2));
    ASSERT_TRUE(friends && friends->childCount() == 2);
    const auto face = [friends] { return friends->childAt(1)->toGlobal({66, 42}); }; // where both are
    const Point start = face();
    Touches::current().begin(1, start);
    for (int step = 1; step <= 8; ++step) {
        run->play(0.02);
        Touches::current().move(1, start + Point{0, 20.0 * step});
    }
    Touches::current().end(1, start + Point{0, 160});
    run->play(2);
    EXPECT_GT((face() - start).length(), 50) << "the map has moved";
    EXPECT_EQ(giftsOf("sofia") + giftsOf("mehmet"), 0u);
    for (int taps = 0; taps < 4; ++taps) {
        Touches::current().begin(1, face());
        run->play(0.05);
        Touches::current().end(1, face());
        run->play(2);
    }
    EXPECT_EQ(giftsOf("sofia") + giftsOf("mehmet"), 1u);
}

} // namespace
