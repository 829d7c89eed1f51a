/*
 * Builds the list of benefits once in the constructor and records how much of the layout's height
 * it leaves unused. Later calls change only the remaining time.
 */
#include "view/components/DealSubBenefits.h"

#include "model/SubscriptionModel.h"
#include "ui/LayoutParts.h"
#include "utils/LayoutManager.h"
#include "utils/StringUtil.h"
#include "view/components/DealSubItem.h"

DealSubBenefits::DealSubBenefits(const std::string& layout, const std::string& heading)
{
    constexpr size_t LAYOUT_ROW_COUNT = 4; // the layout's box is high enough for this many benefits
    const auto& benefits = SubscriptionModel::current().getAvailableSubscription();
    const LayoutParts parts(*this, layout);
    const Value rows = LayoutManager::ask(parts.key("items"));
    const double rowHeight = rows["gap"].number();
    // Without benefits no child is created, and the full height of the box counts as saved.
    // `_txtDays` stays null, which is what `isEmpty` checks.
    if (benefits.empty()) {
        _heightOfMissingBenefits = LayoutManager::askRectangle(parts.key("benefits")).height;
        return;
    }
    // With a gap of 30, three benefits save 30 * (4 - 3) = 30. The minimum keeps the unsigned
    // subtraction from wrapping if there are more than four.
    _heightOfMissingBenefits =
        rowHeight * static_cast<double>(LAYOUT_ROW_COUNT - std::min(LAYOUT_ROW_COUNT, benefits.size()));
    const Ref<NineSlice> box = parts.frame("benefits");
    box->setHeight(box->height() - _heightOfMissingBenefits);
    parts.image("days", "panels/subDays");
    _txtDays = parts.text("txtDays", "");
    _txtDaysLabel = parts.text("txtDaysLabel", "");
    parts.text("txtFooter", heading);
    double y = rows["y"].number();
    for (const auto& [id, benefit] : benefits) {
        // Separators stand only between rows, so the first row gets none.
        if (id != benefits.begin()->first)
            parts.image("separator", "panels/subSeparator")->setY(y);
        addChild(make<DealSubItem>(benefit))->setPosition(rows["x"].number(), y);
        y += rowHeight;
    }
}

void DealSubBenefits::showTimeLeft(const std::string& number, const std::string& unit) const
{
    if (isEmpty())
        return;
    _txtDays->setText(number);
    _txtDaysLabel->setText(StringUtil::trim(unit));
}
