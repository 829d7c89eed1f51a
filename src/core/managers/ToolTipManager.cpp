/*
 * Shows tooltips beside the finger, either while it rests on a target or for some time after a
 * tap. Each target has a `Tip`, whose touch listener leads to `onTouch`. This starts a delay that
 * ends in `showWhilePressed`, or, when the finger is lifted, calls `showAfterTap` or `fadeOut`.
 * Both ways of showing use `fadeIn` and then `positionAt`. `_isTooltipStarted` is shared by all
 * tips: it is set when a resting finger has opened a tooltip, prevents further ones, and is reset
 * shortly after the finger is lifted.
 */
#include "managers/ToolTipManager.h"

#include "display/Stage.h"
#include "managers/LayersManager.h"
#include "touch/Touches.h"
#include "tween/Tweens.h"
#include "ui/Button.h"
#include "ui/TouchSheet.h"
#include "utils/AlignUtil.h"

#include <algorithm>

namespace {

constexpr double PRESS_TO_TOOLTIP_DELAY = 0.15; // seconds before the tooltip's own delay begins
constexpr double TAP_UNBLOCK_DELAY = 0.01;      // seconds for which buttons ignore that the finger was lifted
constexpr double TOOLTIP_TIME_AFTER_TAP = 2.5;  // in seconds

// `onTouch` shows the tooltip of a disabled button after a tap even without `showsOnTap`.
bool isDisabledButton(const DisplayObject& target)
{
    const auto* button = dynamic_cast<const Button*>(&target);
    return button && !button->isEnabled();
}

/// The height of the bars above the map if the target lies on the map, otherwise 0. Tooltips must not cover these bars.
double mapBarsHeight(const DisplayObject* target)
{
    // The search begins with the target itself and ends at the nearest `TouchSheet` around it.
    for (const DisplayObject* parent = target; parent; parent = parent->parent())
        if (const auto* sheet = dynamic_cast<const TouchSheet*>(parent))
            return sheet->viewport().y;
    return 0;
}

} // namespace

/// A tooltip and the object to which it belongs.
struct ToolTipManager::Tip : Owner {
    // Becomes null when the target is deleted; `clearToolTip` later removes such tips.
    Weak<DisplayObject> target;
    Ref<DisplayObject> tooltip;
    Options options;
    DelayedCall pendingShow;            // shows the tooltip if the finger rests on the target long enough
    DelayedCall pendingHide;            // hides a tooltip that appeared after a tap
    std::optional<Point> pressPosition; // where the target was pressed; empty if the press came too soon to count
    // Set by `fadeOut` and reset only by `fadeIn`, so it stays true after the tooltip has
    // disappeared.
    bool isFadingOut = false;

    using Owner::later;
};

ToolTipManager::ToolTipManager(LayersManager& layers) : _layers(layers) {}
// Defined here because destroying `_tips` needs the complete type `Tip`.
ToolTipManager::~ToolTipManager() = default;

Container& ToolTipManager::topLayer() const
{
    return *_layers.getLayer(LayersManager::TOP_LAYER);
}

Container& ToolTipManager::tooltipParent(const Tip& tip) const
{
    return tip.options.parent ? *tip.options.parent.get() : topLayer();
}

void ToolTipManager::assignToolTip(ToolTip::Text text, DisplayObject& target, const ToolTip::Appearance& appearance,
                                   const Options& options)
{
    // A present `ToolTip` only gets its new text and appearance. It keeps its listeners, timers
    // and options, and can stay visible meanwhile. A custom tooltip of another type is replaced
    // instead.
    if (auto* present = dynamic_cast<ToolTip*>(getToolTip(target)))
        present->setParameters(std::move(text), appearance);
    else
        assignCustomToolTip(make<ToolTip>(std::move(text), appearance), target, options);
}

