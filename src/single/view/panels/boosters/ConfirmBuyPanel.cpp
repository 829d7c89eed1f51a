/*
 * Draws what the purchase dialogs share: the picture, the price button and the player's balance.
 * createBuyButton settles the currency for the panel, and updateBalance reads that choice whenever
 * the user's data change, so the balance stays current while the panel is open.
 */
#include "view/panels/boosters/ConfirmBuyPanel.h"

#include "events/UserEvent.h"
#include "model/UserModel.h"
#include "ui/LayoutParts.h"
#include "utils/StringUtil.h"

Ref<Image> ConfirmBuyPanel::createPicture(const LayoutParts& parts, const std::string& icon)
{
    parts.frame("imagesSupport");
    parts.image("iconHolder", "panels/itemsSupport");
    return parts.fittedImage("icon", icon);
}

Ref<Button> ConfirmBuyPanel::createBuyButton(const LayoutParts& parts, int cost, const std::string& currency,
                                             Button::Action onBuy)
{
    // Must be set before updateBalance runs. Any currency other than cash is treated as coins.
    _isPaidWithCash = currency == UserModel::CASH_CURRENCY;
    const std::string symbol = _isPaidWithCash ? "bars/cash" : "bars/coin";
    Ref<Button> button = parts.button("purchaseButton", "panels/purchaseButton", "", std::move(onBuy));
    button->setPrice(std::to_string(cost));
    const Ref<Image> coin = parts.image(_isPaidWithCash ? "cashSymbol" : "coinSymbol", symbol);
    const Ref<TextField> price = parts.text("txtCost", StringUtil::addDigitSeparators(int64_t{cost}));
    // The symbol and the price are placed by the panel's layout first and then moved into the
    // button, so that they follow it when a subclass lays the button out again.
    for (const Ref<DisplayObject>& part : std::initializer_list<Ref<DisplayObject>>{coin, price})
        button->container().addChildKeepingPosition(*part);

    parts.image("currencyBar", "bars/coinsBar");
    parts.image(_isPaidWithCash ? "cashBalanceSymbol" : "currencyBalanceSymbol", symbol);
    _txtBalance = parts.text("txtBalance", "");
    updateBalance();
    listen(*dispatcher, UserEvent::USER_DATA_CHANGE, &ConfirmBuyPanel::updateBalance);
    return button;
}

void ConfirmBuyPanel::updateBalance()
{
    const UserModel& user = UserModel::current();
    _txtBalance->setText(StringUtil::addDigitSeparators(int64_t{_isPaidWithCash ? user.cash() : user.coins()}));
}
