/*
 * Plays the game against a local server with a signed-in player and checks the panels and map
 * pictures that concern friends: gifts, lives, invitations, rankings and passing a friend. SetUp()
 * brings the game to the map with levels 1 to 4 won. The tests then change models or open panels,
 * let time pass with run->play(), and look at the texts on the stage, the models and the records
 * on the server. Time has to pass between an action and its check, because animations and answers
 * of the server arrive only while the game plays.
 */
#include "Progress.h"
#include "codec/Json.h"
#include "controller/AutoPopController.h"
#include "events/MapInit.h"
#include "events/ScreenEvent.h"
#include "events/UserEvent.h"
#include "managers/LangManager.h"
#include "model/FriendsModel.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/LevelsModel.h"
#include "model/LivesModel.h"
#include "services/CallsMap.h"
#include "services/EventsMap.h"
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
#include <sstream>

namespace {

/// The player is signed in with the account that developers use, which has several friends.
struct FriendsPanelsTest : testing::Test {
    // The folder and the server are declared before the run, so they are destroyed after it. The
    // folder also outlives a restart within a test, so a second run finds what the first one has
    // stored.
    TestFolder folder;
    GameServer server{{.contentFolder = CONTENT_FOLDER, .friends = "server/friends.json"}};
    // A pointer, because the game is created only in SetUp() and one test ends it and starts it
    // again.
    std::unique_ptr<GameRun> run;