void ToolTipManager::assignCustomToolTip(Ref<DisplayObject> tooltip, DisplayObject& target, const Options& options)
{
    if (!tooltip)
        return;
    clearToolTip(target);
    // The tooltip appears close to the finger and must not take touches away from the target.
    tooltip->setTouchable(false);
    // Other methods take a tooltip with a parent for one that is being shown, so it has to start
    // without one.
    tooltip->removeFromParent();
    // The callbacks below keep a reference to the tip. It is allocated separately so that its
    // address stays the same when `_tips` grows.
    Tip& tip = *_tips.emplace_back(std::make_unique<Tip>());
    tip.target = &target;
    tip.tooltip = std::move(tooltip);
    tip.options = options;
    target.addListener<TouchEvent>(TouchEvent::TOUCH, tip,
                                   [this, &tip](const TouchEvent& event) { onTouch(tip, event); });
    // The tooltip lies in another container than its target and would otherwise remain on the
    // screen without it.
    target.addListener<DisplayEvent>(DisplayEvent::REMOVED_FROM_STAGE, tip,
                                     [this, &tip](const DisplayEvent&) { fadeOut(tip); });
}

ToolTipManager::Tip* ToolTipManager::findTip(const DisplayObject& target) const
{
    const auto tip = std::ranges::find_if(_tips, [&](const auto& each) { return each->target.get() == &target; });
    return tip == _tips.end() ? nullptr : tip->get();
}

DisplayObject* ToolTipManager::getToolTip(const DisplayObject& target) const
{
    const Tip* tip = findTip(target);
    return tip ? tip->tooltip.get() : nullptr;
}

void ToolTipManager::clearToolTip(DisplayObject& target, bool remove)
{
    const Tip* tip = findTip(target);
    std::erase_if(_tips, [](const auto& each) { return !each->target; }); // tooltips whose target was deleted
    if (!tip)
        return;
    // Erasing the tip also drops its reference to the tooltip, so this one keeps the tooltip alive
    // for `dispose`.
    const Ref<DisplayObject> tooltip = tip->tooltip;
    std::erase_if(_tips, [tip](const auto& each) { return each.get() == tip; });
    if (remove)
        tooltip->dispose();
}

// Removes the tooltips at once, without fading. Delays in `pendingShow` go on, so a resting finger
// can still open its tooltip afterwards.
void ToolTipManager::closeAllToolTips()
{
    for (const auto& tip : _tips) {
        tip->pendingHide.cancel(); // otherwise the next tap would not show the tooltip again
        Tweens::current().stop(*tip->tooltip);
        tip->tooltip->removeFromParent();
    }
}

void ToolTipManager::onTouch(Tip& tip, const TouchEvent& event)
{
    DisplayObject* target = tip.target.get();
    const Touch* touch = target ? event.findTouch(*target) : nullptr;
    const bool isInside = touch && target->hitTest(touch->positionIn(*target));
    if (touch && touch->phase == Touch::Phase::BEGAN)
        tip.pressPosition = Button::isPressable(*target) ? std::optional(touch->position) : std::nullopt;
    // While the finger is on the target, only the delay is started. Everything below handles a
    // finger that was lifted or has left the target.
    if (isInside && touch->phase != Touch::Phase::ENDED) {
        const auto isNear = [](const auto& each) { return each->pendingShow.isPending(); };
        // The check includes this tip's own delay, so small movements don't restart it. With a
        // `showDelay` of 0.3, the tooltip appears 0.45 seconds after the press.
        if (!_isTooltipStarted && std::ranges::none_of(_tips, isNear))
            tip.pendingShow = tip.later(PRESS_TO_TOOLTIP_DELAY + tip.options.showDelay,
                                        [this, &tip, finger = touch->id] { showWhilePressed(tip, finger); });
        return;
    }
    if (tip.tooltip->parent())
        unblockTapsLater();
    // A tooltip that is open because of an earlier tap doesn't count as seen, so another tap
    // prolongs it. One that was opened by a resting finger does count, and lifting the finger
    // closes it.
    const bool isSeen = tip.tooltip->parent() && tip.tooltip->alpha() > 0 && !tip.pendingHide.isPending();
    // `isInside` now implies that the finger was lifted, as other phases have returned above. A
    // finger that moved further than `MIN_MOVE_DISTANCE` was dragging, not tapping.
    const bool isTap = isInside && tip.pressPosition &&
                       (touch->position - *tip.pressPosition).length() <= TouchSheet::MIN_MOVE_DISTANCE;
    if (isTap && (isDisabledButton(*target) || tip.options.showsOnTap) && !isSeen)
        showAfterTap(tip, touch->position);
    else
        fadeOut(tip);
}

