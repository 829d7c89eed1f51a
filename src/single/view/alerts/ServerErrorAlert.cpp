/*
 * Shows an error and, depending on its type, closes, repeats the failed call or ends the app. For
 * a smart error the OK button starts the retry and the alert shows a waiting text until an answer
 * comes through `dispatcher`. The other types close at once. `close` does its work a single time,
 * however many of these paths reach it.
 */
#include "view/alerts/ServerErrorAlert.h"

#include "app/Window.h"
#include "events/NativeStageEvent.h"
#include "managers/LangManager.h"
#include "model/LevelsModel.h"
#include "services/EventsMap.h"
#include "time/Timer.h"
#include "utils/DisplayUtil.h"

static const EventsMap::Route<ServerErrorAlert> route{
    OpenAlertEvent::SERVER_ERROR_ALERT,
    {{"", {.error = "alert_serverError_offline"}},
     {"paid", {.title = "alert_paidPurchase_title", .error = "alert_paidPurchase_body"}},
     {"full", {.title = "alert_fullDevice_title", .error = "alert_fullDevice_body"}},
     {"endless", {.title = "alert_outOfTime_title", .error = "alert_endGameLoop_over"}}},
    {.isAboveCurtain = true}};

void ServerErrorAlert::createChildren()
{
    // The button and event handlers read this copy later, so it must be set before anything else
    // is created.
    _init = initObj.as<ServerErrorInit>();
    const LangManager& texts = LangManager::current();
    createFrame(texts.getLang(_init.title), _init.error.empty() ? "" : texts.getLang(_init.error, _init.errorParams));
    const bool isSmart = _init.type == ServerErrorInit::SMART_ERROR;
    _okButton = createButton("okButton", texts.getLang("button_ok"), [this, isSmart] {
        if (isSmart)
            retryServerCall();
        else
            close();
    });
    if (isSmart) {
        // `messageStyle` is set by `createFrame`, so this field can't be created earlier.
        _txtConnecting = addChild(DisplayUtil::createTextFieldFromStyle(*messageStyle));
        _txtConnecting->setText(texts.getLang("panel_connecting_title"));
        _txtConnecting->setVisible(false);
        DisplayUtil::loadingPoints(*_txtConnecting);
        listen(*dispatcher, ServiceErrorEvent::SERVICE_CALL_RETRY_FAILURE, &ServerErrorAlert::onRetryResult);
    }
    // The guide looks sad only under the default title. An error with a title of its own, such as
    // `alert_paidPurchase_title`, gets the other picture.
    createMascot(LevelsModel::SELECTED_MAP, _init.title == Init().title);
    PictureAlert::createChildren();
    if (_init.closeCondition)
        closeWhen(_init.closeCondition);
}

void ServerErrorAlert::retryServerCall()
{
    // Without a callback a tap changes nothing, and the alert stays open with its message.
    if (!_init.smartCallback)
        return;
    showConnecting(true);
    _init.smartCallback();
}

void ServerErrorAlert::onRetryResult(const ServiceErrorEvent& event)
{
    // Any other result brings back the message and the OK button, but only after 2000 ms, even if
    // the call failed at once.
    if (event.pType == "close")
        close();
    else
        timer(2000ms, [this] { showConnecting(false); });
}

void ServerErrorAlert::showConnecting(bool isConnecting)
{
    _okButton->setEnabled(!isConnecting);
    if (txtBody) // null if the error has no message
        txtBody->setVisible(!isConnecting);
    _txtConnecting->setVisible(isConnecting);
}

void ServerErrorAlert::close(std::function<void()> onClose)
{
    // The button, the closing condition and a retry result can each close the alert. This guard
    // keeps the callback and the exit from running twice.
    if (std::exchange(_wasClosed, true))
        return;
    PictureAlert::close(std::move(onClose));
    if (const auto callback = _init.callback)
        callback();
    // The exit comes last, so the callback has already run.
    if (_init.type == ServerErrorInit::FATAL_ERROR)
        Window::current().send(NativeStageEvent::EXIT_APP);
}
