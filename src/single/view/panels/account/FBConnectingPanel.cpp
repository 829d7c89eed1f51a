#include "view/panels/account/FBConnectingPanel.h"

#include "controller/Context.h"
#include "controller/EventsMap.h"
#include "events/UserEvent.h"
#include "managers/LangManager.h"
#include "model/UserModel.h"
#include "ui/Parts.h"
#include "utils/DisplayUtil.h"

static const EventsMap::Route<FBConnectingPanel> route{
    OpenPanelEvent::FB_CONNECTING_PANEL,
    {{"connecting"}, {"failed", {}, {}, [] { Context::dispatcher().send(UserEvent::USER_LOGIN_FAILED); }}}};

void FBConnectingPanel::createChildren()
{
    const LangManager& texts = LangManager::current();
    createCommonChildren("ConnectingPanel", texts.getLang("panel_connecting_title"));
    if (txtTitle)
        _points = DisplayUtil::loadingPoints(*txtTitle);
    const Parts parts(*this, "ConnectingPanel");
    parts.frame("imagesSupport");
    _txtBody = parts.text("txtBody", texts.getLang("panel_connecting_body"));
    _okButton = parts.button("okButton", "panels/okButton", texts.getLang("button_ok"), [this] { close(); });
    _okButton->addShadow();
    _okButton->setVisible(false);
    listen(*dispatcher, UserEvent::USER_LOADED, &FBConnectingPanel::onPlayer);
    listen(*dispatcher, UserEvent::LOGIN_CANCELLED, &FBConnectingPanel::onEnd);
    listen(*dispatcher, UserEvent::USER_LOGIN_FAILED, &FBConnectingPanel::onFailed);
    announceContentReady();
}

/// By the player, unless the wait is over.
void FBConnectingPanel::close(std::function<void()> onClose)
{
    if (std::exchange(_isWaiting, false))
        dispatcher->send(UserEvent::LOGIN_LEFT);
    Panel::close(std::move(onClose));
}

/// Or whoever played before is told of anew.
void FBConnectingPanel::onPlayer()
{
    if (!UserModel::current().token().empty())
        onEnd();
}

void FBConnectingPanel::onEnd()
{
    _isWaiting = false;
    close();
}

void FBConnectingPanel::onFailed()
{
    if (!std::exchange(_isWaiting, false))
        return;
    const LangManager& texts = LangManager::current();
    _points.stop();
    if (txtTitle)
        txtTitle->setText(texts.getLang("panel_connecting_error_title"));
    _txtBody->setText(texts.getLang("panel_connecting_error_body"));
    _okButton->setVisible(true);
}