/// Shows the tooltip after a tap. Another tap only keeps it open longer.
void ToolTipManager::showAfterTap(Tip& tip, Point place)
{
    tip.pendingShow.cancel();
    if (!tip.pendingHide.isPending()) {
        // This has to come before `fadeIn`, since it removes this tip's tooltip as well.
        closeAllToolTips();
        fadeIn(tip);
        positionAt(tip, place);
    }
    tip.pendingHide.cancel();
    tip.pendingHide = tip.later(TOOLTIP_TIME_AFTER_TAP, [this, &tip] { fadeOut(tip); });
}

/// Fades the tooltip in, below everything else in its layer.
void ToolTipManager::fadeIn(Tip& tip)
{
    DisplayObject& tooltip = *tip.tooltip;
    // A fade-out that is still running would remove the tooltip at its end, although it is shown
    // again.
    Tweens::current().stop(tooltip);
    tooltipParent(tip).addChildAt(tip.tooltip, 0);
    tip.isFadingOut = false;
    // The tween runs from 0 to the present alpha. After an interrupted fade-out this could be 0.4,
    // and the tooltip would stay half transparent.
    tooltip.setAlpha(1);
    tweenFrom(tooltip, ToolTip::TOOLTIP_FADE_TIME, {.alpha = 0}, Ease::linear);
    if (auto* text = dynamic_cast<ToolTip*>(&tooltip))
        text->update();
}

/// Positions the tooltip beside the finger. If there is no room above the finger, it is shown below, so that it doesn't
/// cover its target.
void ToolTipManager::positionAt(Tip& tip, Point place) const
{
    const Point offset = tip.options.offset.value_or(ToolTip::DEFAULT_OFFSET);
    std::string_view align =
        tip.options.align.empty() ? AlignUtil::ALIGN_RIGHT_TOP : std::string_view(tip.options.align);
    const double top = mapBarsHeight(tip.target.get());
    // With bars of 60, a height of 100 and an offset of 20, a finger at 150 has too little room,
    // as 180 are needed. In the lower half of the stage, the tooltip is never moved below the
    // finger.
    if (place.y < top + tip.tooltip->height() + offset.y && place.y < AlignUtil::STAGE_HEIGHT / 2) {
        if (align == AlignUtil::ALIGN_CENTER_TOP)
            align = AlignUtil::ALIGN_CENTER_BOTTOM;
        else if (align == AlignUtil::ALIGN_RIGHT_TOP && top > 0)
            align = AlignUtil::ALIGN_RIGHT_BOTTOM;
    }
    positionToolTip(*tip.tooltip, align, place, offset);
    checkScreenBorders(*tip.tooltip);
}

void ToolTipManager::showWhilePressed(Tip& tip, int finger)
{
    const auto& touches = Touches::current().touches();
    // The delay has passed since the press, so the finger may be gone or elsewhere. Its present
    // position is used.
    const auto touch = std::ranges::find(touches, finger, &Touch::id);
    if (touch == touches.end())
        return;
    // A tooltip that is still open after a tap is only moved, without fading in again.
    if (tip.isFadingOut || tip.tooltip->parent() != &tooltipParent(tip))
        fadeIn(tip);
    // From now on the tooltip stays until the finger is lifted or leaves the target, not until the
    // time after the tap is over.
    tip.pendingHide.cancel();
    positionAt(tip, touch->position);
    _touchId = finger;
    _isTooltipStarted = true;
    if (Stage* stage = tip.tooltip->stage())
        listen(*stage, TouchEvent::TOUCH, &ToolTipManager::onStageTouch);
}

