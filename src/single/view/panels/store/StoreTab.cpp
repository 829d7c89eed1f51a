/*
 * Passes the payment state and updates on to the rows of a store tab and slides them in one after
 * another.
 */
#include "view/panels/store/StoreTab.h"

#include "tween/Tween.h"
#include "utils/AlignUtil.h"

#include <algorithm>

void StoreTab::setPurchaseAllowed(bool isEnabled)
{
    for (const Ref<StoreItem>& row : _storeItems)
        row->setPurchaseAllowed(isEnabled);
}

void StoreTab::showPaymentProgress(const std::string& productId)
{
    if (StoreItem* row = find(productId))
        row->showPaymentProgress();
}

StoreItem* StoreTab::find(const std::string& productId) const
{
    const auto row = std::ranges::find(_storeItems, productId, [](const auto& each) { return each->productId(); });
    return row == _storeItems.end() ? nullptr : row->get();
}

void StoreTab::showTween(double duration)
{
    for (size_t i = 0; i < _storeItems.size(); ++i)
        slideIn(*_storeItems[i], duration, i);
}

void StoreTab::slideIn(DisplayObject& part, double duration, size_t row)
{
    constexpr double DELAY_BETWEEN_ROWS = 0.05;
    // An index without a row, as in an empty tab, leaves the part where it is. Otherwise the delay
    // counts from the bottom: of 4 rows, row 3 starts at once and row 0 after 0.15 seconds.
    if (row < _storeItems.size())
        tweenFrom(part, duration, {.x = part.x() + AlignUtil::STAGE_WIDTH + _storeItems[row]->width()}, slideEase())
            .after(DELAY_BETWEEN_ROWS * static_cast<double>(_storeItems.size() - 1 - row));
}

void StoreTab::update()
{
    for (const Ref<StoreItem>& row : _storeItems)
        row->update();
}
