/*
 * Offers a booster for a single purchase, or shows a greyed-out button while the player's level is
 * too low. createChildren only draws; onBuy looks the booster up afresh, because it runs on a
 * press and also as the callback of waitForCoins, when the state may have changed.
 */
#include "view/panels/boosters/PermanentHelperPanel.h"

#include "managers/LangManager.h"
#include "model/HelpersModel.h"
#include "model/UserModel.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"
#include "utils/LogUtil.h"

static const EventsMap::Route<PermanentHelperPanel> route{OpenPanelEvent::PERMANENT_HELPER_PANEL,
                                                          {{"", {HelpersModel::BOMB}}}};

void PermanentHelperPanel::createChildren()
{
    const std::string name = initObj.as<HelperInit>().name;
    const HelperVO* helper = HelpersModel::current().getHelper(name);
    if (!helper) {
        LogUtil::log("There is no booster", name);
        return Panel::close();
    }
    const LangManager& texts = LangManager::current();
    const LayoutParts parts(*this, "ConfirmBuyPanel");
    createCommonChildren("ConfirmBuyPanel", texts.getLang("panel_permanentBoosters_title"));
    createPicture(parts, "helpers/" + name + "Icon");
    parts.text("txtDescription", texts.getLang("helper_" + name) + "\n" + texts.getLang("helper_" + name + "_descr"));
    // The minimum level itself is enough: with minLevel 10, level 9 sees the locked button and
    // level 10 the price.
    if (UserModel::current().xpLevel() < helper->minLevel)
        parts.button("continueButton", "panels/okButton", texts.getLang("button_locked"), {})
            ->setEnabledOrGreyedOut(false);
    else
        createBuyButton(parts, helper->cost, helper->currency, [this] { onBuy(); });
    announceContentReady();
}

void PermanentHelperPanel::onBuy()
{
    const std::string name = initObj.as<HelperInit>().name;
    const HelperVO* helper = HelpersModel::current().getHelper(name);
    // Tested before paying, so that a repeated call can't charge for a booster the player already
    // has.
    if (!helper || helper->amount > 0 || helper->type != HelpersModel::PERMANENT_TYPE)
        return;
    // If the payment fails, the whole method runs again later, including the checks above. The
    // panel is held weakly: once it is gone, the callback buys nothing.
    if (!UserModel::current().pay(helper->cost, helper->currency))
        return UserModel::waitForCoins({name, helper->cost, helper->currency}, [panel = Weak(this)] {
            if (panel)
                panel->onBuy();
        });
    HelpersModel::current().addPermanentHelper(name);
    close();
}