/// Notices when the finger is lifted, even if the target has been removed meanwhile.
void ToolTipManager::onStageTouch(const TouchEvent& event)
{
    const auto touch = std::ranges::find(event.touches, _touchId, &Touch::id);
    // A finger that is missing from the event counts as lifted. This only ends the blocking; the
    // tooltip itself is closed by `fadeOut`.
    if (touch == event.touches.end() || touch->phase == Touch::Phase::ENDED)
        unblockTapsLater();
}

void ToolTipManager::unblockTapsLater()
{
    later(TAP_UNBLOCK_DELAY, [this] {
        _isTooltipStarted = false;
        // The tooltip may have left the stage by now, so the stage is taken from the top layer.
        if (Stage* stage = topLayer().stage())
            unlisten(*stage, TouchEvent::TOUCH, &ToolTipManager::onStageTouch);
    });
}

void ToolTipManager::fadeOut(Tip& tip)
{
    // The timers are cancelled even if no tooltip is visible; this is how lifting the finger early
    // prevents it from appearing.
    tip.pendingShow.cancel();
    tip.pendingHide.cancel();
    const Ref<DisplayObject> tooltip = tip.tooltip;
    // A second call during the fade-out must not restart the tween, which would delay the end.
    if (!tooltip->parent() || std::exchange(tip.isFadingOut, true))
        return;
    Tweens::current().stop(*tooltip);
    // The callback holds the tooltip, not the tip, which may be erased before the tween ends.
    tween(*tooltip, ToolTip::TOOLTIP_FADE_TIME, {.alpha = 0}, Ease::linear).then([tooltip] {
        tooltip->removeFromParent();
    });
}

void ToolTipManager::positionToolTip(DisplayObject& tooltip, std::string_view align, Point place, Point offset) const
{
    // `align` is searched for words, one for each axis. For right and top, a finger at (100, 200),
    // a size of 80 x 40 and an offset of (10, 20), the corner is (110, 140). An axis without a
    // known word gets 0.
    const auto has = [align](std::string_view word) { return align.find(word) != align.npos; };
    const double width = tooltip.width(), height = tooltip.height();
    const Point corner{has(AlignUtil::ALIGN_LEFT)     ? place.x - width - offset.x
                       : has(AlignUtil::ALIGN_CENTER) ? place.x - width / 2
                       : has(AlignUtil::ALIGN_RIGHT)  ? place.x + offset.x
                                                      : 0,
                       has(AlignUtil::ALIGN_TOP)      ? place.y - height - offset.y
                       : has(AlignUtil::ALIGN_MIDDLE) ? place.y - height / 2
                       : has(AlignUtil::ALIGN_BOTTOM) ? place.y + offset.y
                                                      : 0};
    const Point local = topLayer().fromGlobal({std::trunc(corner.x), std::trunc(corner.y)});
    tooltip.setPosition(local);
}

void ToolTipManager::checkScreenBorders(DisplayObject& tooltip)
{
    const Point room{AlignUtil::STAGE_WIDTH - tooltip.width(), AlignUtil::STAGE_HEIGHT - tooltip.height()};
    // With room for x up to 300, an x of 350 becomes 300. The lower limit is applied last, so a
    // tooltip larger than the stage starts at 0 and shows its beginning.
    tooltip.setPosition(std::max(0.0, std::min(tooltip.x(), room.x)), std::max(0.0, std::min(tooltip.y(), room.y)));
}
