/*
 * Builds the coin display from its layout and rewrites the number whenever the user data changes;
 * the constructor calls the same update once, so the balance is filled in before the first event.
 */
#include "view/bars/UserBalanceBar.h"

#include "events/UserEvent.h"
#include "model/UserModel.h"
#include "ui/LayoutParts.h"
#include "utils/StringUtil.h"

UserBalanceBar::UserBalanceBar(EventSender& dispatcher)
{
    const LayoutParts parts(*this, "UserBalanceBar");
    parts.image("currencyBar", "bars/gameCoinsBar");
    _coinIcon = parts.image("currencyBalanceSymbol", "bars/coin");
    _txtBalance = parts.text("txtBalance", "");
    setTouchable(false);
    listen(dispatcher, UserEvent::USER_DATA_CHANGE, &UserBalanceBar::update);
    update();
}

void UserBalanceBar::update()
{
    _txtBalance->setText(StringUtil::addDigitSeparators(int64_t{UserModel::current().shownCoins()}));
}
