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
    constexpr double LAG = 0.05;
    const Ease swing = Ease::backOut.by(0.4); // from so far away, the usual one would lead off the screen
    for (size_t i = 0; i < _rows.size(); ++i) {
        StoreItem& row = *_rows[i];
        tweenFrom(row, duration, {.x = AlignUtil::STAGE_WIDTH + row.width()}, swing)
            .after(LAG * static_cast<double>(_rows.size() - 1 - i));
    }
}

void StoreTab::update()
{
    for (const Ref<StoreItem>& row : _rows)
        row->update();
}
