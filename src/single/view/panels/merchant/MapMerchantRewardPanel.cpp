/*
 * Plays the scene in which a won parcel reaches the merchant's table, is opened and gives its
 * contents. The views start invisible, then the panel asks the map for the parcel's place by
 * event; either the answer starts a flight or a timer puts the parcel straight on the table, and
 * both ways end in onParcelLanded(). Only then does a tap count: openParcel() stops the idle hops
 * and schedules the opening and the reward. The button or a timer then closes the panel. `_parcel`
 * shows whether the parcel has been created, `_canOpenParcel` whether it may be opened.
 */
#include "view/panels/merchant/MapMerchantRewardPanel.h"

#include "controller/AutoPopController.h"
#include "events/MapEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/PopUpManager.h"
#include "managers/SoundsManager.h"
#include "model/Awards.h"
#include "model/EndGameLoopModel.h"
#include "model/MapMerchantModel.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "tween/Tweens.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "utils/MathUtil.h"
#include "view/components/ClaimFlight.h"
#include "view/components/RewardRow.h"
#include "view/panels/merchant/MerchantExample.h"

namespace {

constexpr double PARCEL_SCALE = 1.5;
constexpr double MAP_OVERLAY_ALPHA = 0.75, TABLE_OVERLAY_ALPHA = 0.5;
constexpr int MERCHANT_WAITING_FRAME = 25; // the frame of the merchant's clip in which he leans over the parcel
// Height and middle of all views together, and how far they are moved down at most on a tall screen.
constexpr double CONTENT_HEIGHT = 1010, CONTENT_CENTER_Y = -195, MAX_CONTENT_OFFSET_Y = 60;
constexpr double MAX_REWARD_ROW_SCALE = 1.4;

void playSound(const char* sound)
{
    SoundsManager::current().playSound(sound);
}

/// Example state for `./play --open`: opens the parcel after it has landed.
void openExampleParcel()
{
    // Deriving from Owner makes `later` callable from here, and being static keeps the owner alive
    // until the delayed call runs.
    static struct Finger : Owner {
        using Owner::later;
    } finger;
    finger.later(3, [] {
        if (auto* panel = PopUpManager::current().getPanel<MapMerchantRewardPanel>())
            panel->openParcel();
    });
}

// The example event starts after level 20 and has parcels at its levels 3, 6 and 9, so levels 23
// and 26 are the ones that bring the first and the second parcel.
const EventsMap::Route<MapMerchantRewardPanel> route{
    OpenPanelEvent::MAP_MERCHANT_REWARD_PANEL,
    {{"closed", {23}, [] { MerchantExample::startAfterWonLevels(3); }, {}, 4},
     {"open", {26}, [] { MerchantExample::startAfterWonLevels(6); }, openExampleParcel, 6}},
    {.transition = PopUpManager::panelNoSlide}};

} // namespace

MapMerchantRewardPanel::MapMerchantRewardPanel()
{
    offsets = Point();
}

void MapMerchantRewardPanel::createChildren()
{
    const MapMerchantModel& merchant = MapMerchantModel::current();
    _levelNo = initObj.as<LevelInit>().levelNo;
    _parcelIndex = merchant.isLevelHasReward(_levelNo);
    // Index 0 means that the level has no parcel. The base class's close() is called directly,
    // because the override would also land coins and compare the index with the last parcel's.
    if (_parcelIndex == 0)
        return Panel::close();
    _reward = merchant.getReward(_parcelIndex).value_or(RewardVO());
    centerOnScreen = false;      // the panel fills the stage
    sounds = {"", "closePanel"}; // no sound for the opening, since only the parcel is visible at first
    createContent();
    // The listener is in place before the request is scheduled, so the map's answer can't be
    // missed.
    listen(*dispatcher, MerchantEvent::REWARD_ANIMATION_POS, &MapMerchantRewardPanel::onParcelPositionReceived);
    later(Context::config()["MERCHANT_REWARD_BOX_TO_FOCUS_DELAY"].number(),
          &MapMerchantRewardPanel::requestParcelPosition);
    announceContentReady();
    PopUpManager::current().transparentBackgroundScreen();
}

