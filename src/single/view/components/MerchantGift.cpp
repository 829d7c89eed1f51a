/*
 * Shows a parcel with its shadow and the remaining time, and opens the merchant's panel on a tap.
 * Transparent quads take the taps in place of the clips and the label. If a clip is missing, the
 * constructor stops before it makes the label, the touch areas and the listeners. An event lets
 * the parcel fall from above, first `fall` and then `land`. A tap also freezes the displayed time
 * for a moment.
 */
#include "view/components/MerchantGift.h"

#include "display/Stage.h"
#include "events/LiveOpsEvent.h"
#include "events/MerchantEvent.h"
#include "events/OpenPanelEvent.h"
#include "managers/AssetsManager.h"
#include "managers/SoundsManager.h"
#include "managers/ToolTipManager.h"
#include "model/MapMerchantModel.h"
#include "services/Context.h"
#include "tween/Tween.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "utils/MathUtil.h"
#include "view/components/MerchantToolTip.h"
#include "view/map/OccupiedAreas.h"

MerchantGift::MerchantGift(int rewardColor, int levelNo) : _rewardColor(rewardColor)
{
    AssetsManager& assets = AssetsManager::current();
    const MapMerchantModel& merchant = MapMerchantModel::current();
    _shadow = assets.createBundleAnimation("giftBoxShadow", "Merchant");
    _box = assets.createBundleAnimation("giftBox" + std::to_string(rewardColor), "Merchant");
    if (!_shadow || !_box)
        return;
    // the clips are larger than their visible part, so `addTouchArea` is used instead
    for (const Ref<Clip>& clip : {_shadow, _box})
        addChild(clip)->setTouchable(false);
    _timeLabel =
        addChild(Button::createButton(assets.getTexture("panels/merchantTimeBack"), {}, merchant.getTimeLabel(),
                                      LayoutManager::askStyle("MapMerchantPanel.timeButton.label")));
    _timeLabel->setScale(0.5);
    _timeLabel->setTouchable(false);
    // Kept from the start, so the box's later jumps don't shift the label or the touch area.
    _boxBounds = _box->bounds();
    openPanelOnTap(*addTouchArea(_boxBounds));
    _timeTouchArea = addTouchArea(_timeLabel->bounds());
    openPanelOnTap(*_timeTouchArea);
    if (Context::config()["MERCHANT_SHOW_REWARD_TOOLTIP"])
        if (const auto reward = merchant.getLevelReward(levelNo))
            ToolTipManager::current().assignCustomToolTip(
                make<MerchantToolTip>(*reward), *this,
                {.align = std::string(AlignUtil::ALIGN_CENTER_TOP), .offset = Point{0, 90}, .showDelay = 0.1});
    listen(Context::dispatcher(), LiveOpsEvent::UPDATE_TIME, &MerchantGift::updateTimeLeft);
    listen(Context::dispatcher(), MerchantEvent::SHOW_GIFT_ANIM, &MerchantGift::scheduleParcelFall);
}

/// Tries positions above and below the box, then at its sides, then on its lower edge.
void MerchantGift::positionTimeLabel(OccupiedAreas& rooms, const Matrix& toMap)
{
    if (!_timeLabel)
        return;
    // `middle` is the upper left corner at which the label is centred on the box: with a box from
    // 0 to 100 and a label 60 wide, its x is 20.
    const Point size{_timeLabel->width(), _timeLabel->height()}, middle = _boxBounds.center() - size * 0.5;
    constexpr double TIME_LABEL_SIDE_OFFSET = 36;
    std::vector<Point> places;
    for (const double offset : {0.0, TIME_LABEL_SIDE_OFFSET, -TIME_LABEL_SIDE_OFFSET})
        for (const double y : {_boxBounds.y - size.y, _boxBounds.bottom()})
            places.push_back({middle.x + offset, y});
    for (const double y : {middle.y, _boxBounds.y})
        for (const double x : {_boxBounds.right(), _boxBounds.x - size.x})
            places.push_back({x, y});
    places.push_back({middle.x, _boxBounds.bottom() - size.y});
    const auto roomAt = [&](Point corner) { return toMap.boundsOf({corner.x, corner.y, size.x, size.y}); };
    // Of places with equal penalties the first one wins, so the order of the list is the order of
    // preference.
    const Point place =
        std::ranges::min(places, {}, [&](Point corner) { return rooms.overlapPenaltyAt(roomAt(corner), this); });
    // Makes the label count for whatever is placed later with the same `rooms`.
    rooms.add(roomAt(place), OccupiedAreas::TEXT_OVERLAP_WEIGHT);
    _timeLabel->setPosition(place);
    // The area must move together with the label, or taps on the time would miss it.
    _timeTouchArea->setPosition(place);
}

