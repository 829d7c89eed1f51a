#include "app/Application.h"
#include "native/Ads.h"
#include "native/Billing.h"
#include "native/Browser.h"
#include "native/DebugCommands.h"
#include "native/DeviceInfo.h"
#include "native/Notifications.h"
#include "native/Reachability.h"
#include "native/SocialLogin.h"
#include "net/Http.h"

#include <gtest/gtest.h>

namespace {

struct NativeServicesTest : testing::Test, Owner {
    Application application{{.isHeld = true}};
    std::string heard;

    template <class E>
    void note(EventSender& sender, EventType<E> type)
    {
        sender.addListener<E>(type, *this, [this, type](const E&) { heard += std::string(type.name) + " "; });
    }
    std::string after(double seconds)
    {
        heard.clear();
        application.play(seconds);
        return heard;
    }
    static void command(const char* line) { EXPECT_TRUE(DebugCommands::current().run(line)) << line; }
};

TEST_F(NativeServicesTest, a_purchase_ends_as_the_command_says)
{
    std::vector<Billing::Purchase> purchases;
    Billing::current().addListener<Billing::Event>(Billing::Event::PURCHASES_UPDATED, *this,
                                                   [&](const Billing::Event& event) { purchases = event.purchases; });
    const std::pair<const char*, Billing::State> cases[] = {{"purchase cancel", Billing::State::CANCELLED},
                                                            {"purchase fail", Billing::State::FAILED},
                                                            {"purchase ok", Billing::State::PURCHASED}};
    for (const auto& [line, state] : cases) {
        command(line);
        Billing::current().purchase("coins1");
        application.play(1);
        ASSERT_EQ(purchases.size(), 1u) << line;
        EXPECT_EQ(purchases.front().state, state) << line;
    }
    note(Billing::current(), Billing::Event::CONSUMED);
    note(Billing::current(), Billing::Event::CONSUME_FAILED);
    Billing::current().consume("coins1");
    Billing::current().consume("coins1");
    EXPECT_EQ(after(1), "consumed consumeFailed ");
}

TEST_F(NativeServicesTest, a_closed_store_neither_sells_nor_consumes)
{
    std::vector<Billing::Purchase> owned;
    Billing::current().addListener<Billing::Event>(Billing::Event::OWNED, *this,
                                                   [&](const Billing::Event& event) { owned = event.purchases; });
    Billing::current().purchase("coins1");
    Billing::current().purchase("coins2");
    command("store off");
    Billing::current().purchase("coins3");
    Billing::current().consume("coins1");
    command("store on");
    Billing::current().requestOwned();
    application.play(1);
    ASSERT_EQ(owned.size(), 2u);
    EXPECT_EQ(owned[0].productId, "coins1");
    EXPECT_NE(owned[0].transactionId, owned[1].transactionId);
}

TEST_F(NativeServicesTest, an_advert_rewards_who_stays_to_the_end)
{
    for (const auto type : {Ads::Event::READY, Ads::Event::FAILED, Ads::Event::COMPLETED, Ads::Event::DISMISSED})
        note(Ads::current(), type);
    Ads::current().load(Ads::Kind::REWARDED);
    EXPECT_EQ(after(1), "ready ");
    Ads::current().show(Ads::Kind::REWARDED);
    EXPECT_EQ(after(3), "completed dismissed ");
    command("ad close");
    Ads::current().load(Ads::Kind::REWARDED);
    application.play(1);
    Ads::current().show(Ads::Kind::REWARDED);
    EXPECT_EQ(after(3), "dismissed ");
    command("ad none");
    Ads::current().load(Ads::Kind::REWARDED);
    EXPECT_EQ(after(1), "failed ");
}

TEST_F(NativeServicesTest, a_login_lasts_until_it_is_lost)
{
    note(SocialLogin::current(), SocialLogin::Event::LOGIN);
    note(SocialLogin::current(), SocialLogin::Event::LOGIN_CANCELLED);
    note(SocialLogin::current(), SocialLogin::Event::PROFILE_CHANGED);
    command("login cancel");
    SocialLogin::current().logIn({});
    EXPECT_EQ(after(1), "loginCancelled ");
    EXPECT_FALSE(SocialLogin::current().accessToken());
    command("login ok");
    SocialLogin::current().logIn({});
    EXPECT_EQ(after(1), "profileChanged login ");
    EXPECT_TRUE(SocialLogin::current().accessToken());
    command("login lost");
    EXPECT_EQ(after(1), "profileChanged ");
    EXPECT_EQ(SocialLogin::current().profile().id, "");
}

TEST_F(NativeServicesTest, a_lost_network_is_told_once_and_stops_every_request)
{
    note(Reachability::current(), Reachability::Event::CHANGE);
    command("network off");
    command("network off");
    EXPECT_EQ(heard, "change ");
    EXPECT_FALSE(Reachability::current().isReachable());
    std::string error;
    Http::current().send(*this, HttpRequest::get("http://127.0.0.1/"),
                         [&](HttpAnswer&& answer) { error = answer.error; });
    application.play(0.1);
    EXPECT_EQ(error, "no network");
}

TEST_F(NativeServicesTest, a_planned_notification_comes_when_it_is_due)
{
    LocalNotifications& notifications = LocalNotifications::current();
    note(notifications, Notifications::Event::RECEIVED);
    notifications.schedule({.id = 111, .body = "Lives are full", .delay = 60});
    notifications.schedule({.id = 111, .body = "Lives are full", .delay = 120});
    notifications.schedule({.id = 5, .delay = 60});
    notifications.cancel(5);
    EXPECT_EQ(after(90), "");
    EXPECT_EQ(after(60), "received ");
}

TEST_F(NativeServicesTest, addresses_that_could_start_something_are_not_opened)
{
    for (const char* address : {"https://kelmara.example", "mailto:kel@kelmara.example", "market://details?id=a"})
        EXPECT_TRUE(Browser::current().open(address)) << address;
    for (const char* address : {"file:///bin/sh", "javascript:alert(1)", "-h", "", "ftp://a"})
        EXPECT_FALSE(Browser::current().open(address)) << address;
    EXPECT_FALSE(DebugCommands::current().run("nonsense on"));
}

} // namespace
