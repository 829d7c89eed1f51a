#include "view/panels/store/StoreTab.h"

#include "tween/Tween.h"
#include "utils/AlignUtil.h"

void StoreTab::setBuyEnabled(bool isEnabled)
{
    for (const Ref<StoreItem>& row : _rows)
        row->setBuyEnabled(isEnabled);
}

void StoreTab::showPayment(const std::string& productId)
{
    for (const Ref<StoreItem>& row : _rows)
        if (row->productId() == productId)
            row->showPayment();
}

void StoreTab::showTween(double duration)
{
    constexpr double LAG = 0.05;
    for (size_t i = 0; i < _rows.size(); ++i) {
        StoreItem& row = *_rows[i];
        tweenFrom(row, duration, {.x = AlignUtil::STAGE_WIDTH + row.width()}, Ease::backOut)
            .after(LAG * static_cast<double>(_rows.size() - 1 - i));
    }
}

void StoreTab::update()
{
    for (const Ref<StoreItem>& row : _rows)
        row->update();
}