    void SetUp() override
    {
        run = std::make_unique<GameRun>(server.address(), folder);
        run->play(6);
        CallsMap::current().loginUser();
        run->play(4);
        ASSERT_TRUE(Context::isFBConnected());
        run->loadPanelAssets();
        closeAll(); // closes the story, after which the first level starts automatically
        run->play(6);
        // The scores are saved before the map screen is requested again, so the tests start from a
        // map opened with this progress.
        for (int level = 1; level <= 4; ++level)
            UserModel::current().saveUserScore("endSuccess", {.levelNo = level, .score = 900, .stars = 1});
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
        run->play(8);
        closeAll();
        // Panels that still wait to pop up by themselves could otherwise cover the one that a test
        // opens.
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
    // Reads the record of the friend on the server, so a gift counts only once it has arrived
    // there, whatever the device shows. Tests let the game play for a moment before they expect a
    // higher number.
    size_t giftCount(const std::string& member) const { return server.playerRecord(member)["server"]["gifts"].size(); }

    /// Returns all visible texts, each on its own line.
    static std::string visibleTexts(const DisplayObject& view)
    {
        // A hidden or fully transparent container hides its whole subtree, so its children aren't
        // visited. The position isn't checked: a text outside the screen, for example further down
        // in a scrolled list, is still returned.
        if (!view.isVisible() || view.alpha() == 0)
            return "";
        if (const auto* field = dynamic_cast<const TextField*>(&view))
            return field->text() + "\n";
        std::string all;
        if (const auto* container = dynamic_cast<const Container*>(&view))
            for (const Ref<DisplayObject>& child : container->children())
                all += visibleTexts(*child);
        return all;
    }
    static std::string visibleTexts() { return visibleTexts(Context::stage()); }
    // Finds parts of texts too: "Eleni" is also found in "A gift from Eleni". A search text that
    // begins and ends with a line break finds only a whole line.
    static bool showsText(const std::string& text) { return visibleTexts().find(text) != std::string::npos; }
    // Unlike showsText(), this compares whole lines, so "Accept" isn't counted within a longer
    // text.
    static size_t countLines(const std::string& line)
    {
        std::istringstream all(visibleTexts());
        size_t count = 0;
        for (std::string one; std::getline(all, one);)
            count += one == line;
        return count;
    }
    /// Adds friends with very long names and missing pictures.
    static void addFriends(int count)
    {
        const Value friends = Value::list();
        for (int i = 0; i < count; ++i)
            friends.add(Value::record(
                {{"userId", "friend" + std::to_string(i)},
                 {"username", "Ναταλία-Αλεξάνδρα Παπακωνσταντίνου-Büyükşahin der Ältere " + std::to_string(i)},
                 {"photoPath", "http://127.0.0.1:1/gone.png"},
                 {"levelNums", Value::list({1})},
                 {"highScores", Value::list({1000 + i})}}));
        // The same people are loaded as players and as friends to invite, so the panels for lives,
        // invitations and rankings can all be filled with one call. The ids and scores differ by
        // the index: with a count of 12, they run from friend0 with 1000 points to friend11 with
        // 1011.
        FriendsModel::current().loadGameFriends(friends);
        FriendsModel::current().loadInvitableFriends(friends);
    }
};

TEST_F(FriendsPanelsTest, the_gifts_panel_stays_in_the_center_after_a_rotation)
{
    constexpr int WORLD = 6; // the guide of this world is partly outside the frame
    Progress::winLevelsUpTo(LevelsModel::current().getMaxLevelForMap(WORLD));
    open("giftsPanel", 3);
    // The distance is measured anew on each call, because the frame and the center of the screen
    // both move when the window is turned. Only their difference has to stay the same.
    const auto offset = [] { // from the center of the screen to the center of the frame
        const Rect frame = GameRun::find(Context::stage(), "support")->bounds(Context::stage());
        return frame.center().x - AlignUtil::stageRect().center().x;
    };
    const double before = offset();
    for (int rotations = 0; rotations < 2; ++rotations) {
        // Swaps width and height, so the first pass turns the window and the second turns it back.
        // Both are compared with the value from before the first turn, so a shift can't add up
        // unnoticed.
        Window::current().resize(Window::current().height(), Window::current().width());
        run->play(1);
        EXPECT_NEAR(offset(), before, 2);
    }
}

TEST_F(FriendsPanelsTest, gifts_can_be_accepted_and_returned)
{
    LivesModel::current().refillLives();
    open("giftsPanel");
    EXPECT_TRUE(showsText("A gift from Jonas: Shuffle")) << "the panel opens with the received gifts";
    ASSERT_TRUE(run->tap("sendTab"));
    EXPECT_TRUE(showsText("Extra life")) << "the tab with gifts that can be sent";
    ASSERT_TRUE(run->tap("Received"));
    EXPECT_TRUE(showsText("A gift from Jonas: Shuffle"));
    EXPECT_TRUE(showsText("Full")) << "a life can't be accepted if all slots are full";
    // Each question belongs to one button. Equal counts here and after the tap on "Accept" show
    // that both disappear together when a gift is accepted.
    EXPECT_EQ(countLines("Would you like it?"), countLines("Accept"));
    // One free slot is enough for "Full" to disappear while the panel stays open.
    LivesModel::current().removeLife(1, false, 0, 0);
    run->play(0.5);
    EXPECT_FALSE(showsText("Full"));

    const int pending = HelpersModel::current().giftsPendingAccept();
    ASSERT_TRUE(run->tap("Accept"));
    EXPECT_EQ(HelpersModel::current().giftsPendingAccept(), pending - 1);
    EXPECT_EQ(countLines("Would you like it?"), countLines("Accept"));
    run->tapImmediately("Send 1 back"); // the second tap on "Accept" must not press the button that replaces it
    run->play(1);
    // The gifts of the three senders are added up, so the test doesn't depend on whose gift is
    // first in the list. The sum must still be 0 here, as nothing has been sent back.
    EXPECT_EQ(giftCount("eleni") + giftCount("jonas") + giftCount("mehmet"), 0u);
    ASSERT_TRUE(run->tap("Send 1 back"));
    run->play(2);
    // Sending the gift back removes its message: if 3 gifts were pending at first, 2 messages
    // remain, and exactly one of the three friends has a new gift on the server.
    EXPECT_EQ(HelpersModel::current().messages().size(), static_cast<size_t>(pending) - 1);
    EXPECT_EQ(giftCount("eleni") + giftCount("jonas") + giftCount("mehmet"), 1u);
}

TEST_F(FriendsPanelsTest, each_gift_is_listed_once)
{
    HelpersModel& helpers = HelpersModel::current();
    const Value giftData = *Json::read(R"([
        {"id": "1", "from": {"id": "eleni", "name": "Eleni"}, "data": {"gift": "life"}},
        {"id": "2", "from": {"id": "jonas", "name": "Jonas"}, "data": {"gift": "bomb"}},
        {"id": "3", "from": {"id": "mehmet", "name": "Mehmet"}, "data": {"gift": "bomb"}}])");
    helpers.registerMessages(giftData);
    // There are two bombs, so the kind of gift alone wouldn't tell which one is accepted; the id
    // picks the one from Jonas.
    helpers.acceptGift("bomb", "2");
    open("giftsPanel");
    // Only the message with id 3 comes again. The gift from Jonas was accepted on this device but
    // not sent back yet, so it must stay in the list although the new messages lack it, and the
    // one from Mehmet must not be added a second time.
    helpers.registerMessages(Value::list({giftData[2]})); // as if the first gift had been accepted on another device
    run->play(1);
    const std::string all = visibleTexts();
    // The first and the last place where the sender is found are the same only if there is a
    // single entry.
    for (const char* sender : {"from Jonas", "from Mehmet"})
        EXPECT_TRUE(showsText(sender) && all.find(sender) == all.rfind(sender)) << all;
}

// The model counts an accepted life at once, while shownLives() follows the animation. The test
// accepts two lives in a row and checks that the bar doesn't run ahead of the animation and
// doesn't skip a step.
TEST_F(FriendsPanelsTest, the_lives_bar_counts_each_life_when_its_animation_ends)
{
    LivesModel& lives = LivesModel::current();
    lives.refillLives();
    // Three lives are taken away so that both gifts fit. With full slots, a life can't be
    // accepted.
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
        EXPECT_EQ(lives.shownLives().usableLives(), before);
    }
    std::set<int> shownLives;
    // Looks at the bar 40 times, 0.1 seconds apart, and keeps the different values. If it showed 2
    // lives before, the set must be 2, 3 and 4; a bar that jumped from 2 to 4 would leave out 3.
    // The first look comes before any time passes, so the old value is included.
    for (int moment = 0; moment < 40; ++moment, run->play(0.1))
        shownLives.insert(lives.shownLives().usableLives());
    EXPECT_EQ(shownLives, (std::set{before, before + 1, before + 2}));
}

