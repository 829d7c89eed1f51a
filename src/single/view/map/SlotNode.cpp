/*
 * Handles the picture, the sign and the icon flights of a map node that has item slots. The sign
 * and the slots exclude each other: the sign is visible while the area of the slots is empty, and
 * the reported bounds follow the same rule. Icons either fly into a slot or are dropped after a
 * delay, and both ways end with the caller's `onLanded`.
 */
#include "view/map/SlotNode.h"

#include "display/Image.h"
#include "managers/AssetsManager.h"
#include "managers/SoundsManager.h"
#include "tween/Tween.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"

#include <algorithm>

Point SlotNode::offset(const char* what) const
{
    return LayoutManager::askPoint(key(what));
}

void SlotNode::showPicture(const std::string& texture, const std::string& shape)
{
    if (button)
        button->dispose();
    // Index 0 keeps a replaced picture beneath the sign and the node's other children.
    button = addChildAt(make<HitAreaButton>(make<Image>(AssetsManager::current().getTexture(texture)), shape), 0);
}

void SlotNode::showSign(std::function<void()> onTap)
{
    // A second call changes nothing; its `onTap` is dropped and the first one stays in use.
    if (_sign)
        return;
    _sign = addChild(make<Image>(AssetsManager::current().getTexture("sign")));
    _sign->name = "sign";
    DisplayUtil::addTouchAction(
        *_sign,
        {.onRelease = [onTap = std::move(onTap)](Point) { onTap(); }, .noCanDo = true, .viewObject = _sign.get()});
    // With the pivot in the middle, the layout's position means the centre of the sign, whatever
    // the size of its texture.
    _sign->setPivot(_sign->width() / 2, _sign->height() / 2);
    _sign->setPosition(offset("sign"));
    updateSignVisibility();
}

void SlotNode::updateSignVisibility()
{
    if (_sign)
        _sign->setVisible(itemSlotsBounds().isEmpty());
}

Rect SlotNode::signBounds() const
{
    // Slots take precedence over the sign. If neither is shown, the result is an empty rectangle.
    if (const Rect slots = itemSlotsBounds(); !slots.isEmpty())
        return slots;
    return _sign && _sign->isVisible() ? _sign->bounds(*parent()) : Rect();
}

void SlotNode::addOccupiedAreas(OccupiedAreas& areas) const
{
    constexpr Rect PICTURE_CENTER_AREA{-60, -60, 120, 120}; // relative to the middle of the picture
    // A node at (200, 300) occupies x from 140 to 260 and y from 240 to 360.
    areas.add({pos().x + PICTURE_CENTER_AREA.x, pos().y + PICTURE_CENTER_AREA.y, PICTURE_CENTER_AREA.width,
               PICTURE_CENTER_AREA.height},
              1, this);
    if (_sign)
        areas.add(_sign->bounds(*parent()), OccupiedAreas::TEXT_OVERLAP_WEIGHT, this);
    if (!itemSlotsBounds().isEmpty())
        areas.add(itemSlotsBounds(), OccupiedAreas::TEXT_OVERLAP_WEIGHT, this);
}

Point SlotNode::signTop() const
{
    // Needs an existing sign, so check `hasSign()` before calling this.
    const Rect sign = _sign->bounds();
    return {sign.center().x, sign.y};
}

void SlotNode::removeSign(double seconds)
{
    // `_sign` is emptied at once although the picture is still fading, so `hasSign()` is false
    // from here on and a new sign can be shown.
    if (_sign)
        DisplayUtil::fade(*std::exchange(_sign, nullptr), seconds);
}

void SlotNode::animateIconIntoSlot(const Ref<DisplayObject>& icon, const DisplayObject& slot,
                                   const std::string& slotIcon, double seconds, double delay,
                                   std::function<void()> onLanded)
{
    // The icon stays in its own layer during the flight, so the slot's rectangle is converted into
    // that layer's coordinates. Moving it to the top keeps its siblings from covering it.
    Container& layer = *icon->parent();
    layer.moveToTop(*icon);
    const Rect place = LayoutManager::askRectangle(slotIcon);
    const Rect target = slot.matrixTo(&layer).boundsOf(place);
    const Rect own = icon->localBounds();
    // The smaller ratio makes the icon fit both ways without distortion: 80x50 into 40x40 gives
    // min(0.5, 0.8) = 0.5.
    const double scale = std::min(target.width / own.width, target.height / own.height);
    AlignUtil::flyPath(*this, *icon, target.center(), {.scale = scale, .duration = seconds, .delay = delay})
        .then([icon, onLanded = std::move(onLanded)] {
            SoundsManager::current().playSound("collectFlower1");
            icon->dispose();
            onLanded();
        });
}

void SlotNode::discardIcon(const Ref<DisplayObject>& icon, double delay, std::function<void()> onLanded)
{
    // The lambda's reference keeps the icon alive until the delay is over. As after a flight, the
    // icon is gone before `onLanded` runs.
    later(delay, [icon, onLanded = std::move(onLanded)] {
        icon->dispose();
        onLanded();
    });
}

BubbleVO SlotNode::pictureHighlight() const
{
    BubbleVO bubble = BubbleVO::withShapeOf(*button);
    bubble.bounds = button->view()->bounds(root()); // without the hit area, which may be larger than the picture
    return bubble;
}
