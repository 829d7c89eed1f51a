/*
 * Leads the player from a closed chest to its claimed contents, with _state going from WAITING
 * through OPENING and OPEN to CLAIMED. A tap calls openChest(), the chest's clip reports back to
 * onChestOpened(), and the claim button calls onClaim(), which closes the panel and hands over to
 * the callback from the init data. createViews() can rebuild everything from _state and _init
 * alone, which is why a resize or a return to the app only has to set the state and call it again.
 */
#include "view/panels/events/LiveOpsRewardPanel.h"

#include "events/GameEvent.h"
#include "events/PanelEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/SoundsManager.h"
#include "model/LiveOpsModel.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "view/components/ClaimFlight.h"
#include "view/components/LiveOpReward.h"
#include "view/panels/events/ExampleEvents.h"

namespace {

constexpr double CHEST_FLIGHT_TIME = 0.4, INFO_FADE_IN_TIME = 0.25, INFO_FADE_OUT_TIME = 0.3;
constexpr double REWARDS_SLIDE_TIME = 0.3, REWARDS_GROW_DURATION = 0.4;
constexpr double REWARDS_DELAY = 0.2; // seconds until the lid no longer covers the rewards
constexpr double REWARD_GAP = 10;
constexpr double BOOSTER_TO_LIGHT_SIZE_RATIO = 0.6;
constexpr double LIVES_AND_ENERGY_ICON_SCALE = 0.75, MAX_COINS_SCALE = 0.8;

void openExampleChest()
{
    // The panel must be open by now, because the result of getPanel() is used at once.
    PopUpManager::current().getPanel<LiveOpsRewardPanel>()->openChest();
}

const EventsMap::Route<LiveOpsRewardPanel> route{
    OpenPanelEvent::LIVE_OPS_REWARD_PANEL,
    {{"closed", ExampleEvents::chestReward()}, {"open", ExampleEvents::chestReward(), {}, openExampleChest, 4}}};

} // namespace

LiveOpsRewardPanel::LiveOpsRewardPanel()
{
    offsets = Point();
}

void LiveOpsRewardPanel::createChildren()
{
    // Has to be set before animateChestFromMap(), which removes the opening part of this
    // transition again.
    transition = PopUpManager::panelFade();
    _init = initObj.as<LiveOpRewardInit>();
    LiveOpsModel::current().currentChestLevelId = -1; // the map doesn't have to offer this chest any more
    // The views must exist first, since the flight from the map moves _chest and fades in
    // _txtInfo.
    createViews();
    if (_init.mapChest)
        animateChestFromMap();
    listen(*this, PanelEvent::ON_OPEN_TRANSITION_START, &LiveOpsRewardPanel::onOpenTransitionStart);
    listen(*dispatcher, GameEvent::GAME_ACTIVATED, &LiveOpsRewardPanel::resetToClosedChest);
    announceContentReady();
}

