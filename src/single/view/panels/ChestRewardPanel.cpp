#include "view/panels/ChestRewardPanel.h"

#include "display/Quad.h"
#include "events/GameEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/PopUpManager.h"
#include "managers/SoundsManager.h"
#include "tween/Tween.h"
#include "ui/Parts.h"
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
    centerOnScreen = false;
    offsets = Point();
    build();
    if (chestOnMap())
        flyIn();
    else
        waitForTap();
    listen(*dispatcher, GameEvent::GAME_ACTIVATED, &ChestRewardPanel::startOver);
    announceContentReady();
}

void ChestRewardPanel::build()
{
    _tapArea = addChild(make<Quad>(1, 1));
    _tapArea->setAlpha(0);
    _tapArea->setTouchable(false);
    DisplayUtil::addTouchAction(*_tapArea, {.onPress = [this](Point) { open(); }});
    _content = addChild(make<Container>());
    const Parts parts(*_content, LAYOUT);
    const LangManager& texts = LangManager::current();
    _rays = parts.image("rays", "panels/rays");
    _chest = _content->addChild(makeChest());
    LayoutManager::apply(_chest.get(), parts.key("chest"));
    _chest->setLooping(false);
    _banner = parts.image("reward", "reward");
    createRewards();
    _txtHint = parts.text("txtHint", texts.getLang("panel_treasure_reward_info"));
    _claimButton =
        parts.button("claimButton", "panels/playButton", texts.getLang("button_claim"), [this] { onClaim(); });
    _claimButton->addShadow();
    for (DisplayObject* later :
         std::initializer_list<DisplayObject*>{_banner.get(), _rewards.get(), _claimButton.get()})
        later->setVisible(false);
    for (DisplayObject* picture : std::initializer_list<DisplayObject*>{_rays.get(), _chest.get(), _banner.get()})
        picture->setTouchable(false);
    onResize();
}

/// Each on its own light, in one row.
void ChestRewardPanel::createRewards()
{
    constexpr double PART = 0.66; // of the light that a picture fills
    const Parts parts(*_content, LAYOUT);
    _rewards = parts.row("rewards");
    for (const Reward& reward : rewards()) {
        const Ref<Container> cell = make<Container>();
        const Parts inCell(*cell, LAYOUT);
        const Ref<Image> light = inCell.image("shineSupport", "shineSupport");
        const Ref<Image> icon = cell->addChild(make<Image>(AssetsManager::current().getTexture(reward.icon)));
        AlignUtil::fit(light, icon.get(), {.shrinkOnly = false, .differencePercentage = PART});
        inCell.text("txtReward", reward.amount);
        _rewards->addChild(cell);
    }
    AlignUtil::fit(LayoutManager::askRectangle(parts.key("rewards")), _rewards.get(),
                   {.shrinkOnly = false, .maxScale = 1.7});
    _rewards->setTouchable(false);
}

void ChestRewardPanel::onResize()
{
    _tapArea->setWidth(AlignUtil::STAGE_WIDTH);
    _tapArea->setHeight(AlignUtil::STAGE_HEIGHT);
    const Rect size = LayoutManager::askRectangle(std::string(LAYOUT) + ".panel");
    const double scale = std::min({1.0, AlignUtil::STAGE_WIDTH / size.width, AlignUtil::STAGE_HEIGHT / size.height});
    _content->setScale(scale);
    _content->setPosition(AlignUtil::screenCenter() - Point{size.width, size.height} * (scale / 2));
}

// ---- closed

void ChestRewardPanel::flyIn()
{
    transition.open.reset(); // it was seen until now
    DisplayObject& origin = *chestOnMap();
    const Rect from = origin.bounds(origin.root()), own = _chest->ownBounds();
    const Point corner = _content->fromGlobal({from.x, from.y});
    const double scale = from.width / own.width / _content->scaleX();
    _origin = &origin;
    origin.setVisible(false);
    _rays->setVisible(false);
    _txtHint->setVisible(false);
    tweenFrom(*_chest, 0.4, {.x = corner.x, .y = corner.y, .scale = scale}).then(&ChestRewardPanel::waitForTap);
    SoundsManager::current().playSound("moveToChest");
}

void ChestRewardPanel::waitForTap()
{
    for (DisplayObject* shown : std::initializer_list<DisplayObject*>{_rays.get(), _txtHint.get()})
        if (!shown->isVisible()) {
            shown->setVisible(true);
            tweenFrom(*shown, 0.25, {.alpha = 0});
        }
    _tapArea->setTouchable(true);
}

/// Back from another program the player finds the chest closed.
void ChestRewardPanel::startOver()
{
    if (!isTouchable()) // it was claimed
        return;
    for (const Ref<DisplayObject>& child : std::vector(children()))
        child->dispose();
    build();
    waitForTap();
}

// ---- open

void ChestRewardPanel::open()
{
    _tapArea->setTouchable(false);
    DisplayUtil::fade(*_txtHint);
    _chest->addListener<ClipEvent>(ClipEvent::named("opened"), *_chest, [this](const ClipEvent&) { onChestOpened(); });
    _chest->addListener<ClipEvent>(ClipEvent::COMPLETE, *_chest, [this](const ClipEvent&) { onChestOpened(); });
    _chest->playFrom(1);
    _banner->setVisible(true);
    tweenFrom(*_banner, 0.3, {.y = -AlignUtil::STAGE_HEIGHT}, Ease::backOut).after(0.1);
}

/// Its lid goes up. A clip that does not tell that has opened when it ends.
void ChestRewardPanel::onChestOpened()
{
    if (_claimButton->isVisible())
        return;
    constexpr double LID = 0.2; // seconds until there is room for what comes out
    SoundsManager::current().playSound("treasureReward");
    const Point middle = _chest->bounds().center();
    _rewards->setVisible(true);
    tweenFrom(*_rewards, 0.4, {.x = middle.x, .y = middle.y, .scale = 0}, Ease::backOut).after(LID);
    _claimButton->setVisible(true);
    const Point below = _content->fromGlobal({0, AlignUtil::STAGE_HEIGHT});
    tweenFrom(*_claimButton, 0.3, {.y = below.y}, Ease::backOut).after(LID + 0.2);
}

/// Whoever leaves it unclaimed finds it on the map again.
void ChestRewardPanel::dispose()
{
    if (_origin && isTouchable())
        _origin->setVisible(true);
    Panel::dispose();
}

void ChestRewardPanel::onClaim()
{
    setTouchable(false);
    close();
    claim();
    ClaimFlight::begin(*_rewards);
    PopUpManager::current().removeBackgroundScreenForced();
}