void MerchantGift::dispose()
{
    // The tooltip is cleared just once, and only if the manager still exists at that moment.
    if (!isDisposed() && ToolTipManager::exists())
        ToolTipManager::current().clearToolTip(*this);
    Container::dispose();
}

Ref<Quad> MerchantGift::addTouchArea(const Rect& area)
{
    const Ref<Quad> quad = addChild(make<Quad>(area.width, area.height));
    quad->setPosition(area.x, area.y);
    quad->setAlpha(0);
    return quad;
}

void MerchantGift::openPanelOnTap(DisplayObject& target)
{
    DisplayUtil::addTouchAction(target, {.onRelease = [this](Point) { onTap(); }, .noCanDo = true});
}

void MerchantGift::setOpensPanelOnLevelTap(bool isTaking)
{
    // The area itself is the state: it exists exactly while taps on the level are taken, so a
    // repeated call changes nothing.
    if (isTaking == static_cast<bool>(_levelTouchArea))
        return;
    if (!isTaking)
        return std::exchange(_levelTouchArea, nullptr)->dispose();
    constexpr double HALF_TOUCH_AREA_SIZE = 44;
    // The square is centred on the level, which is the origin of the parent's coordinates, and the
    // inverse matrix converts it to those of the parcel. For an unscaled parcel at x 50 it reaches
    // from -94 to -6.
    _levelTouchArea = addTouchArea(matrix().inverse().boundsOf(
        {-HALF_TOUCH_AREA_SIZE, -HALF_TOUCH_AREA_SIZE, 2 * HALF_TOUCH_AREA_SIZE, 2 * HALF_TOUCH_AREA_SIZE}));
    openPanelOnTap(*_levelTouchArea);
}

void MerchantGift::setOffsetFromLevel(Point place)
{
    const bool isTaking = static_cast<bool>(_levelTouchArea);
    // The touch area is a child and would move along with the parcel. It is removed and made again
    // from the new matrix, so that it stays over the level.
    setOpensPanelOnLevelTap(false);
    setPosition(place);
    setOpensPanelOnLevelTap(isTaking);
}

void MerchantGift::removeTimer()
{
    if (_timeLabel)
        _timeLabel->setVisible(false);
}

void MerchantGift::onTap()
{
    // Only the first tap passes; further ones are ignored until the timer sets the flag again.
    if (!std::exchange(_acceptsTaps, false))
        return;
    later(1, [this] { _acceptsTaps = true; });
    stopUpdating();
    Context::dispatcher().send(OpenPanelEvent::MAP_MERCHANT_PANEL);
}

void MerchantGift::stopUpdating()
{
    _isTimeFrozen = true;
    // Without this, a resume still pending from an earlier call would end the new pause too soon.
    cancelLater(&MerchantGift::resumeUpdating);
    later(1, &MerchantGift::resumeUpdating);
}

void MerchantGift::resumeUpdating()
{
    _isTimeFrozen = false;
}

void MerchantGift::updateTimeLeft()
{
    if (!_isTimeFrozen && MapMerchantModel::current().canShowTime())
        _timeLabel->setLabel(MapMerchantModel::current().getTimeLabel());
}

std::optional<Point> MerchantGift::getGlobalPos() const
{
    if (!_box)
        return {};
    const Rect place = _box->bounds(Context::stage());
    return Point{place.x, place.y};
}

std::optional<Point> MerchantGift::getGlobalSize() const
{
    if (!_box)
        return {};
    // This is a corner and not a size: a box that starts at 100 and is 80 wide gives 180.
    const Rect place = _box->bounds(Context::stage());
    return Point{place.right(), place.bottom()};
}

void MerchantGift::scheduleParcelFall()
{
    // The parcels fall one after the other: the first at once, the second after 0.3 seconds and
    // the third after 0.6.
    later(0.3 * std::max(_rewardColor - 1, 0), &MerchantGift::fall);
}

void MerchantGift::fall()
{
    setVisible(true);
    // The shadow would fall along with the container, so it is hidden until `land`.
    _shadow->setVisible(false);
    // Starts one stage height above and ends at the present position, so the parcel must be placed
    // before.
    tweenFrom(*this, 0.7, {.y = y() - AlignUtil::STAGE_HEIGHT}, Ease::cubicIn).then(&MerchantGift::land);
}

void MerchantGift::land()
{
    _shadow->setVisible(true);
    // The repeat in the other direction brings the box back to its place.
    tween(*_box, 0.2, {.y = _box->y() - 25, .rotation = MathUtil::degreesToRadians(5)})
        .repeat(1)
        .alternatingDirection();
    tween(*_box, 0.2, {.scale = 1.4}).after(0.1).repeat(1).alternatingDirection().atStart([] {
        SoundsManager::current().playSound("ebound");
    });
}
