#include "view/panels/boosters/ConfirmBuyPanel.h"

#include "events/UserEvent.h"
#include "model/UserModel.h"
#include "ui/Parts.h"
#include "utils/StringUtil.h"

Ref<Image> ConfirmBuyPanel::createPicture(const Parts& parts, const std::string& icon)
{
    parts.frame("imagesSupport");
    parts.image("iconHolder", "panels/itemsSupport");
    return parts.fitted("icon", icon);
}

Ref<Button> ConfirmBuyPanel::createPrice(const Parts& parts, int cost, const std::string& currency,
                                         Button::Action onBuy)
{
    _isCash = currency == UserModel::CASH_CURRENCY;
    const std::string symbol = _isCash ? "bars/cash" : "bars/coin";
    Ref<Button> button = parts.button("purchaseButton", "panels/purchaseButton", "", std::move(onBuy));
    button->setPrice(std::to_string(cost));
    const Ref<Image> coin = parts.image(_isCash ? "cashSymbol" : "coinSymbol", symbol);
    const Ref<TextField> price = parts.text("txtCost", StringUtil::addDigitSeparators(int64_t{cost}));
    for (const Ref<DisplayObject>& part : std::initializer_list<Ref<DisplayObject>>{coin, price})
        button->container().adopt(*part);

    parts.image("currencyBar", "bars/coinsBar");
    parts.image(_isCash ? "cashBalanceSymbol" : "currencyBalanceSymbol", symbol);
    _txtBalance = parts.text("txtBalance", "");
    showBalance();
    listen(*dispatcher, UserEvent::USER_DATA_CHANGE, &ConfirmBuyPanel::showBalance);
    return button;
}

void ConfirmBuyPanel::showBalance()
{
    const UserModel& user = UserModel::current();
    _txtBalance->setText(StringUtil::addDigitSeparators(int64_t{_isCash ? user.cash() : user.coins()}));
}
