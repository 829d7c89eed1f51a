/*
 * Combines a picture that takes no touches with a separate touch area added above it, so the shape
 * alone decides where a tap counts. `setAction` can be called again to replace what a tap does. If
 * the shape is missing, `_hitArea` stays null, and `setAction` and `moveHitArea` do nothing.
 */
#include "view/map/HitAreaButton.h"

#include "model/HitAreasModel.h"
#include "utils/DisplayUtil.h"

HitAreaButton::HitAreaButton(Ref<DisplayObject> view, const std::string& areaName, double scaleTo)
    : _view(std::move(view))
{
    if (_view) {
        _view->setTouchable(false);
        addChild(_view);
    }
    const auto shape = HitAreasModel::current().getHitArea(areaName);
    if (!shape)
        return;
    _hitArea = addChild(make<HitArea>(shape));
    // Pivot and position are the same point, so the area grows evenly around its middle: a shape
    // 100 wide with a `scaleTo` of 0.5 reaches from -25 to 125.
    const Point middle{shape->width() / 2.0, shape->height() / 2.0};
    _hitArea->setPivot(middle.x, middle.y);
    _hitArea->setPosition(middle);
    _hitArea->setScale(1 + scaleTo);
}

void HitAreaButton::setAction(std::function<void()> onClick, TapMode taps)
{
    if (!_hitArea)
        return;
    DisplayUtil::clearTouchActions(*_hitArea);
    if (_view)
        _view->setY(0); // a pressed picture is shifted, and the old action won't move it back
    if (onClick)
        DisplayUtil::addTouchAction(*_hitArea, {.onRelease = [onClick = std::move(onClick)](Point) { onClick(); },
                                                .noCanDo = taps == ALWAYS,
                                                .viewObject = _view.get()});
}

void HitAreaButton::moveHitArea(Point offset)
{
    if (_hitArea)
        _hitArea->setPosition(_hitArea->position() + offset);
}
