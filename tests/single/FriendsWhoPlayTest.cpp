// Friends who play at the same time, each on a device of his own: they go on, and send lives.
#include "events/OpenPanelEvent.h"
#include "events/PanelEvent.h"
#include "model/FriendsModel.h"
#include "model/HelpersModel.h"
#include "model/LivesModel.h"
#include "single/NewPhoneTest.h"
#include "single/OtherDevice.h"
#include "ui/Panel.h"

namespace {

// Lets a player and two friends share one test server, where the friends act through `OtherDevice`
// while the player's game is running. What a friend does reaches the game when it asks the server
// again, which `hearOfFriends` triggers. The tests differ in whether they call it after a friend's
// move.
struct FriendsWhoPlayTest : NewPhoneTest, Owner {
    static constexpr int WON = 11; // levels
    const OtherDevice ada{server, "ada"}, bo{server, "bo"};
    // Reads `run` at each call, so it also plays a run that replaced an earlier one.
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};
    std::vector<std::string> passed; // of whom the player was told

    void SetUp() override
    {
        for (const OtherDevice* one : {&ada, &bo})
            server.makePlayer(one->friendId);
        NewPhoneTest::SetUp();
        playElsewhere(WON);
        // Listens only from here on, so panels opened during the setup above are not in `passed`.
        listen(Context::dispatcher(), PanelEvent::PANEL_OPENED, &FriendsWhoPlayTest::onPanel);
        closeAll();
    }
    void onPanel(const PanelEvent& event)
    {
        if (event.panel->name == OpenPanelEvent::PASSED_FRIEND_PANEL.name)
            passed.push_back(event.panel->initObj.as<PassedFriendInit>().friendId);
    }
    /// Whatever comes, until nothing did for a while.
    void closeAll()
    {
        constexpr double STEP = 0.5, QUIET = 8; // seconds
        // An open panel sets the count back, so the loop ends only after about 8 seconds in a row
        // without one.
        for (double quiet = 0; quiet < QUIET; quiet += STEP) {
            run->play(STEP);
            if (PopUpManager::current().panelsNo() > 0)
                quiet = 0;
            PopUpManager::current().closeAllPanels();
        }
    }
    void hearOfFriends()
    {
        Context::dispatcher().send(UserEvent::OUT_OF_DATE);
        run->play(2);
    }
};

TEST_F(FriendsWhoPlayTest, nobody_is_passed_who_has_gone_on)
{
    ada.win(WON + 1);
    bo.win(WON + 2);
    hearOfFriends();
    for (const int level : {WON + 1, WON + 2}) {
        ASSERT_TRUE(player.openLevel(level));
        // Not followed by `hearOfFriends`: when the player wins 12, the last news had Ada at 12,
        // but she has already won 15. Bo stays at 13, so winning 13 passes him.
        ada.win(level + 3);
        ASSERT_TRUE(player.winLevel());
        closeAll();
    }
    EXPECT_EQ(passed, std::vector<std::string>{"bo"});
}

TEST_F(FriendsWhoPlayTest, a_life_that_was_sent_just_now_is_there)
{
    ASSERT_EQ(HelpersModel::current().messages().size(), 0u);
    ada.sendLife(GameRun::user());
    ASSERT_TRUE(run->tap("giftsButton"));
    run->play(1);
    ASSERT_TRUE(run->tap("Received"));
    EXPECT_TRUE(run->sees("acceptButton") || run->sees("maxReachedButton"));
}

TEST_F(FriendsWhoPlayTest, what_was_accepted_stays_while_it_can_be_answered)
{
    for (const OtherDevice* one : {&ada, &bo})
        one->sendLife(GameRun::user());
    hearOfFriends();
    FriendsModel::current().sendLife({"ada"});
    run->play(2);
    // Iterates over a copy, as accepting a gift may change the model's list.
    for (const MessageVO& message : std::vector(HelpersModel::current().messages())) {
        LivesModel::current().removeLife(1, false, 0, 0);
        HelpersModel::current().acceptGift(message.gift, message.requestId);
    }
    hearOfFriends();
    const std::vector<MessageVO>& messages = HelpersModel::current().messages();
    // Ada was already sent a life above, so only Bo's message can still be answered.
    ASSERT_EQ(messages.size(), 1u);
    EXPECT_EQ(messages.front().senderId, "bo");
}

} // namespace
