/*
 * Runs a chest from closed to claimed. The chest flies in from the map if it is shown there, and
 * only then does an invisible full-screen area accept a tap. The tap plays the clip, whose events
 * bring up the rewards and the claim button. Until the claim the panel stays touchable, and
 * `isTouchable()` serves as the record of that: returning to the app rebuilds a closed chest, and
 * disposal gives the map its chest back.
 */
#include "view/panels/ChestRewardPanel.h"

#include "display/Quad.h"
#include "events/GameEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/PopUpManager.h"
#include "managers/SoundsManager.h"
#include "tween/Tween.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "view/components/ClaimFlight.h"

namespace {

constexpr const char* LAYOUT = "ChestRewardPanel";

} // namespace

void ChestRewardPanel::createChildren()
{
    transition = PopUpManager::panelFade();
    // `onResize` places the content itself.
    centerOnScreen = false;
    offsets = Point();
    createViews();
    if (chestOnMap())
        animateChestFromMap();
    else
        waitForTap();
    listen(*dispatcher, GameEvent::GAME_ACTIVATED, &ChestRewardPanel::resetToClosedChest);
    announceContentReady();
}

void ChestRewardPanel::createViews()
{
    // A single unit in size, stretched over the stage by `onResize`. It stays untouchable until
    // `waitForTap`, so the chest can't be tapped open during its flight.
    _tapArea = addChild(make<Quad>(1, 1));
    _tapArea->setAlpha(0);
    _tapArea->setTouchable(false);
    DisplayUtil::addTouchAction(*_tapArea, {.onPress = [this](Point) { open(); }});
    _content = addChild(make<Container>());
    const LayoutParts parts(*_content, LAYOUT);
    const LangManager& texts = LangManager::current();
    _rays = parts.image("rays", "panels/rays");
    _chest = _content->addChild(createChest());
    LayoutManager::apply(_chest.get(), parts.key("chest"));
    _chest->setLooping(false);
    _banner = parts.image("reward", "reward");
    createRewards();
    _txtHint = parts.text("txtHint", texts.getLang("panel_treasure_reward_info"));
    _claimButton =
        parts.button("claimButton", "panels/playButton", texts.getLang("button_claim"), [this] { onClaim(); });
    _claimButton->addShadow();
    for (DisplayObject* hidden :
         std::initializer_list<DisplayObject*>{_banner.get(), _rewards.get(), _claimButton.get()})
        hidden->setVisible(false);
    // These pictures lie above the tap area and would otherwise catch the taps meant for it.
    for (DisplayObject* picture : std::initializer_list<DisplayObject*>{_rays.get(), _chest.get(), _banner.get()})
        picture->setTouchable(false);
    // Needed here because the views are also rebuilt without a change of size, and because the
    // flight from the map depends on the scale of `_content`.
    onResize();
}

/// Puts the rewards into one row, each in front of a light.
void ChestRewardPanel::createRewards()
{
    constexpr double ICON_TO_LIGHT_SIZE_RATIO = 0.66; // the size of a picture, as a part of the light behind it
    const LayoutParts parts(*_content, LAYOUT);
    _rewards = parts.row("rewards");
    for (const Reward& reward : rewards()) {
        const Ref<Container> cell = make<Container>();
        const LayoutParts inCell(*cell, LAYOUT);
        const Ref<Image> light = inCell.image("shineSupport", "shineSupport");
        const Ref<Image> icon = cell->addChild(make<Image>(AssetsManager::current().getTexture(reward.icon)));
        // Small icons are enlarged as well: in front of a light 100 units wide, a square picture
        // gets 66.
        AlignUtil::fit(light, icon.get(), {.shrinkOnly = false, .differencePercentage = ICON_TO_LIGHT_SIZE_RATIO});
        inCell.text("txtReward", reward.amount);
        _rewards->addChild(cell);
    }
    // Comes after the loop, since the size of the row depends on its cells. Few rewards are
    // enlarged, but to no more than 1.7 times.
    AlignUtil::fit(LayoutManager::askRectangle(parts.key("rewards")), _rewards.get(),
                   {.shrinkOnly = false, .maxScale = 1.7});
    _rewards->setTouchable(false);
}

void ChestRewardPanel::onResize()
{
    _tapArea->setWidth(AlignUtil::STAGE_WIDTH);
    _tapArea->setHeight(AlignUtil::STAGE_HEIGHT);
    const Rect size = LayoutManager::askRectangle(std::string(LAYOUT) + ".panel");
    // Shrinks the panel to fit the stage but never enlarges it. On a stage of 800x600, a panel of
    // 1000x600 gets min(1, 0.8, 1) = 0.8, and its corner goes to (400, 300) - (400, 240) = (0,
    // 60), which centres it.
    const double scale = std::min({1.0, AlignUtil::STAGE_WIDTH / size.width, AlignUtil::STAGE_HEIGHT / size.height});
    _content->setScale(scale);
    _content->setPosition(AlignUtil::screenCenter() - Point{size.width, size.height} * (scale / 2));
}