/// The layout has a fixed size, so its container is centered on the stage.
void LiveOpsRewardPanel::createViews()
{
    // The loop runs over a copy of the list, so that disposing a child can't disturb it.
    for (const Ref<DisplayObject>& child : std::vector(children()))
        child->dispose();
    const bool isWide = Context::isLandscape();
    const std::string layout = isWide ? "LiveOpsRewardPanel" : "LiveOpsRewardPanel_Portrait";
    const Point size = LayoutManager::getDefaultLayoutSize(isWide);
    _content = addChild(make<Container>());
    // On a stage 1000 wide, a layout 800 wide starts at x = 100. Positions on the stage therefore
    // have to be converted before they are used inside _content.
    _content->setPosition((AlignUtil::STAGE_WIDTH - size.x) / 2, (AlignUtil::STAGE_HEIGHT - size.y) / 2);
    const LayoutParts parts(*_content, layout);
    const LangManager& texts = LangManager::current();
    _banner = parts.image("reward", "reward");
    _chest = _content->addChild(AssetsManager::current().createClipOrEmpty(_init.clip, _init.bundle));
    LayoutManager::apply(_chest.get(), parts.key("chest"));
    // Only the sign changes, so the size from the layout is kept. animateChestFromMap() looks at
    // this sign again.
    if (_init.isMirrored)
        _chest->setScaleX(-_chest->scaleX());
    _chest->setLooping(false);
    createRewards(layout);
    _txtInfo = parts.text("txtInfo", texts.getLang("panel_treasure_reward_info"));
    _claimButton =
        parts.button("claimButton", "panels/playButton", texts.getLang("button_claim"), [this] { onClaim(); });
    _claimButton->addShadow();
    // Covers the whole stage, so that a tap anywhere opens the chest. It is invisible but lies
    // above the claim button, so it must not be touchable once the chest is open.
    _touchArea =
        addChild(make<Quad>(AlignUtil::STAGE_WIDTH, AlignUtil::STAGE_HEIGHT, PopUpManager::BACKGROUND_SCREEN_COLOR));
    _touchArea->setAlpha(0);
    DisplayUtil::addTouchAction(*_touchArea, {.onPress = [this](Point) { openChest(); }, .noCanDo = true});

    // Relies on the order of the values in State: OPEN and CLAIMED show the rewards, WAITING and
    // OPENING don't.
    const bool isOpen = _state >= OPEN;
    for (const Ref<DisplayObject>& view : std::initializer_list<Ref<DisplayObject>>{_banner, _rewards, _claimButton})
        view->setVisible(isOpen);
    _txtInfo->setVisible(_state == WAITING);
    _touchArea->setTouchable(_state == WAITING);
    // A new clip has not played yet, so in the later states it jumps to its last frame, where the
    // chest is open.
    if (_state != WAITING)
        _chest->jumpAndStop(_chest->frameCount());
}

void LiveOpsRewardPanel::createRewards(const std::string& layout)
{
    _rewards = _content->addChild(make<Group>(Group::HORIZONTAL_LAYOUT, REWARD_GAP));
    for (const LiveOpReward& reward : LiveOpReward::all(_init.rewards)) {
        const Ref<Container> cell = make<Container>();
        const Ref<Image> shine = cell->addChild(make<Image>(AssetsManager::current().getTexture("shineSupport")));
        const Ref<Image> icon = cell->addChild(make<Image>(AssetsManager::current().getTexture(reward.icon)));
        if (reward.kind == LiveOpReward::BOOSTER)
            AlignUtil::fit(shine, icon.get(), {.differencePercentage = BOOSTER_TO_LIGHT_SIZE_RATIO});
        else if (reward.kind == LiveOpReward::COINS)
            AlignUtil::fit(shine, icon.get(), {.shrinkOnly = false, .maxScale = MAX_COINS_SCALE, .offsets = {0, 2}});
        else {
            icon->setScale(LIVES_AND_ENERGY_ICON_SCALE);
            AlignUtil::centerMiddle(shine, icon.get());
        }
        LayoutParts(*cell, "EglBar").text("txtReward", reward.amount);
        _rewards->addChild(cell);
    }
    // Comes after the loop, because the size of the group depends on all its cells.
    AlignUtil::fit(LayoutManager::askRectangle(layout + ".rewards"), _rewards.get(), {.shrinkOnly = false});
}

/// The chest flies here from its position on the map.
void LiveOpsRewardPanel::animateChestFromMap()
{
    transition.open.reset(); // no fade, since the player has just seen the chest on the map
    SoundsManager::current().playSound("moveToChest");
    const DisplayObject& chest = *_init.mapChest.get();
    // Taken relative to nullptr, which gives the place on the stage, because the map's chest and
    // _chest have different parents. fromGlobal() then converts the point for _content.
    const Matrix place = chest.matrixTo(nullptr);
    _init.mapChest->setVisible(false);
    const Point start = _content->fromGlobal({place.tx, place.ty});
    // The flight starts with the size of the map's chest but keeps the direction of _chest: with a
    // scaleX of -1 here and 0.5 on the map it starts at -0.5, so a mirrored chest doesn't turn
    // over on its way. Using the matrix's a and d as scales is right as long as the chest on the
    // map isn't rotated.
    tweenFrom(*_chest, CHEST_FLIGHT_TIME,
              {.x = start.x,
               .y = start.y,
               .scaleX = _chest->scaleX() < 0 ? -std::abs(place.a) : std::abs(place.a),
               .scaleY = std::abs(place.d)});
    // Taps count only after the flight and the fade, 0.4 + 0.25 = 0.65 seconds. The state is
    // checked again then, because openChest() is public and may have been called in the meantime.
    _touchArea->setTouchable(false);
    tweenFrom(*_txtInfo, INFO_FADE_IN_TIME, {.alpha = 0}).after(CHEST_FLIGHT_TIME).then([this] {
        _touchArea->setTouchable(_state == WAITING);
    });
}