TEST_F(FriendsPanelsTest, the_panel_shows_the_guides_of_all_worlds_that_were_reached)
{
    for (const int world : {5, 14}) {
        // One level less than the last of this world, so the world is reached but not finished and
        // the next one stays closed.
        Progress::winLevelsUpTo(LevelsModel::current().getMaxLevelForMap(world) - 1);
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = world}});
        run->play(8);
        closeAll();
        open("giftsPanel");
        ASSERT_TRUE(run->tap("sendTab"));
        // Goes one guide further than the worlds that were reached: for world 5, mascot1 to
        // mascot5 must be on the screen and mascot6 must not.
        for (int guide = 1; guide <= world + 1; ++guide)
            EXPECT_EQ(GameRun::isOnScreen("mascot" + std::to_string(guide)), guide <= world)
                << guide << " of " << world;
        closeAll();
    }
}

TEST_F(FriendsPanelsTest, only_selected_friends_get_a_life)
{
    FriendsModel::current().loadGameFriends(
        Json::read(R"([{"userId": "sofia", "username": "Sofia"}, {"userId": "anna", "username": "Anna"}])").value());
    open("giftsPanel");
    ASSERT_TRUE(run->tap("sendTab"));
    ASSERT_TRUE(run->tap("sendButton"));
    run->play(1);
    const auto* panel = PopUpManager::current().getPanel<SendLivesPanel>();
    ASSERT_TRUE(panel);
    // As everybody is selected at first, this tap clears the selection. The single tap on Sofia
    // then selects her, and the two taps on Anna select her and clear her again, so only Sofia may
    // get a life.
    ASSERT_TRUE(run->tap("Select all")) << "all friends are selected at first";
    ASSERT_TRUE(run->tap("Sofia"));
    ASSERT_TRUE(run->tap("Anna"));
    ASSERT_TRUE(run->tap("Anna"));
    ASSERT_TRUE(run->tap("Send"));
    run->play(2);
    EXPECT_EQ(giftCount("sofia"), 1u);
    EXPECT_EQ(giftCount("anna"), 0u);

    // Opened again, the panel has selected those who can still get a life. That is why "Send"
    // reaches Anna without a tap on her name.
    open("sendLivesPanel");
    EXPECT_FALSE(run->tap("Sofia")) << "Sofia can't get another life yet";
    ASSERT_TRUE(run->tap("Send")) << "Anna can get one";
    run->play(2);
    EXPECT_EQ(giftCount("anna"), 1u);

    open("sendLivesPanel");
    const auto* subtitle = dynamic_cast<const TextField*>(GameRun::find(Context::stage(), "txtSubtitle"));
    ASSERT_TRUE(subtitle);
    EXPECT_EQ(subtitle->text(), LangManager::current().getLang("panel_sendLives_allSent"))
        << "no friend can get a life now";
    const auto* all = dynamic_cast<const Button*>(GameRun::find(Context::stage(), "Select all"));
    EXPECT_TRUE(all && !all->isSelected()) << "no friend is selected";
}

