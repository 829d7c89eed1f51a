/*
 * Shows the player's coins inside a button that opens the store, and tells other code where the
 * coin icon is. The static functions read a shared weak reference to the icon of the bar created
 * last, so callers need no pointer to the bar itself.
 */
#include "view/bars/CoinsBar.h"

#include "display/Stage.h"
#include "events/UserEvent.h"
#include "managers/LangManager.h"
#include "managers/ToolTipManager.h"
#include "model/ActiveTimeBonus.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "utils/StringUtil.h"
#include "view/bars/AddButton.h"
#include "view/bars/FreeCoinMeter.h"
#include "view/panels/store/PurchasePanel.h"

CoinsBar::CoinsBar()
{
    const LayoutParts parts(*this, "CoinsBar");
    const Ref<Image> bar = parts.image("coinsBar", "bars/coinsBar"), coin = parts.image("coinsSymbol", "bars/coin");
    // Being weak, the reference becomes empty when the image is destroyed, and `isShown` then
    // returns false. A newer bar simply replaces it.
    _visibleCoinIcon = coin.get();
    _txtCoins = parts.text("txtCoins", "");
    const Ref<Button> button = AddButton::create(parts, "addCoinsButton", {bar, coin, _txtCoins},
                                                 [] { PurchasePanel::openStore(UserModel::COINS_CURRENCY); });
    ToolTipManager::current().assignToolTip(
        ToolTip::Text([] { return LangManager::current().getLang("tooltip_addCoins"); }), *button, {},
        {.align = std::string(AlignUtil::ALIGN_RIGHT_MIDDLE), .offset = Point{100, 0}});
    if (ActiveTimeBonus::ENABLE_ACTIVE_TIME_AWARD)
        addChild(make<FreeCoinMeter>());
    listen(Context::dispatcher(), UserEvent::USER_DATA_CHANGE, &CoinsBar::update);
    listen(Context::dispatcher(), UserEvent::LOCALE_CHANGE, &CoinsBar::update);
    update();
}

Point CoinsBar::iconPosition()
{
    return isShown() ? (*_visibleCoinIcon)->bounds(Context::stage()).center() : Point();
}

double CoinsBar::iconScale()
{
    // `a` is the horizontal scale in the matrix, which includes the scales of all parents up to
    // the stage.
    return isShown() ? (*_visibleCoinIcon)->matrixTo(&Context::stage()).a : 1;
}

void CoinsBar::update()
{
    _txtCoins->setText(StringUtil::addDigitSeparators(int64_t{UserModel::current().shownCoins()}));
}