/// All views are created invisible: until the parcel has landed, only the map can be seen.
void MapMerchantRewardPanel::createContent()
{
    _mapOverlay = addChild(make<Quad>(1, 1, 0));
    _content = addChild(make<Container>());
    const LayoutParts parts(*_content, "MapMerchantRewardPanel");
    _rays = parts.image("rays", "panels/merchantRays");
    _merchant = _content->addChild(AssetsManager::current().createClipOrEmpty("MerchentRewardCat", "Merchant"));
    _table = parts.image("merchantTable", "panels/merchantTable");
    _table->setScaleY(_table->scaleX());
    _title = parts.image("topLabel", "reward");
    _txtTapHint = parts.text("txt", LangManager::current().getLang("merchant_reward_panel_tap"));
    // The table must exist by now, since the landing position is computed from its bounds;
    // updateLayout() needs it as well.
    _merchant->setPosition(parcelLandingPosition());
    _merchant->setLooping(false);
    _merchant->jumpAndStop(MERCHANT_WAITING_FRAME);
    _content->setAlpha(0);
    _mapOverlay->setAlpha(0);
    updateLayout();
    DisplayUtil::addTouchAction(*this, {.onRelease = [this](Point) { openParcel(); }, .noCanDo = true});
}

void MapMerchantRewardPanel::onResize()
{
    updateLayout();
}

void MapMerchantRewardPanel::updateLayout()
{
    const Point stage = AlignUtil::screenSize();
    // The table's overlay and the front container stay null until showReward(), hence the checks
    // in both loops.
    for (const Ref<Quad>& veil : {_mapOverlay, _tableOverlay})
        if (veil) {
            veil->setWidth(stage.x);
            veil->setHeight(stage.y);
        }
    // Low stages shrink the content and tall ones only move it down. A height of 808 gives scale
    // 0.8 and no shift; 1190 gives scale 1 and a shift of 180 / 6 = 30, so y is 595 + 195 + 30 =
    // 820. From 1370 on, the shift stays at 60.
    const double scale = std::min(1.0, stage.y / CONTENT_HEIGHT);
    const double lowered = std::clamp((stage.y - CONTENT_HEIGHT * scale) / 6, 0.0, MAX_CONTENT_OFFSET_Y);
    const double middle = _table->bounds().center().x;
    for (const Ref<Container>& layer : {_content, _frontContent})
        if (layer) {
            layer->setScale(scale);
            layer->setPosition(stage.x / 2 - middle * scale, stage.y / 2 - CONTENT_CENTER_Y * scale + lowered);
        }
}

/// Where the parcel lands: the middle of the table's upper edge.
Point MapMerchantRewardPanel::parcelLandingPosition() const
{
    const Rect table = _table->bounds();
    return {table.center().x, table.y};
}

/// Asks the map for the parcel. If the map doesn't answer in time, the parcel appears on the table.
void MapMerchantRewardPanel::requestParcelPosition()
{
    dispatcher->send(MapEvent::SET_FOCUS_AND_RUN_FUNCTION);
    // The fallback timer is set before the request goes out, so that even an answer that arrives
    // during send() finds it and cancels it.
    later(Context::config()["MERCHANT_REWARD_BOX_TO_FLY_DELAY"].number() + 1, &MapMerchantRewardPanel::showParcel);
    dispatcher->send(MerchantEvent::REWARD_ANIMATION, {.levelNo = _levelNo});
}

// Adds the parcel to the panel itself and not to `_content`, whose alpha is still 0 while the
// parcel flies.
void MapMerchantRewardPanel::createParcel()
{
    cancelLater(&MapMerchantRewardPanel::showParcel);
    _parcel =
        addChild(AssetsManager::current().createClipOrEmpty("giftBox" + std::to_string(_parcelIndex), "Merchant"));
    _parcel->setLooping(false);
    _parcel->jumpAndStop(1);
}