/// The server's answer contains all friends again, so the lists are rebuilt.
TEST_F(FriendsPanelsTest, the_selection_and_the_scroll_position_stay_when_friends_are_loaded_again)
{
    const auto reloadFriends = [] { addFriends(12); };
    // Describes a panel in one string: an "x" or "-" for each button in the order of the display
    // tree, such as "x-x", followed by the visible texts. One comparison then finds a changed
    // selection, a changed order and a changed text.
    const auto selectionAndTexts = [](const char* panel) {
        std::string all;
        // Stored as a std::function because the lambda calls itself for the children, which it
        // can't do through a variable declared with auto.
        const std::function<void(const DisplayObject&)> visit = [&](const DisplayObject& view) {
            if (const auto* button = dynamic_cast<const Button*>(&view))
                all += button->isSelected() ? "x" : "-";
            if (const auto* container = dynamic_cast<const Container*>(&view))
                for (const Ref<DisplayObject>& child : container->children())
                    visit(*child);
        };
        visit(*PopUpManager::current().getPanel(panel));
        return all + visibleTexts(*PopUpManager::current().getPanel(panel));
    };
    reloadFriends();
    for (const char* panel : {"sendLivesPanel", "inviteFriendsPanel", "levelStarPanel"}) {
        open(panel);
        run->tap("Select all");
        for (const char* friendName : {"Ναταλία-Αλεξάνδρα Παπακωνσταντίνου-Büyükşahin der Ältere 3"})
            run->tap(friendName);
        // Looks the list up on each call instead of keeping a pointer, since views can be replaced
        // when friends are loaded. It returns null for a panel that has no such list, and the
        // scroll checks are then left out.
        const auto list = [panel] {
            return dynamic_cast<ScrollContainer*>(
                PopUpManager::current().getPanel(panel)->childByName("scrollContainer"));
        };
        if (list())
            list()->setScroll(50);
        // Taken after the taps and the scrolling, so it holds the state that loading must
        // preserve.
        const std::string before = selectionAndTexts(panel);
        reloadFriends();
        run->play(0.5);
        EXPECT_EQ(selectionAndTexts(panel), before) << panel;
        if (list())
            EXPECT_EQ(list()->scroll(), 50) << panel;
        closeAll();
    }
}

/// Some accounts have an empty name, or one with only emoji, which the fonts can't show.
TEST_F(FriendsPanelsTest, friends_without_a_visible_name_are_shown_as_a_friend)
{
    for (const char* name : {"", "  ", "🦊 🐻"}) {
        FriendsModel::current().loadGameFriends(
            Value::list({Value::record({{"userId", "sofia"}, {"username", name}})}));
        open("sendLivesPanel");
        // The line breaks require a text that is exactly "a friend", not a longer sentence that
        // contains these words.
        EXPECT_TRUE(showsText("\na friend\n")) << '"' << name << '"';
        closeAll();
    }
}

// The first round cancels the login, so nothing is sent and Luca must still be offered. The second
// round allows it, and he must disappear. Afterwards the friends come from the server again, and
// he must stay out of the list.
TEST_F(FriendsPanelsTest, a_tap_invites_a_friend_once)
{
    FriendsModel::current().loadGameFriends(Value::list());
    FriendsModel::current().loadInvitableFriends(Json::read(R"([{"userId": "luca", "username": "Luca"}])").value());
    UserModel::current().user()->levels[1].highScore = 0;
    run->command("login cancel");
    for (const bool isSent : {false, true}) {
        open("levelStarPanel");
        ASSERT_TRUE(showsText("Luca"));
        ASSERT_TRUE(run->tap("Invite"));
        run->play(1);
        EXPECT_EQ(showsText("Luca"), !isSent);
        closeAll();
        run->command("login ok");
    }
    Context::dispatcher().send(UserEvent::PLAYER_RECORD_OUTDATED);
    run->play(2);
    const auto offered = FriendsModel::current().getFriendsToInvite();
    // Without this check, a list that never arrived would also contain no Luca, and the next line
    // would prove nothing.
    EXPECT_FALSE(offered.empty());
    EXPECT_EQ(std::ranges::count(offered, "luca", &FriendVO::userId), 0) << "the server has sent this friend again";
}

