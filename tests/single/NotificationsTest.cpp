/*
 * Starts the game twice on the same folder and server, first with both permissions granted and
 * then with both refused, and compares the authorisation that push and local notifications report.
 * Then it runs both initialisations again and counts the changes that push notifications announce.
 */
#include "native/Notifications.h"

#include "controller/InitLocalNotifications.h"
#include "controller/InitPushNotifications.h"
#include "single/GameTest.h"

namespace {

using Status = Notifications::Authorisation;

/// If the player refuses the permission for notifications, the game does not ask again in the same run.
TEST(NotificationsTest, the_player_is_asked_once)
{
    const TestFolder folder;
    const GameServer server(SERVER_OPTIONS);
    for (const char* answer : {"allow", "deny"}) {
        GameRun run(server.address(), folder);
        // The answers are set before any time is played, so they are there when the start asks.
        run.command(std::string("push ") + answer);
        run.command(std::string("notification ") + answer);
        run.play(6);
        const Status expected = answer == std::string("allow") ? Status::AUTHORISED : Status::DENIED;
        EXPECT_TRUE(SetupMap::ASKED_FOR_NOTIFY);
        EXPECT_EQ(PushNotifications::current().authorisation(), expected);
        EXPECT_EQ(LocalNotifications::current().authorisation(), expected);
        int questions = 0;
        // Added only after the start, so that its own question is not counted.
        PushNotifications::current().addListener<Notifications::Event>(
            Notifications::Event::AUTHORISATION_CHANGED, run.game, [&questions](const auto&) { ++questions; });
        InitPushNotifications::Execute();
        InitLocalNotifications::Execute();
        run.play(1);
        EXPECT_EQ(questions, 0) << answer;
    }
}

} // namespace