void ChestRewardPanel::animateChestFromMap()
{
    transition.open.reset(); // no fade, since the player has just seen the chest on the map
    DisplayObject& mapChest = *chestOnMap();
    const Rect from = mapChest.bounds(mapChest.root()), own = _chest->localBounds();
    const Point corner = _content->fromGlobal({from.x, from.y});
    // The chest sits inside the scaled `_content`, so that scale is divided out. A map chest 60
    // wide, a clip 200 wide and a content scale of 0.5 give 60 / 200 / 0.5 = 0.6.
    const double scale = from.width / own.width / _content->scaleX();
    // Remembered for `dispose`; the reference is weak because the map's view may disappear before
    // this panel does.
    _hiddenMapChest = &mapChest;
    mapChest.setVisible(false);
    _rays->setVisible(false);
    _txtHint->setVisible(false);
    // Runs from the map chest's place and size to the values that the layout has already given the
    // clip. Taps are accepted when it ends.
    tweenFrom(*_chest, 0.4, {.x = corner.x, .y = corner.y, .scale = scale}).then(&ChestRewardPanel::waitForTap);
    SoundsManager::current().playSound("moveToChest");
}

void ChestRewardPanel::waitForTap()
{
    // Fades in just what the flight from the map has hidden. Without that flight both are already
    // visible and stay as they are.
    for (DisplayObject* shown : std::initializer_list<DisplayObject*>{_rays.get(), _txtHint.get()})
        if (!shown->isVisible()) {
            shown->setVisible(true);
            tweenFrom(*shown, 0.25, {.alpha = 0});
        }
    _tapArea->setTouchable(true);
}

/// When the player comes back from another app, the chest is closed again.
void ChestRewardPanel::resetToClosedChest()
{
    if (!isTouchable()) // the player has claimed the rewards
        return;
    // Iterates over a copy, because disposing a child changes the list of children.
    for (const Ref<DisplayObject>& child : std::vector(children()))
        child->dispose();
    createViews();
    waitForTap();
}

void ChestRewardPanel::open()
{
    // Further taps must not restart the clip or add its listeners again.
    _tapArea->setTouchable(false);
    DisplayUtil::fade(*_txtHint);
    _chest->addListener<ClipEvent>(ClipEvent::named("opened"), *_chest, [this](const ClipEvent&) { onChestOpened(); });
    _chest->addListener<ClipEvent>(ClipEvent::COMPLETE, *_chest, [this](const ClipEvent&) { onChestOpened(); });
    _chest->playFrom(1);
    _banner->setVisible(true);
    // The banner falls from one stage height above the content's origin to its place in the
    // layout.
    tweenFrom(*_banner, 0.3, {.y = -AlignUtil::STAGE_HEIGHT}, Ease::backOut).after(0.1);
}

/// Called when the lid is open, or at the end of a clip that doesn't send "opened".
void ChestRewardPanel::onChestOpened()
{
    // A clip that sends "opened" also reaches its end later, so this can run twice for one
    // opening. The visible button marks the first run.
    if (_claimButton->isVisible())
        return;
    constexpr double REWARDS_DELAY = 0.2; // seconds until the lid no longer covers the rewards
    SoundsManager::current().playSound("treasureReward");
    // Chest and rewards share the parent `_content`, so the centre can be used directly as the
    // point from which the rewards grow.
    const Point middle = _chest->bounds().center();
    _rewards->setVisible(true);
    tweenFrom(*_rewards, 0.4, {.x = middle.x, .y = middle.y, .scale = 0}, Ease::backOut).after(REWARDS_DELAY);
    _claimButton->setVisible(true);
    // The lower edge of the stage in the coordinates of `_content`, so the button rises from off
    // the screen at any scale. It starts 0.4 s after the opening, 0.2 s behind the rewards.
    const Point below = _content->fromGlobal({0, AlignUtil::STAGE_HEIGHT});
    tweenFrom(*_claimButton, 0.3, {.y = below.y}, Ease::backOut).after(REWARDS_DELAY + 0.2);
}

/// If the player hasn't claimed the rewards, the chest appears on the map again.
void ChestRewardPanel::dispose()
{
    // Once `onClaim` has made the panel untouchable, the map's chest stays hidden.
    if (_hiddenMapChest && isTouchable())
        _hiddenMapChest->setVisible(true);
    Panel::dispose();
}

void ChestRewardPanel::onClaim()
{
    // Comes first: it blocks a second press and marks the rewards as claimed for `dispose` and
    // `resetToClosedChest`.
    setTouchable(false);
    close();
    claimReward();
    ClaimFlight::animateCoinsAndLivesToBars(*_rewards);
    PopUpManager::current().removeBackgroundScreenForced();
}
