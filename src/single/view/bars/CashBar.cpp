/*
 * Writes the current amount into a text on every change of the user data and colors it by its
 * sign, next to a button that opens the store.
 */
#include "view/bars/CashBar.h"

#include "events/UserEvent.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "ui/LayoutParts.h"
#include "view/panels/store/PurchasePanel.h"

CashBar::CashBar()
{
    const LayoutParts parts(*this, "CashBar");
    parts.image("cashBar", "bars/cashBar");
    parts.image("cashSymbol", "bars/cash")->setTouchable(false);
    _txtCash = parts.text("txtCash", "");
    parts.button("addCashButton", "bars/addButton", "", [] { PurchasePanel::openStore(UserModel::CASH_CURRENCY); });
    listen(Context::dispatcher(), UserEvent::USER_DATA_CHANGE, &CashBar::update);
    // The listener reports later changes only, so this first call fills the text, which was
    // created empty.
    update();
}

void CashBar::update()
{
    constexpr Color DARK_BROWN = 0x40210A, NEGATIVE_AMOUNT_RED = 0xFF0000;
    const int cash = UserModel::current().cash();
    _txtCash->setText(std::to_string(cash));
    _txtCash->setColor(cash < 0 ? NEGATIVE_AMOUNT_RED : DARK_BROWN);
}