TEST_F(FriendsPanelsTest, friends_who_play_already_can_not_be_invited)
{
    // The account is created on the server only. The game learns of it when it loads the player's
    // record again, and must then move Luca from the friends to invite to those who play.
    server.createPlayer("luca");
    Context::dispatcher().send(UserEvent::PLAYER_RECORD_OUTDATED);
    run->play(2);
    EXPECT_TRUE(FriendsModel::current().getFriendById("luca"));
    std::vector<std::string> invitable;
    for (const FriendVO* one : FriendsModel::current().getFriendsToInvite())
        invitable.push_back(one->username);
    EXPECT_EQ(invitable, (std::vector<std::string>{"Ingrid", "Pablo"}));
}

TEST_F(FriendsPanelsTest, friends_can_be_found_by_the_beginning_of_their_names)
{
    using Names = std::vector<std::string>;
    // This is also the order in which the panel must show the names. It follows the character
    // codes, so "andrew" comes after "Joan", because small Latin letters follow the capitals, and
    // "İpek" and "Ωmega" come last.
    const Names sortedNames{"Anna", "Ilgaz", "Işıl", "Joan", "andrew", "İpek", "Ωmega"};
    const Value friends = Value::list();
    for (const std::string& name : sortedNames)
        friends.add(Value::record({{"userId", name}, {"username", name}}));
    FriendsModel::current().loadInvitableFriends(friends);
    // Upper and lower case don't matter, not even for the Turkish letters: "ışıl" finds "Işıl" and
    // "ipek" finds "İpek". "an" finds "Anna" and "andrew" but not "Joan", where it is at the end.
    const std::pair<const char*, Names> cases[] = {{"", sortedNames},  {"ışıl", {"Işıl"}},         {"IŞ", {"Işıl"}},
                                                   {"ipek", {"İpek"}}, {"an", {"Anna", "andrew"}}, {"ω", {"Ωmega"}}};
    open("inviteFriendsPanel");
    ASSERT_TRUE(run->tap("txtSearch"));
    for (const auto& [searchText, expectedNames] : cases) {
        // Selects the text of the previous case, so that typing replaces it instead of adding to
        // it.
        Keyboard::current().press(TextKey::SELECT_ALL);
        Keyboard::current().type(searchText);
        run->play(0.5);
        Names shownNames;
        std::istringstream texts(visibleTexts());
        // Keeps only lines that equal one of the names, which leaves out titles and buttons. No
        // search text is spelled exactly like a name, so the text in the search field can't be
        // mistaken for a result.
        for (std::string text; std::getline(texts, text);)
            if (std::ranges::count(sortedNames, text) > 0)
                shownNames.push_back(text);
        EXPECT_EQ(shownNames, expectedNames) << searchText;
    }
}

TEST_F(FriendsPanelsTest, the_panel_of_a_level_shows_the_ranking_of_friends)
{
    UserModel::current().user()->levels[1].highScore = 2150;
    open("levelStarPanel");
    // Kept for the last check, since the panel is closed before then.
    const std::string texts = visibleTexts();
    EXPECT_TRUE(showsText("High scores"));
    // The entry of a friend is found by the name of the friend; the rank is read within this
    // entry, so the number of another friend can't be taken by mistake.
    const auto* first = dynamic_cast<const Container*>(GameRun::find(Context::stage(), "Eleni"));
    ASSERT_TRUE(first);
    EXPECT_EQ(dynamic_cast<const TextField&>(*first->childByName("txtRank")).text(), "1");
    closeAll();
    const auto ranking = FriendsModel::current().getTopScoresProvider(1);
    ASSERT_GT(ranking.size(), 5u);
    EXPECT_EQ(ranking.front()->username, "Eleni");
    EXPECT_NE(texts.find("Eleni"), std::string::npos);
}

