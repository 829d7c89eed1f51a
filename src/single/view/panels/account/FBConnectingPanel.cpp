/*
 * Accompanies a running sign-in and closes itself when that succeeds or its dialog is cancelled.
 * On failure it stays open and turns into an error message with an OK button. `_isWaitingForLogin`
 * ties the paths together: whichever outcome comes first clears it, so closing reports an
 * abandoned sign-in only if no outcome has arrived.
 */
#include "view/panels/account/FBConnectingPanel.h"

#include "events/UserEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"
#include "utils/DisplayUtil.h"

// The "failed" variant sends `USER_LOGIN_FAILED`, the same event that switches an open panel to
// its error message.
static const EventsMap::Route<FBConnectingPanel> route{
    OpenPanelEvent::FB_CONNECTING_PANEL,
    {{"connecting"}, {"failed", {}, {}, [] { Context::dispatcher().send(UserEvent::USER_LOGIN_FAILED); }}}};

void FBConnectingPanel::createChildren()
{
    const LangManager& texts = LangManager::current();
    const LayoutParts parts(*this, "ConnectingPanel");
    _bird = parts.image("kel", "panels/levelStartPicture1");
    createCommonChildren("ConnectingPanel", texts.getLang("panel_connecting_title"));
    if (txtTitle)
        _titleDotsTimer = DisplayUtil::loadingPoints(*txtTitle);
    parts.frame("imagesSupport");
    _txtBody = parts.text("txtBody", texts.getLang("panel_connecting_body"));
    _okButton = parts.button("okButton", "panels/okButton", texts.getLang("button_ok"), [this] { close(); });
    _okButton->addShadow();
    // Stays hidden while the sign-in runs; `onLoginFailed` reveals it.
    _okButton->setVisible(false);
    listen(*dispatcher, UserEvent::USER_LOADED, &FBConnectingPanel::onUserLoaded);
    listen(*dispatcher, UserEvent::LOGIN_DIALOG_CANCELLED, &FBConnectingPanel::onLoginEnded);
    listen(*dispatcher, UserEvent::USER_LOGIN_FAILED, &FBConnectingPanel::onLoginFailed);
    announceContentReady();
}

/// If the player closes the panel while the sign-in is still running, the sign-in is abandoned.
void FBConnectingPanel::close(std::function<void()> onClose)
{
    // The flag is cleared before the event goes out, so a listener that closes the panel again
    // can't cause a second one.
    if (std::exchange(_isWaitingForLogin, false))
        dispatcher->send(UserEvent::LOGIN_WAIT_CANCELLED);
    Panel::close(std::move(onClose));
}

/// `USER_LOADED` is also sent for a guest, who has no token, while the sign-in is still running.
void FBConnectingPanel::onUserLoaded()
{
    if (!UserModel::current().token().empty())
        onLoginEnded();
}

void FBConnectingPanel::onLoginEnded()
{
    // Must precede `close()`, which would otherwise report the finished sign-in as abandoned.
    _isWaitingForLogin = false;
    close();
}

void FBConnectingPanel::onLoginFailed()
{
    // A repeated failure, or one that arrives after the sign-in has ended, is ignored. Clearing
    // the flag also lets the OK button close the panel without sending a cancellation.
    if (!std::exchange(_isWaitingForLogin, false))
        return;
    const LangManager& texts = LangManager::current();
    // Stopped before the title changes, so the timer for the dots no longer touches the error
    // title.
    _titleDotsTimer.stop();
    if (txtTitle)
        txtTitle->setText(texts.getLang("panel_connecting_error_title"));
    _txtBody->setText(texts.getLang("panel_connecting_error_body"));
    _bird->setTexture(AssetsManager::current().getTexture("panels/levelFailedPicture1"));
    _okButton->setVisible(true);
    resizeBackground("ConnectingPanel.supportWithButton");
}
