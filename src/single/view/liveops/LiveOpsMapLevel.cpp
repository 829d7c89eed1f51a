/*
 * Builds a level's button, number and optional chest once, and adapts them to each new state.
 * `setState` changes picture, layout, action, touch and tooltip together, so it is the one place
 * where a state takes effect. A tap on the current level leads to `onLevel`, which checks several
 * conditions before it asks for the start panel. The methods for bounds and positions answer in
 * the coordinates of the parent, so the level must be on the map when they are called.
 */
#include "view/liveops/LiveOpsMapLevel.h"

#include "controller/AutoPopController.h"
#include "events/TutorialEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/PopUpManager.h"
#include "managers/ToolTipManager.h"
#include "model/EnergyModel.h"
#include "model/LiveOpsModel.h"
#include "model/LivesModel.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "view/liveops/LiveOpMap.h"
#include "view/map/Hop.h"

namespace {

constexpr double TOOLTIP_DURATION = 2;
constexpr Point FINGER_TO_TOOLTIP_OFFSET{0, 60}; // from the finger to the tooltip

} // namespace

LiveOpsMapLevel::LiveOpsMapLevel(const LiveOpLevelVO& level, int stagePlace, const std::string& category)
    : LiveOpsMapLevel(level, stagePlace, category, Appearance())
{
}

// Members are initialised in the order of their declaration, not of this list. `button` is
// declared before `_appearance`, so it still reads `look` before that is moved away. If stages
// count anew, the level with id 12 in second place of its stage shows 2, otherwise 12.
LiveOpsMapLevel::LiveOpsMapLevel(const LiveOpLevelVO& level, int stagePlace, const std::string& category,
                                 Appearance look)
    : level(level),
      displayedLevelNo(LiveOpsModel::current().shouldBeLevelNoReset() ? stagePlace : level.id),
      view(make<Container>()),
      number(make<TextField>(0, 0, std::to_string(displayedLevelNo))),
      button(make<HitAreaButton>(view, look.hitAreaName, look.hitAreaScale)),
      _appearance(std::move(look)),
      _category(category),
      _picture(view->addChild(make<Image>()))
{
    // Added before the button, so that the button is drawn above the chest.
    createChest();
    addChild(button);
    // The grey filter is applied to `view`. A number inside it turns grey with the picture; a
    // number placed on the button beside it stays bright.
    if (_appearance.isNumberGreyWhenClosed)
        view->addChild(number);
    else {
        number->setTouchable(false);
        button->addChild(number);
    }
    button->setScale(_appearance.scale);
    button->moveHitArea(_appearance.hitAreaOffset);
    button->name = "level" + std::to_string(level.id);
    setPosition(level.pos);
    // A virtual call would not reach a subclass from here, so subclasses with their own `setState`
    // call it again at the end of their constructors.
    LiveOpsMapLevel::setState(CLOSED);
}

void LiveOpsMapLevel::createChest()
{
    if (!level.chest)
        return;
    chest = addChild(
        AssetsManager::current().createClipOrEmpty(level.chest->clipName(), level.chest->bundleName(_category)));
    chest->name = "chest" + std::to_string(level.id);
    chest->setLooping(false);
    chest->setPosition(level.chest->offset);
    // A scale of 0 or less in the record counts as 1. With a `chestScale` of 2, a record scale of
    // 0.5 gives 1, and a missing one gives 2.
    chest->setScale(_appearance.chestScale * (level.chest->scale > 0 ? level.chest->scale : 1));
    // Must follow `setScale`, which would undo the mirroring.
    if (level.chest->isMirrored)
        chest->setScaleX(-chest->scaleX());
    if (Context::config()["DISPLAY_REWARDS_IN_START_LIVEOPS_PANEL"])
        DisplayUtil::addTouchAction(*chest, {.onPress = [this](Point place) { showTooltip(place); }});
}

void LiveOpsMapLevel::setState(State state)
{
    _state = state;
    // Closed levels share the layout of passed ones.
    const std::string key = _appearance.layout + (state == CURRENT ? ".levelButtonCurrent" : ".levelButtonPassed");
    // The array is indexed by the enum's value, so the order of `State` and of the textures must
    // agree.
    _picture->setTexture(AssetsManager::current().getTexture(_appearance.textures[state]));
    TextStyle::applyStyle(*number, LayoutManager::askStyle(key + ".label"));
    // `LiveOpsMapPlatform` adds an offset to the button's position after each call. The layout has
    // to set the position anew here, or these offsets would add up.
    LayoutManager::position(button.get(), key);
    button->setAction(state == CURRENT ? std::function<void()>([this] { onLevel(); }) : nullptr);
    // A closed level has no action but stays touchable, because a tap shows its tooltip.
    button->setTouchable(state != PASSED);
    updateLockedToolTip();
    // Removes the grey of an earlier closed state before the new state decides about it.
    DisplayUtil::clearFilter(*view);
    if (state == CLOSED && _appearance.isGreyWhenClosed)
        DisplayUtil::greyOut(*view);
    // The chest stays while the model still names a current chest level. The member is emptied
    // before the clip is disposed of, so the bounds methods and `makeRewardData` no longer use it.
    // Only the constructor creates a chest, so it does not come back.
    if (state == PASSED && chest && LiveOpsModel::current().currentChestLevelId == -1)
        std::exchange(chest, nullptr)->dispose();
}