TEST_F(FriendsPanelsTest, empty_and_long_lists_of_friends_can_be_shown)
{
    // With 0 friends the test only requires that the panels open and close without trouble, as
    // there is no name to look for.
    for (const int count : {0, 1, 500}) {
        addFriends(count);
        for (const char* name : {"sendLivesPanel", "inviteFriendsPanel", "levelStarPanel"}) {
            open(name);
            if (count > 0)
                EXPECT_TRUE(showsText("Ναταλία")) << name << count;
            closeAll();
        }
    }
}

TEST_F(FriendsPanelsTest, signing_out_deletes_all_data_of_friends)
{
    for (const char* name : {"giftsPanel", "sendLivesPanel", "inviteFriendsPanel", "levelStarPanel"}) {
        open(name);
        // Only some of these panels have this tab, so the result of the tap isn't checked. The
        // next line requires a friend's name before signing out; otherwise its absence afterwards
        // would mean nothing.
        run->tap("Received");
        ASSERT_TRUE(showsText("Eleni") || showsText("Luca")) << name;
        CallsMap::current().logoutUser();
        run->play(2);
        for (const char* one : {"Eleni", "Jonas", "Sofia", "Luca"})
            EXPECT_FALSE(showsText(one)) << name << " still shows " << one;
        closeAll();
        CallsMap::current().loginUser();
        run->play(4);
        closeAll();
    }
    EXPECT_TRUE(run->isOnScreen("giftsNotification"));
    CallsMap::current().logoutUser();
    run->play(2);
    EXPECT_EQ(HelpersModel::current().giftsPendingAccept(), 0);
    EXPECT_FALSE(run->isOnScreen("giftsNotification"));
    // Searches the bytes of each stored file for the id of a friend, whatever the format of the
    // file. The files are opened as binary so that nothing is converted while reading.
    for (const auto& file : std::filesystem::recursive_directory_iterator(folder.path()))
        if (file.is_regular_file()) {
            std::ifstream stream(file.path(), std::ios::binary);
            const std::string bytes((std::istreambuf_iterator<char>(stream)), {});
            EXPECT_EQ(bytes.find("eleni"), std::string::npos) << file.path();
        }
    // The old game must have ended before the new one is created in the same folder. An assignment
    // alone would create the new one first, and both would exist for a moment.
    run.reset();
    run = std::make_unique<GameRun>(server.address(), folder);
    run->play(6);
    EXPECT_TRUE(FriendsModel::current().gameFriends().empty()) << "after a restart";
    EXPECT_EQ(HelpersModel::current().giftsPendingAccept(), 0);
}

TEST_F(FriendsPanelsTest, friends_are_shown_on_the_map_and_a_panel_tells_when_the_player_passes_one)
{
    EXPECT_TRUE(run->isOnScreen("Jonas")) << "at level 4";
    EXPECT_FALSE(run->isOnScreen("Eleni")) << "this friend's level is not visible";
    ASSERT_TRUE(run->tap("giftsButton"));
    run->play(1);
    EXPECT_TRUE(EventsMap::isPanelOpen("giftsPanel"));
    run->command("network off");
    run->play(2);
    EXPECT_FALSE(EventsMap::isPanelOpen("giftsPanel"));
    run->command("network on");
    run->play(2);

    // The panel is expected only after a victory in a level that wasn't won before. The other rows
    // change one or both of these conditions: a level won again, a timeout and an exit.
    const struct {
        const char* ending;
        bool wasWon, isPanelExpected;
    } games[] = {{GameModel::END_SUCCESS, false, true},
                 {GameModel::END_SUCCESS, true, false},
                 {GameModel::END_TIMEOUT, true, false},
                 {GameModel::END_EXIT, true, false}};
    for (const auto& [ending, wasWon, isPanelExpected] : games) {
        GameModel::current().lastResult.wasLevelPassed = wasWon;
        AutoPopController& pops = AutoPopController::current();
        pops.registerGameEndData({.levelNo = 4, .mode = "normal", .ending = ending});
        pops.showAutoPopElements();
        bool wasPanelShown = false;
        // Other panels can come first, so up to eight are looked at, one per second, and closed to
        // let the next one appear. The flag remembers whether the right one was among them.
        for (int panel = 0; panel < 8; ++panel) {
            run->play(1);
            wasPanelShown |= showsText("At level 4, you passed Jonas");
            closeAll();
        }
        EXPECT_EQ(wasPanelShown, isPanelExpected) << ending << (wasWon ? ", level was won before" : "");
    }

    CallsMap::current().logoutUser();
    run->play(2);
    EXPECT_FALSE(run->isOnScreen("Jonas"));
}

