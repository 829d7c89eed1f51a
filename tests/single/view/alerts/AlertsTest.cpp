/*
 * Checks the alert for server errors through the events that open and close it, with game time
 * moved on by hand. The fixture sends a ServerErrorInit to the dispatcher, lets one second pass
 * and takes the panel from PopUpManager. The tests then press its button and check how often the
 * callbacks have run, which text is shown and whether the panel is gone.
 */
#include "events/OpenAlertEvent.h"
#include "single/GameTest.h"
#include "text/TextField.h"
#include "ui/Button.h"
#include "view/alerts/ServerErrorAlert.h"

#include <algorithm>

namespace {

struct AlertsTest : GameTest {
    ServerErrorAlert* open(ServerErrorInit init)
    {
        Context::dispatcher().send(OpenAlertEvent::SERVER_ERROR_ALERT, {.initObj = std::move(init)});
        run->play(1);
        return PopUpManager::current().getPanel<ServerErrorAlert>();
    }
    // Calls the action of the first child that is a button, without a touch. The return type must
    // be void because of FAIL().
    static void pressOk(ServerErrorAlert& alert)
    {
        for (const Ref<DisplayObject>& child : alert.children())
            if (auto* button = dynamic_cast<Button*>(child.get()))
                return button->action();
        FAIL() << "no button";
    }
};

TEST_F(AlertsTest, several_taps_on_ok_cause_a_single_retry)
{
    int retries = 0;
    ServerErrorAlert* alert = open({.error = "alert_serverError_assets", .callback = [&] { ++retries; }});
    ASSERT_TRUE(alert);
    pressOk(*alert);
    run->play(0.15); // the button can be pressed again, but the alert is still closing
    pressOk(*alert);
    run->play(1);
    EXPECT_EQ(retries, 1);
    EXPECT_FALSE(PopUpManager::current().getPanel<ServerErrorAlert>());
}

TEST_F(AlertsTest, messages_contain_their_arguments)
{
    const ServerErrorAlert* alert = open({.error = "panel_gifts_message", .errorParams = {"Ann", "Life"}});
    ASSERT_TRUE(alert);
    EXPECT_TRUE(std::ranges::any_of(alert->children(), [](const Ref<DisplayObject>& child) {
        const auto* text = dynamic_cast<const TextField*>(child.get());
        return text && text->text() == "A gift from Ann: Life";
    }));
}

TEST_F(AlertsTest, an_alert_without_a_message_can_send_the_call_again)
{
    int sent = 0;
    ServerErrorAlert* alert = open({.type = ServerErrorInit::SMART_ERROR, .smartCallback = [&] { ++sent; }});
    ASSERT_TRUE(alert);
    pressOk(*alert);
    run->play(0.5);
    EXPECT_EQ(sent, 1);
    // The button has sent the call again. This event reports that the new attempt has failed too,
    // and with the type "close" the alert must be gone a second later.
    Context::dispatcher().send(ServiceErrorEvent::SERVICE_CALL_RETRY_FAILURE, {.pType = "close"});
    run->play(1);
    EXPECT_FALSE(PopUpManager::current().getPanel<ServerErrorAlert>());
}

} // namespace