void MapMerchantRewardPanel::onParcelPositionReceived(const MerchantEvent& event)
{
    // The parcel is already there if the fallback was faster or an earlier answer came, and a
    // second one must not be created.
    if (_parcel)
        return;
    createParcel();
    const Rect own = _parcel->localBounds();
    // The parcel starts exactly as wide as on the map, with size.x taken as the right edge: from
    // 100 to 160 with a clip 120 wide, the scale is 0.5.
    const double scale = (event.size.x - event.pos.x) / own.width;
    _parcel->setScale(scale);
    // The clip's origin need not be its upper left corner, so the scaled offset is subtracted.
    // With own.x = -60 and scale 0.5, pos.x = 100 puts the origin at 130.
    _parcel->setPosition(event.pos - Point{own.x, own.y} * scale);
    // The flight runs in the panel's coordinates, so the landing point and the final scale are
    // converted from those of `_content`. This way the parcel doesn't jump when onParcelLanded()
    // moves it there.
    const Point target = _content->matrix() * parcelLandingPosition();
    tween(*_parcel, 0.5, {.x = target.x, .y = target.y, .scale = PARCEL_SCALE * _content->scaleX()}, Ease::cubicInOut)
        .after(0.4)
        .atStart([] { playSound("moveToChest"); })
        .then(&MapMerchantRewardPanel::onParcelLanded);
}

void MapMerchantRewardPanel::showParcel()
{
    if (_parcel)
        return;
    createParcel();
    onParcelLanded();
}

void MapMerchantRewardPanel::onParcelLanded()
{
    _shadow = _content->addChild(AssetsManager::current().createClipOrEmpty("giftBoxShadow", "Merchant"));
    _shadow->setLooping(false);
    _shadow->jumpAndStop(1);
    // Moves the parcel from the panel into `_content`, in front of its shadow. Its position and
    // scale are set anew below because they now count in the layout's coordinates, and from here
    // on it follows updateLayout().
    _content->addChild(_parcel);
    for (const Ref<Clip>& clip : {_shadow, _parcel}) {
        clip->setScale(PARCEL_SCALE);
        clip->setPosition(parcelLandingPosition());
    }
    // The container becomes visible at once and its children fade in one by one instead. The
    // parcel is left out, as it would otherwise vanish after its flight.
    _content->setAlpha(1);
    for (const Ref<DisplayObject>& child : _content->children())
        if (child.get() != _parcel.get())
            tweenFrom(*child, 0.5, {.alpha = 0});
    tween(*_mapOverlay, 0.5, {.alpha = MAP_OVERLAY_ALPHA});
    _canOpenParcel = true;
    scheduleParcelHop(0);
}

/// A closed parcel hops from time to time.
void MapMerchantRewardPanel::scheduleParcelHop(double pause)
{
    const auto range = fromValue<std::vector<double>>(Context::config()["MERCHANT_GIFTBOX_IDLE_DELAY"]);
    later(MathUtil::randomNumberFromRange(range) + pause, &MapMerchantRewardPanel::hopParcel);
}

// Two jumps, 25 and then 15 high, take 0.6 seconds together. The shadow narrows and widens again
// with the first one only.
void MapMerchantRewardPanel::hopParcel()
{
    const double rest = parcelLandingPosition().y, lean = MathUtil::degreesToRadians(5);
    playSound("merchantReward");
    timeline()
        .add(tween(*_parcel, 0.2, {.y = rest - 25, .rotation = lean}))
        .add(tween(*_parcel, 0.2, {.y = rest, .rotation = 0}, Ease::quadIn))
        .add(tween(*_parcel, 0.1, {.y = rest - 15}))
        .add(tween(*_parcel, 0.1, {.y = rest}, Ease::quadIn));
    timeline()
        .add(tween(*_shadow, 0.2, {.scaleX = 0.7, .rotation = lean}))
        .add(tween(*_shadow, 0.2, {.scaleX = PARCEL_SCALE, .rotation = 0}));
    scheduleParcelHop(0.3);
}

void MapMerchantRewardPanel::openParcel()
{
    // Taps are received from createContent() on, so this ignores those before the landing as well
    // as a second one.
    if (!std::exchange(_canOpenParcel, false))
        return;
    cancelLater(&MapMerchantRewardPanel::hopParcel);
    // The tap may come in the middle of a hop, so both clips are put back to their resting state
    // before the opening plays.
    for (const Ref<Clip>& clip : {_parcel, _shadow}) {
        Tweens::current().stop(*clip);
        clip->setPosition(parcelLandingPosition());
        clip->setRotation(0);
        clip->setScale(PARCEL_SCALE);
    }
    DisplayUtil::clearTouchActions(*this);
    playSound("treasureReward");
    _merchant->setFrameRate(50);
    _merchant->play();
    DisplayUtil::fade(*_txtTapHint, 0.6, false);
    later(0.2, &MapMerchantRewardPanel::playParcelOpening);
    later(0.6, &MapMerchantRewardPanel::showReward);
}