Rect LiveOpsMapLevel::buttonBounds() const
{
    const Rect all = _picture->bounds(*parent());
    // Cuts the glow off on all four sides. With a share of 0.17, a picture 200 wide loses 34 on
    // the left and on the right, which leaves 132.
    const double x = _appearance.glowShareOfPicture * all.width, y = _appearance.glowShareOfPicture * all.height;
    return {all.x + x, all.y + y, all.width - 2 * x, all.height - 2 * y};
}

std::vector<Rect> LiveOpsMapLevel::visiblePartsBounds() const
{
    return chest ? std::vector{buttonBounds(), chest->bounds(*parent())} : std::vector{buttonBounds()};
}

Rect LiveOpsMapLevel::visibleBounds() const
{
    return chest ? unite(buttonBounds(), chest->bounds(*parent())) : buttonBounds();
}

LiveOpRewardInit LiveOpsMapLevel::makeRewardData(std::function<void(double)> callback) const
{
    LiveOpRewardInit init{.rewards = level.rewards, .callback = std::move(callback)};
    // Clip and bundle come from the record, so they are filled in even when the chest on the map
    // is gone and `mapChest` is null.
    if (level.chest) {
        init.clip = level.chest->clipName();
        init.bundle = level.chest->bundleName(_category);
        init.isMirrored = level.chest->isMirrored;
        init.mapChest = chest.get();
    }
    return init;
}

/// Gives a closed level a tooltip that names the level before it. A tap shows it, too.
void LiveOpsMapLevel::updateLockedToolTip()
{
    ToolTipManager& tips = ToolTipManager::current();
    tips.clearToolTip(*button);
    if (_state != CLOSED)
        return;
    // The text is looked up through a function instead of being stored. A level that shows 5 names
    // level 4.
    tips.assignToolTip(
        ToolTip::Text([before = displayedLevelNo - 1] {
            return LangManager::current().getLang("tooltip_dailyBonus_locked", before);
        }),
        *button, {},
        {.align = std::string(AlignUtil::ALIGN_CENTER_TOP), .offset = FINGER_TO_TOOLTIP_OFFSET, .showsOnTap = true});
}

void LiveOpsMapLevel::onLevel()
{
    LiveOpsModel& events = LiveOpsModel::current();
    // `generateCurrentLevel` stands last, so it runs only if no automatic pop-up is waiting and
    // the start panel is not open yet.
    if (AutoPopController::current().hasEvents() ||
        EventsMap::isPanelOpen(OpenPanelEvent::LIVE_OPS_LEVEL_START_PANEL.name) || !events.generateCurrentLevel())
        return;
    LiveOpsModel::CURRENT_LEVEL_INDEX = displayedLevelNo;
    const bool costsLife = EnergyModel::useRegularLives();
    // Lives or energy are checked, depending on what the game uses at present. Only when none is
    // left does `canDo` decide whether to go on.
    if ((costsLife ? LivesModel::current().fullLives() : EnergyModel::current().fullEnergy()) == 0 &&
        !ToolTipManager::canDo())
        return;
    if (costsLife)
        LivesModel::current().openLevelStartPanel(OpenPanelEvent::LIVE_OPS_LEVEL_START_PANEL, level.id, [&events] {
            return events.currentOpVO() && !events.checkTimeOut(false);
        });
    else
        EnergyModel::current().openLevelStartPanel(level.id);
    Context::dispatcher().send(TutorialEvent::CLOSE_TUTORIAL);
}

/// Shows the chest's rewards above the finger.
void LiveOpsMapLevel::showTooltip(Point place)
{
    // The reference is weak: it is null once an earlier tooltip is gone. One that still shows is
    // faded out, so that two do not overlap for long.
    if (_toolTip)
        DisplayUtil::fade(*_toolTip.get(), 0.1);
    const Ref<LiveOpToolTip> tip = PopUpManager::current().displayRoot().addChild(make<LiveOpToolTip>(level.rewards));
    ToolTipManager::current().positionToolTip(*tip, "alignCenter-alignTop", place, {});
    ToolTipManager::checkScreenBorders(*tip);
    tip->name = "chestToolTip";
    _toolTip = tip.get();
    tip->showFor(TOOLTIP_DURATION);
}

Point LiveOpsMapLevel::fixedPos() const
{
    // Uses the middle of the picture, not of the whole level, so that a chest does not shift the
    // result.
    return AlignUtil::localToLocal(_picture.get(), parent(), _picture->localBounds().center());
}

Point LiveOpsMapLevel::flyingItemDestination(double height) const
{
    return position() + Hop(*this).randomLandingOffset(height);
}