TEST_F(FriendsPanelsTest, friends_are_shown_again_as_soon_as_there_is_a_network)
{
    for (const bool isSignedIn : {true, false}) {
        // Runs only in the second round, so the first one checks both panels with the account and
        // the second one without it.
        if (!isSignedIn)
            CallsMap::current().logoutUser();
        for (const char* name : {"levelStarPanel", "giftsPanel"}) {
            run->command("network off");
            // The map is opened while the network is off, so the friends can't be there from the
            // start; they must appear when the connection returns.
            Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
            run->play(6);
            closeAll();
            open(name);
            EXPECT_TRUE(showsText("You’re offline")) << name;
            run->command("network on");
            run->play(1);
            EXPECT_FALSE(showsText("You’re offline")) << name;
            closeAll();
            EXPECT_EQ(run->isOnScreen("Jonas"), isSignedIn) << "on the map";
        }
    }
}

TEST_F(FriendsPanelsTest, a_rating_is_rewarded_once)
{
    const int coins = UserModel::current().coins();
    open("ratePanel");
    closeAll();
    EXPECT_EQ(UserModel::current().coins(), coins);
    for (int i = 0; i < 2; ++i) {
        open("ratePanel");
        ASSERT_TRUE(run->tap("Rate"));
        // Right after the first tap the bar still shows the old sum, since the reward is added by
        // an animation. With 500 coins it shows 500 in the first round and 600 in the second, and
        // it must stay at 600 because the second rating earns nothing.
        EXPECT_EQ(UserModel::current().shownCoins(), coins + 100 * i);
        run->play(4);
    }
    EXPECT_EQ(UserModel::current().shownCoins(), coins + 100) << "the animation has ended";
    EXPECT_EQ(UserModel::current().coins(), coins + 100);
    EXPECT_TRUE(UserModel::current().hasRated());
}

TEST_F(FriendsPanelsTest, a_tap_on_a_friend_on_the_map_counts_for_one_friend_and_a_drag_moves_the_map)
{
    Progress::winLevelsUpTo(14);
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    run->play(6);
    closeAll();
    const Map& map = *MapScreen::shownMap();
    map.camera().zoomMap(map.node(12)->pos(), false); // the level of Sofia and Mehmet
    run->play(2);
    // The cast gives null if the child at this place is something else, and the next line then
    // stops the test before the pointer is used.
    const auto* friends = dynamic_cast<MapFriends*>(MapScreen::shownMap()->node(12)->childAt(2));
    ASSERT_TRUE(friends && friends->childCount() == 2);
    // a position at which both pictures overlap
    const auto touchPosition = [friends] { return friends->childAt(1)->toGlobal({66, 42}); };
    // The place is kept as the start of the drag, while touchPosition() is asked again later,
    // because the picture moves with the map.
    const Point start = touchPosition();
    Touches::current().begin(1, start);
    // The finger moves 10 units in each of 8 steps, 80 in total, with some time between them as in
    // a real drag. The map must follow by more than 50, and no gift may be sent although the touch
    // began on a friend.
    for (int step = 1; step <= 8; ++step) {
        run->play(0.02);
        Touches::current().move(1, start + Point{0, 10.0 * step});
    }
    Touches::current().end(1, start + Point{0, 80});
    run->play(2);
    EXPECT_GT((touchPosition() - start).length(), 50) << "the map has moved";
    EXPECT_EQ(giftCount("sofia") + giftCount("mehmet"), 0u);
    // The finger is on both pictures, and the taps are repeated. A sum of 1 means that a tap isn't
    // passed on to the picture below and that further taps send nothing more.
    for (int taps = 0; taps < 4; ++taps) {
        Touches::current().begin(1, touchPosition());
        run->play(0.05);
        Touches::current().end(1, touchPosition());
        run->play(2);
    }
    EXPECT_EQ(giftCount("sofia") + giftCount("mehmet"), 1u);
}

} // namespace
