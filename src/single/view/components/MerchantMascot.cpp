/*
 * Builds the merchant's icon with a progress bar, a count and a parcel. These are read from the
 * model once, so new progress needs a new object. Just the remaining time follows the model,
 * through an event.
 */
#include "view/components/MerchantMascot.h"

#include "display/Quad.h"
#include "events/LiveOpsEvent.h"
#include "model/MapMerchantModel.h"
#include "services/Context.h"
#include "ui/LayoutParts.h"

#include <algorithm>

namespace {

constexpr int LAST_GIFT_BOX_PICTURE_NO = 3;
constexpr double METER_WIDTH_SHARE = 2.0 / 3; // the part of the picture that shows the progress

} // namespace

MerchantMascot::MerchantMascot()
{
    const MapMerchantModel& merchant = MapMerchantModel::current();
    const LayoutParts parts(*this, "TopMerchantIcon");
    parts.image("support", "panels/merchantIcon");
    const int done = merchant.progress(), all = merchant.progressTotal();
    const Ref<Image> meter = parts.image("progress", "panels/merchantProgress");
    const Rect picture = meter->localBounds();
    // `METER_WIDTH_SHARE` comes first so that the division isn't done in integers, and `max`
    // prevents a division by zero. With a picture 90 wide and 2 of 3 done, the mask is 41 wide.
    meter->setMask(make<Quad>(METER_WIDTH_SHARE * picture.width * done / std::max(1, all) + 1, picture.height));
    parts.text("topTxt", std::to_string(done) + "/" + std::to_string(all));
    _txtTime = parts.text("time", "");
    // No passed reward gives picture 1, one gives 2, and two or more give 3.
    parts.image("box", "panels/merchantGiftBox" +
                           std::to_string(std::min(merchant.passedRewards() + 1, LAST_GIFT_BOX_PICTURE_NO)));
    listen(Context::dispatcher(), LiveOpsEvent::UPDATE_TIME, &MerchantMascot::updateTimeLeft);
    // Fills the text without waiting for the first event.
    updateTimeLeft();
}

void MerchantMascot::updateTimeLeft()
{
    if (MapMerchantModel::current().canShowTime())
        _txtTime->setText(MapMerchantModel::current().getTimeLabel());
}