void LiveOpsRewardPanel::onOpenTransitionStart()
{
    sounds = {"moveToChest", "closePanel"};
}

void LiveOpsRewardPanel::openChest()
{
    if (std::exchange(_state, OPENING) != WAITING)
        return;
    _touchArea->setTouchable(false);
    tween(*_txtInfo, INFO_FADE_OUT_TIME, {.alpha = 0});
    // Both listeners are added before the clip plays, so that neither event can be missed.
    listen(*_chest, ClipEvent::named("opened"), &LiveOpsRewardPanel::onChestOpened);
    listen(*_chest, ClipEvent::COMPLETE, &LiveOpsRewardPanel::onChestOpened);
    _chest->playFrom(1);
    // The start is given in the coordinates of _content. With _content at y = 50 and a banner 120
    // high it is -170, which is -120 on the stage, so the banner begins just above the top edge.
    slideIn(*_banner, 0.1, -_banner->height() - _content->y());
}

/// Called when the lid is open, or at the end of a clip that doesn't send "opened".
void LiveOpsRewardPanel::onChestOpened()
{
    // A clip may send both events. The sound and the animations start only for the one that finds
    // the state OPENING.
    if (std::exchange(_state, OPEN) != OPENING)
        return;
    SoundsManager::current().playSound("treasureReward");
    const Point chest = _chest->position();
    _rewards->setVisible(true);
    // The rewards and the chest have the same parent, so the chest's position can be used directly
    // as the point from which they grow.
    tweenFrom(*_rewards, REWARDS_GROW_DURATION, {.x = chest.x, .y = chest.y, .scale = 0}, Ease::backOut)
        .after(REWARDS_DELAY);
    // Starts at the bottom edge of the stage after 0.4 seconds. The rewards grow from 0.2 to 0.6
    // seconds, so they are halfway by then.
    slideIn(*_claimButton, REWARDS_DELAY + 0.2, AlignUtil::STAGE_HEIGHT - _content->y());
}

// Moves a hidden object from fromY to the place that the layout gave it. That place is read from
// the object itself, so a call during the slide would take a point on the way as the goal.
void LiveOpsRewardPanel::slideIn(DisplayObject& object, double delay, double fromY)
{
    const double y = object.y();
    object.setY(fromY);
    object.setVisible(true);
    tween(object, REWARDS_SLIDE_TIME, {.y = y}, Ease::backOut).after(delay);
}

/// Called when the player taps "Claim". The event's map only goes on after the panel has closed.
void LiveOpsRewardPanel::onClaim()
{
    if (std::exchange(_state, CLAIMED) != OPEN)
        return;
    setTouchable(false);
    const double flight = ClaimFlight::animateCoinsAndLivesToBars(*_rewards);
    LiveOpsModel::removeUnopenedChest();
    // The lambda holds its own copies and not the panel, since it runs when the panel closes.
    close([then = _init.callback, flight] {
        if (then)
            then(flight);
    });
    PopUpManager::current().removeBackgroundScreenForced();
}

/// The position depends on the size of the new content, so it is calculated again.
void LiveOpsRewardPanel::onResize()
{
    // The new clip isn't played and has no listeners, so onChestOpened() would never be called for
    // it. The opening is therefore treated as finished, and createViews() shows the rewards at
    // once.
    if (_state == OPENING)
        _state = OPEN;
    createViews();
    PopUpManager::current().positionPanel(*this);
}

/// When the player comes back from another app, the chest is closed again.
void LiveOpsRewardPanel::resetToClosedChest()
{
    // After the claim the chest must stay open. Before it nothing is lost, because the callback is
    // only called from onClaim().
    if (_state == CLAIMED)
        return;
    _state = WAITING;
    createViews();
}
