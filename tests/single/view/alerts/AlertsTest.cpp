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
    static void pressOk(ServerErrorAlert& alert)
    {
        for (const Ref<DisplayObject>& child : alert.children())
            if (auto* button = dynamic_cast<Button*>(child.get()))
                return button->action();
        FAIL() << "no button";
    }
};

TEST_F(AlertsTest, a_retry_runs_once_however_often_ok_is_pressed)
{
    int retries = 0;
    ServerErrorAlert* alert = open({.error = "alert_serverError_assets", .callback = [&] { ++retries; }});
    ASSERT_TRUE(alert);
    pressOk(*alert);
    run->play(0.15); // the button acts again, the alert is still leaving
    pressOk(*alert);
    run->play(1);
    EXPECT_EQ(retries, 1);
    EXPECT_FALSE(PopUpManager::current().getPanel<ServerErrorAlert>());
}

TEST_F(AlertsTest, all_that_belongs_into_a_message_is_filled_in)
{
    const ServerErrorAlert* alert = open({.error = "panel_gifts_message", .errorParams = {"Ann", "Life"}});
    ASSERT_TRUE(alert);
    EXPECT_TRUE(std::ranges::any_of(alert->children(), [](const Ref<DisplayObject>& child) {
        const auto* text = dynamic_cast<const TextField*>(child.get());
        return text && text->text() == "A gift from Ann: Life";
    }));
}

TEST_F(AlertsTest, sending_again_works_without_a_message)
{
    int sent = 0;
    ServerErrorAlert* alert = open({.type = ServerErrorInit::SMART_ERROR, .smartCallback = [&] { ++sent; }});
    ASSERT_TRUE(alert);
    pressOk(*alert);
    run->play(0.5);
    EXPECT_EQ(sent, 1);
    Context::dispatcher().send(ServiceErrorEvent::SERVICE_CALL_RETRY_FAILURE, {.pType = "close"});
    run->play(1);
    EXPECT_FALSE(PopUpManager::current().getPanel<ServerErrorAlert>());
}

} // namespace
