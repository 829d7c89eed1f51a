/*
 * Runs the services for purchases, ads, login, network, notifications and the browser, and
 * compares the events they send with expected texts. Debug commands choose the outcome, such as a
 * cancelled purchase or a lost network. The clock is held, so delayed results arrive while a test
 * plays some seconds of the application. Listeners append a word for each event to one string,
 * which is cleared before each measured period.
 */
#include "TestFolder.h"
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

#include <fstream>
#include <gtest/gtest.h>

namespace {

struct NativeServicesTest : testing::Test, Owner {
    // The application gets the path of this folder, so the folder must be created before it and
    // outlive it.
    TestFolder folder;
    Application application{{.isClockHeld = true, .writableFolder = folder.path()}};
    std::string events;

    template <class E>
    void recordEvent(EventSender& sender, EventType<E> type)
    {
        // The type is captured by value, because its name is needed long after this function has
        // returned.
        sender.addListener<E>(type, *this, [this, type](const E&) { events += std::string(type.name) + " "; });
    }
    std::string eventsDuring(double seconds)
    {
        // Events from before this call are dropped. What a command sends immediately must
        // therefore be checked in events directly, without this method.
        events.clear();
        application.play(seconds);
        return events;
    }
    static void command(const char* line) { EXPECT_TRUE(DebugCommands::current().run(line)) << line; }
};

TEST_F(NativeServicesTest, a_purchase_has_the_outcome_of_the_debug_command)
{
    Billing& store = Billing::current();
    // The value of purchase.state is the index, so the order must be the same as in the enum.
    const char* states[] = {"purchasing", "deferred", "purchased", "cancelled", "failed"};
    store.addListener<Billing::Event>(Billing::Event::PURCHASES_UPDATED, *this, [&](const Billing::Event& event) {
        for (const Billing::Purchase& purchase : event.purchases)
            events += states[static_cast<size_t>(purchase.state)] + std::string(" ");
    });
    store.addListener<Billing::Event>(Billing::Event::PURCHASE_FAILED, *this,
                                      [&](const Billing::Event& event) { events += event.errorCode + " "; });
    // The two systems report the same outcome differently. On Android a failure is only an error
    // code, such as "6 ". On iOS the code is followed by a purchase with the state failed, and a
    // cancelled purchase has a state but no code.
    const struct {
        const char *line, *android, *iOS;
    } cases[] = {{"purchase cancel", "1 ", "cancelled "},
                 {"purchase fail", "6 ", "6 failed "},
                 {"purchase defer", "deferred ", "deferred "},
                 {"purchase owned", "7 ", "7 failed "},
                 {"purchase none", "", ""},
                 {"purchase late", "", ""}};
    for (const char* system : {"Linux", "iPhone OS"}) {
        // The stream is a temporary object, so the file is closed and complete at the end of this
        // statement, before the next purchase. Rewriting it switches the system while the
        // application is running.
        std::ofstream(folder.path() + "/device.json") << R"({"systemText": ")" << system << R"("})";
        const bool isAndroid = system == std::string("Linux");
        for (const auto& [line, android, iOS] : cases) {
            command(line);
            // The product's name contains the system and the command, so no case meets a product
            // from an earlier case.
            store.purchase(std::string(system) + line);
            EXPECT_EQ(eventsDuring(1), isAndroid ? android : iOS) << system << ", " << line;
        }
        // No purchase is started here. The command completes one that the cases above have left
        // open, and the event arrives as if it had just been bought.
        command("purchase ok");
        EXPECT_EQ(eventsDuring(1), "purchased ") << system << ": the purchase was approved";
        store.purchase("coins1");
        EXPECT_EQ(eventsDuring(1), "purchased ") << system;
    }
}

TEST_F(NativeServicesTest, purchases_are_owned_until_they_are_consumed)
{
    Billing& store = Billing::current();
    std::vector<Billing::Purchase> owned;
    store.addListener<Billing::Event>(Billing::Event::OWNED_PRODUCTS, *this,
                                      [&](const Billing::Event& event) { owned = event.purchases; });
    recordEvent(store, Billing::Event::CONSUMED);
    recordEvent(store, Billing::Event::CONSUME_FAILED);
    store.purchase("coins1");
    store.purchase("coins2");
    command("store off");
    store.purchase("coins3");
    // While the store is off, neither buying coins3 nor consuming coins1 succeeds. So exactly
    // coins1 and coins2 are owned in the list below.
    store.consume("coins1");
    EXPECT_EQ(eventsDuring(1), "consumeFailed ");
    command("store on");
    store.requestOwnedProducts();
    eventsDuring(1);
    ASSERT_EQ(owned.size(), 2u);
    EXPECT_EQ(owned[0].productId, "coins1");
    EXPECT_NE(owned[0].transactionId, owned[1].transactionId);

    store.finish(owned[0]);
    // A new list is requested, because the one in owned was received before the purchase was
    // finished.
    store.requestOwnedProducts();
    eventsDuring(1);
    EXPECT_TRUE(owned[0].isFinished && !owned[1].isFinished);
    store.consume("coins1");
    // The first call uses up coins1, so the second finds nothing to consume and fails.
    store.consume("coins1");
    EXPECT_EQ(eventsDuring(1), "consumed consumeFailed ");
}

TEST_F(NativeServicesTest, an_ad_is_completed_only_if_it_is_watched_to_the_end)
{
    for (const auto type : {Ads::Event::READY, Ads::Event::FAILED, Ads::Event::AD_COMPLETED, Ads::Event::AD_DISMISSED})
        recordEvent(Ads::current(), type);
    Ads::current().load(Ads::Kind::REWARDED);
    EXPECT_EQ(eventsDuring(1), "ready ");
    Ads::current().show(Ads::Kind::REWARDED);
    EXPECT_EQ(eventsDuring(3), "completed dismissed ");
    command("ad close");
    Ads::current().load(Ads::Kind::REWARDED);
    // The "ready" of this ad is recorded too, but the next eventsDuring clears it, so that only
    // the events of showing the ad are compared.
    application.play(1);
    Ads::current().show(Ads::Kind::REWARDED);
    EXPECT_EQ(eventsDuring(3), "dismissed ");
    command("ad none");
    Ads::current().load(Ads::Kind::REWARDED);
    EXPECT_EQ(eventsDuring(1), "failed ");
}

TEST_F(NativeServicesTest, a_login_lasts_until_the_debug_command_ends_it)
{
    recordEvent(SocialLogin::current(), SocialLogin::Event::LOGIN);
    recordEvent(SocialLogin::current(), SocialLogin::Event::LOGIN_CANCELLED);
    recordEvent(SocialLogin::current(), SocialLogin::Event::PROFILE_CHANGED);
    command("login cancel");
    SocialLogin::current().logIn({});
    EXPECT_EQ(eventsDuring(1), "loginCancelled ");
    EXPECT_FALSE(SocialLogin::current().accessToken());
    command("login ok");
    SocialLogin::current().logIn({});
    // The changed profile is reported before the login.
    EXPECT_EQ(eventsDuring(1), "profileChanged login ");
    EXPECT_TRUE(SocialLogin::current().accessToken());
    command("login lost");
    // A lost login is reported only as a change of the profile, whose id is then empty.
    EXPECT_EQ(eventsDuring(1), "profileChanged ");
    EXPECT_EQ(SocialLogin::current().profile().id, "");
}

TEST_F(NativeServicesTest, a_lost_network_is_reported_once_and_all_requests_fail)
{
    recordEvent(Reachability::current(), Reachability::Event::CHANGE);
    command("network off");
    // The second command changes nothing, so it must not send another event.
    command("network off");
    EXPECT_EQ(events, "change ");
    EXPECT_FALSE(Reachability::current().isReachable());
    std::string error;
    Http::current().send(*this, HttpRequest::get("http://127.0.0.1/"),
                         [&](HttpResponse&& answer) { error = answer.error; });
    // The error does not come from send itself, but with the next frames, like any other response.
    application.play(0.1);
    EXPECT_EQ(error, "no network");
}

TEST_F(NativeServicesTest, a_scheduled_notification_is_received_at_its_time)
{
    LocalNotifications& notifications = LocalNotifications::current();
    recordEvent(notifications, Notifications::Event::NOTIFICATION_RECEIVED);
    notifications.schedule({.id = 111, .body = "Lives are full", .delay = 60});
    // The same id replaces the earlier notification. The one for 60 seconds would arrive within
    // the first 90, but the new one is due at 120, which lies in the second period from 90 to 150.
    notifications.schedule({.id = 111, .body = "Lives are full", .delay = 120});
    notifications.schedule({.id = 5, .delay = 60});
    notifications.cancel(5);
    EXPECT_EQ(eventsDuring(90), "");
    EXPECT_EQ(eventsDuring(60), "received ");
}

TEST_F(NativeServicesTest, the_browser_does_not_open_unsafe_addresses)
{
    // The scheme of the address decides. The rejected ones have a scheme that is not allowed, or
    // none at all, like "-h" and the empty text.
    for (const char* address : {"https://kelmara.example", "mailto:kel@kelmara.example", "market://details?id=a"})
        EXPECT_TRUE(Browser::current().open(address)) << address;
    for (const char* address : {"file:///bin/sh", "javascript:alert(1)", "-h", "", "ftp://a"})
        EXPECT_FALSE(Browser::current().open(address)) << address;
}

TEST_F(NativeServicesTest, a_misspelt_debug_command_or_argument_is_an_error)
{
    // The lines cover an unknown command, a wrong word, a missing argument, a missing number and a
    // superfluous argument.
    for (const char* line : {"nonsense on", "purchase fial", "purchase", "network slow", "back twice"})
        EXPECT_THROW(DebugCommands::current().runAll(line), std::invalid_argument) << line;
    // Several commands can stand in one text, separated by semicolons. An exception from any of
    // them would fail the test.
    DebugCommands::current().runAll("purchase late; network slow 8; price 3 kr.; login as ada; back");
}

} // namespace
