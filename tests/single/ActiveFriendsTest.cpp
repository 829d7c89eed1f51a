// Friends who play at the same time as the player: they win levels and send lives.
#include "events/OpenPanelEvent.h"
#include "events/PanelEvent.h"
#include "model/FriendsModel.h"
#include "model/HelpersModel.h"
#include "model/LivesModel.h"
#include "single/NewPhoneTest.h"
#include "single/OtherDevice.h"
#include "ui/Panel.h"

namespace {

// Plays the player's game against a server on which two other devices act as friends. Setup
// creates the friends, signs the player in, wins the first levels and clears the panels. The tests
// then let friends act on the server, sometimes reload the player's record, and check the panels
// or the inbox.
struct ActiveFriendsTest : NewPhoneTest, Owner {
    static constexpr int WON_LEVELS = 11; // levels that the player has won at first
    const OtherDevice ada{server, "ada"}, bo{server, "bo"};
    // The lambda reads run at each call, so the player can be built before setup.
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};
    std::vector<std::string> overtakenFriends; // ids of friends whom the player has overtaken, by the panels about that

    void SetUp() override
    {
        for (const OtherDevice* one : {&ada, &bo})
            server.createPlayer(one->friendId);
        NewPhoneTest::SetUp();
        signInAndWinLevels(WON_LEVELS);
        // Listening starts after the first wins, so panels opened during them are not recorded.
        listen(Context::dispatcher(), PanelEvent::PANEL_OPENED, &ActiveFriendsTest::onPanel);
        closeAll();
    }
    void onPanel(const PanelEvent& event)
    {
        if (event.panel->name == OpenPanelEvent::PASSED_FRIEND_PANEL.name)
            overtakenFriends.push_back(event.panel->initObj.as<PassedFriendInit>().friendId);
    }
    /// Closes panels until none has opened for some seconds.
    void closeAll()
    {
        constexpr double STEP_SECONDS = 0.5,
                         QUIET_SECONDS = 8; // after so long without a new panel, no more will open
        // Without panels this takes 16 steps. A panel resets the count, which the increment then
        // raises to 0.5, so 15 more quiet steps must follow.
        for (double quiet = 0; quiet < QUIET_SECONDS; quiet += STEP_SECONDS) {
            run->play(STEP_SECONDS);
            if (PopUpManager::current().panelsNo() > 0)
                quiet = 0;
            PopUpManager::current().closeAllPanels();
        }
    }
    void reloadRecord()
    {
        Context::dispatcher().send(UserEvent::PLAYER_RECORD_OUTDATED);
        run->play(2);
    }
};

TEST_F(ActiveFriendsTest, only_friends_who_are_still_behind_count_as_overtaken)
{
    ada.winLevel(WON_LEVELS + 1);
    bo.winLevel(WON_LEVELS + 2);
    reloadRecord();
    for (const int level : {WON_LEVELS + 1, WON_LEVELS + 2}) {
        ASSERT_TRUE(player.openLevel(level));
        // The reload showed ada at level 12, but she reaches 15 before the player wins 12, and 16
        // before 13. Bo stays at 13, so drawing level with him counts as overtaking.
        ada.winLevel(level + 3);
        ASSERT_TRUE(player.winLevel());
        closeAll();
    }
    EXPECT_EQ(overtakenFriends, std::vector<std::string>{"bo"});
}

TEST_F(ActiveFriendsTest, a_life_that_was_just_sent_is_in_the_inbox)
{
    ASSERT_EQ(HelpersModel::current().messages().size(), 0u);
    ada.sendLife(GameRun::userId());
    ASSERT_TRUE(run->tap("giftsButton"));
    run->play(1);
    ASSERT_TRUE(run->tap("Received"));
    // Either button shows that the life arrived, without a reload of the record.
    EXPECT_TRUE(run->isOnScreen("acceptButton") || run->isOnScreen("maxReachedButton"));
}

TEST_F(ActiveFriendsTest, an_accepted_life_stays_in_the_inbox_until_one_was_sent_back)
{
    for (const OtherDevice* one : {&ada, &bo})
        one->sendLife(GameRun::userId());
    reloadRecord();
    FriendsModel::current().sendLife({"ada"});
    run->play(2);
    // Loops over a copy, so that accepting a gift may change the model's list.
    for (const MessageVO& message : std::vector(HelpersModel::current().messages())) {
        LivesModel::current().removeLife(1, false, 0, 0);
        HelpersModel::current().acceptGift(message.gift, message.requestId);
    }
    reloadRecord();
    const std::vector<MessageVO>& messages = HelpersModel::current().messages();
    ASSERT_EQ(messages.size(), 1u);
    EXPECT_EQ(messages.front().senderId, "bo");
}

} // namespace
