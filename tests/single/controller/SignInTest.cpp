#include "controller/CallsMap.h"
#include "controller/FunnelController.h"
#include "controller/StatsController.h"
#include "events/UserEvent.h"
#include "single/GameTest.h"

namespace {

struct SignInTest : GameTest, Owner {
    std::string heard;

    void SetUp() override
    {
        GameTest::SetUp();
        for (const auto type : {UserEvent::USER_LOGIN, UserEvent::USER_LOGIN_FAILED, UserEvent::USER_LOGOUT})
            Context::dispatcher().addListener<UserEvent>(
                type, *this, [this, type](const UserEvent&) { heard += std::string(type.name) + " "; });
    }
    void TearDown() override { endOwnership(); }
};

TEST_F(SignInTest, a_guest_takes_the_progress_along)
{
    const std::string guest = run->user();
    UserModel::current().addCoins(40);
    run->play(1);
    CallsMap::current().loginUser();
    run->play(4);
    EXPECT_EQ(heard, "userLogin ");
    EXPECT_EQ(run->user(), "100200300");
    EXPECT_TRUE(Context::isFBConnected());
    EXPECT_EQ(UserModel::current().coins(), 1040) << "the new account's and the guest's";
    EXPECT_TRUE(server.player(guest).isNone());

    CallsMap::current().logoutUser();
    run->play(2);
    EXPECT_EQ(heard, "userLogin userLogout ");
    EXPECT_FALSE(Context::isFBConnected());
    EXPECT_EQ(run->user(), "100200300");
}

TEST_F(SignInTest, whoever_turns_back_stays_who_it_was)
{
    const std::string guest = run->user();
    for (const char* outcome : {"cancel", "fail"}) {
        heard.clear();
        run->command(std::string("login ") + outcome);
        CallsMap::current().loginUser();
        run->play(2);
        EXPECT_EQ(heard, "userLoginFailed userLogout ") << outcome;
        EXPECT_EQ(run->user(), guest);
    }
}

TEST_F(SignInTest, without_the_network_a_merge_fails_and_nothing_is_lost)
{
    const std::string guest = run->user();
    run->command("network off");
    CallsMap::current().loginUser();
    run->play(3);
    EXPECT_EQ(run->user(), guest);
    EXPECT_EQ(UserModel::current().coins(), 500);
    EXPECT_FALSE(server.player(guest).isNone());
}

TEST_F(SignInTest, steps_are_reported_once)
{
    StatsController::current().initStats(server.statisticsAddress() + "/getToken/a",
                                         server.statisticsAddress() + "/postStat/a");
    EXPECT_TRUE(FunnelController::funnel("level5Won"));
    EXPECT_FALSE(FunnelController::funnel("level5Won"));
    run->command("network off");
    FunnelController::funnel("level6Won");
    run->command("network on");
    run->play(1);
    ASSERT_EQ(server.reports().size(), 1u);
    FunnelController::funnel("level7Won");
    run->play(1);
    ASSERT_EQ(server.reports().size(), 2u) << "what waited goes along";
    EXPECT_NE(server.reports()[1].find("level6Won"), std::string::npos);
}

} // namespace
