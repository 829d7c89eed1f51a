#include "view/panels/store/StoreTab.h"

#include "tween/Tween.h"
#include "utils/AlignUtil.h"

#include <algorithm>

void StoreTab::setBuyEnabled(bool isEnabled)
{
    for (const Ref<StoreItem>& row : _rows)
        row->setBuyEnabled(isEnabled);
}

void StoreTab::showPayment(const std::string& productId)
{
    if (StoreItem* row = find(productId))
        row->showPayment();
}

StoreItem* StoreTab::find(const std::string& productId) const
{
    const auto row = std::ranges::find(_rows, productId, [](const auto& each) { return each->productId(); });
    return row == _rows.end() ? nullptr : row->get();
}

void StoreTab::showTween(double duration)
{
    for (size_t i = 0; i < _rows.size(); ++i)
        slideIn(*_rows[i], duration, i);
}

void StoreTab::slideIn(DisplayObject& part, double duration, size_t row)
{
    constexpr double ROW_DELAY = 0.05;
    if (row < _rows.size())
        tweenFrom(part, duration, {.x = part.x() + AlignUtil::STAGE_WIDTH + _rows[row]->width()}, slideEase())
            .after(ROW_DELAY * static_cast<double>(_rows.size() - 1 - row));
}

void StoreTab::update()
{
    for (const Ref<StoreItem>& row : _rows)
        row->update();
}