void MapMerchantRewardPanel::playParcelOpening()
{
    playSound("merchantGiftOpen");
    _parcel->playFrom(1);
    _shadow->playFrom(1);
}

void MapMerchantRewardPanel::showReward()
{
    // dispose() makes this call too, so after an opened parcel it happens twice. The row below is
    // built from `_reward`, which was fetched in createChildren().
    MapMerchantModel::current().onGetReward();
    const double tapPlace = _txtTapHint->y();
    _tableOverlay = addChild(make<Quad>(1, 1, 0));
    _frontContent = addChild(make<Container>());
    // The new overlay is still 1 by 1 and the new container has no place yet. Both need the layout
    // before parts move over from `_content`, or those parts would jump.
    updateLayout();
    _tableOverlay->setAlpha(TABLE_OVERLAY_ALPHA);
    tweenFrom(*_tableOverlay, 0.5, {.alpha = 0});
    // These parts move in front of the dark overlay, from back to front in this order, while the
    // table and the merchant stay behind it.
    for (DisplayObject* part :
         std::initializer_list<DisplayObject*>{_rays.get(), _title.get(), _shadow.get(), _parcel.get()})
        _frontContent->addChild(Ref<DisplayObject>(part));

    const Ref<RewardRow> row = _frontContent->addChild(make<RewardRow>(_reward));
    // A row without width would cause a division by zero. With a title 420 wide, a row of 600 is
    // scaled to 0.7, and one of 200 to 1.4 instead of 2.1.
    if (const double width = row->width(); width > 0)
        row->setScale(std::min(MAX_REWARD_ROW_SCALE, _title->width() / width));
    AlignUtil::centerMiddle(_rays, row.get());
    tweenFrom(*row, 0.5, {.x = parcelLandingPosition().x - 50, .y = parcelLandingPosition().y - 150, .scale = 0},
              Ease::backOut)
        .after(0.1);

    const LayoutParts parts(*_frontContent, "EglBar");
    const Ref<Button> claim = parts.button("continueButton", "panels/playButton",
                                           LangManager::current().getLang("button_claim"), [this] { close(); });
    claim->addShadow();
    // The button takes the place of the tap hint, 30 higher. The hint's y from `_content` fits
    // here because both containers share the same coordinates.
    claim->setPosition(parcelLandingPosition().x - claim->width() / 2, tapPlace - 30);
    tweenFrom(*claim, 0.5, {.y = AlignUtil::STAGE_HEIGHT}, Ease::backOut).after(0.3);
    _autoClaimDelay = later(EndGameLoopModel::current().autoCloseTime(), [this] { close(); });
}

void MapMerchantRewardPanel::close(std::function<void()> onClose)
{
    // The button and the timer can both call this, but the coins may be paid out and the win panel
    // requested only once.
    if (std::exchange(_isClosed, true))
        return;
    _autoClaimDelay.cancel();
    double flight = 0;
    if (_frontContent)
        flight = ClaimFlight::animateCoinsAndLivesToBars(*_frontContent);
    else
        Awards::landAllCoinsAndLives();
    // After the last parcel the win panel follows, delayed until the coins have flown. The lambda
    // copies the dispatcher rather than `this`, since the panel may be gone by then.
    if (_parcelIndex == MapMerchantModel::current().totalRewards())
        AutoPopController::current().showFirstAfterDelay(
            flight, [bus = dispatcher] { bus->send(OpenPanelEvent::MAP_MERCHANT_WIN); });
    Panel::close(std::move(onClose));
}

/// The player gets the contents even if he has not opened the parcel.
void MapMerchantRewardPanel::dispose()
{
    // A repeated dispose() must not collect again, and the model may already be gone when the
    // panel is torn down.
    if (!isDisposed() && MapMerchantModel::exists())
        MapMerchantModel::current().onGetReward();
    Panel::dispose();
}
