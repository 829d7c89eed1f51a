/*
 * Turns game events into the state of a house's bar: the start of an attempt sets the stage count,
 * the markers and the key icon, which the later handlers rely on. Matches and score updates then
 * recompute the progress from the models instead of adding to it, so an undone match moves the bar
 * back. A successful end fills the bar and sends the key to the middle of the screen. The final
 * animation is a separate chain, in which a clip fades in and its named events start the coin
 * count and the end of the sequence.
 */
#include "view/bars/TimeLeftBar.h"

#include "display/GlowFilter.h"
#include "events/ScoreEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LayersManager.h"
#include "managers/SoundsManager.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "systems/board/BoardUtils.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "view/components/KeyIcon.h"

namespace {

// The bar has its own scale from 0 to 300, so one, two or three stages end at whole values: 300,
// 150 and 300, or 100, 200 and 300.
constexpr double FULL_BAR_PROGRESS = 300;
constexpr int COMPLETE_PERCENT = 100;
constexpr Color WON_KEY_GLOW_COLOR = 0xffff81;
// Frames of the clip "PoiKeyWin" between which the coins are counted.
constexpr int COIN_COUNT_START_FRAME = 70, COIN_COUNT_END_FRAME = 114;

/// How far the bar is filled during a stage: `from`, just behind the stage's marker, and `perPercent` more for each
/// percent of the board that is cleared.
struct StageProgress {
    // Both values are in units of the bar's scale. With two stages, the first one runs from 32 to
    // floor(32 + 99 * 1.15) = 145 at 99 percent, and `showProgress` then sets 150 at 100 percent.
    // The second stage continues at 179, beyond its marker.
    double from, perPercent;
};
// The first index is the number of stages - 1, the second one the stage.
constexpr StageProgress PROGRESS_BY_STAGE_COUNT[][3] = {
    {{32, 2.62}}, {{32, 1.15}, {179, 1.15}}, {{32, 0.59}, {122, 0.62}, {220, 0.75}}};

Ref<Texture> getTexture(const std::string& name)
{
    return AssetsManager::current().getTexture(name);
}

} // namespace

TimeLeftBar::TimeLeftBar(EventSender& dispatcher)
    : CountdownBar(dispatcher, "TimeLeftBar"),
      _houseProgress(
          addChild(make<LinearProgress>(getTexture("bars/timeLeftBarBg"), getTexture("bars/timeLeftBarProgress"),
                                        LayoutManager::askPoint("TimeLeftBar.progressBar"), true))),
      _timerSupport(addChild(make<Image>(getTexture("bars/poiTimerSupport")))),
      _infinityIcon(addChild(make<Image>(getTexture("bars/poiGameInfinityIcon"))))
{
    LayoutManager::apply(_houseProgress.get(), "TimeLeftBar.bar");
    _houseProgress->name = "wayThroughHouse";
    _houseProgress->setTouchable(false);
    _houseProgress->setLimits(0, FULL_BAR_PROGRESS);
    LayoutManager::apply(_timerSupport.get(), "TimeLeftBar.timerSupport");
    _timerSupport->setTouchable(false);
    LayoutManager::apply(_infinityIcon.get(), "TimeLeftBar.infinityIcon");
    txtTime = addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle("TimeLeftBar.txtTimeLeft")));
    for (size_t i = 0; i < _stageMarkers.size(); ++i) {
        const std::string stage = std::to_string(i + 1);
        // The binding is a reference, so the assignments below fill the array element itself.
        auto& [view, picture, number] = _stageMarkers[i];
        view = addChild(make<Container>());
        view->name = "marker" + stage;
        view->setTouchable(false);
        picture = view->addChild(make<Image>(getTexture("bars/timeBarPosition")));
        // The number is a child of the marker's container, so its layout position is relative to
        // the marker and it moves along when `updateStageMarkers` places the container.
        number = view->addChild(
            DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle("TimeLeftBar.pos" + stage + "Label")));
        number->setText(stage);
    }
}

void TimeLeftBar::dispose()
{
    // The flying key is a child of a screen layer and not of this bar, so it has to be disposed
    // separately.
    if (_wonKey)
        _wonKey->dispose();
    CountdownBar::dispose();
}

Rect TimeLeftBar::asTutorialBubble() const
{
    // The rectangles are united in the bar's own coordinates and converted to the stage once at
    // the end. Hidden markers are skipped, because the places of unused stages would widen the
    // result.
    Rect all = unite(_houseProgress->bounds(), _timerSupport->bounds());
    for (const StageMarker& marker : _stageMarkers)
        if (marker.view->isVisible())
            all = unite(all, marker.view->bounds());
    return matrixTo(nullptr).boundsOf(_keyIcon ? unite(all, _keyIcon->bounds()) : all);
}

void TimeLeftBar::setupListeners()
{
    CountdownBar::setupListeners();
    listen(dispatcher, GameEvent::START_GAME, &TimeLeftBar::onStartGame);
    listen(dispatcher, GameEvent::BOARD_INITED, &TimeLeftBar::onBoardInited);
    // A match can reach `showProgress` through both events. That does no harm, because the value
    // depends only on the current state of the models.
    listen(dispatcher, GameEvent::MAKE_PAIR, &TimeLeftBar::showProgress);
    listen(dispatcher, ScoreEvent::SCORE_UPDATE, &TimeLeftBar::showProgress); // also sent when a match is undone
    listen(dispatcher, GameEvent::END_GAME_CALLED, &TimeLeftBar::onEndGameCalled);
    listen(dispatcher, GameEvent::SHOW_FINAL_ANIMATION, &TimeLeftBar::onShowFinalAnimation);
}

void TimeLeftBar::onStartGame(const GameEvent::AttemptStart& event)
{
    resetCountdown();
    _houseProgress->setInitialValue(0);
    _infinityIcon->setVisible(isInfinityTime);
    const int poi = LevelsModel::current().getPoiLevel(event.level);
    updateStageMarkers(LevelsModel::current().getStageCount(poi));
    addKeyIcon(poi);
    updateTimeLeft();
}

/// Shows one marker for each stage and spreads them over the bar.
void TimeLeftBar::updateStageMarkers(int stages)
{
    // Keeps the count between 1 and 3, so that `_stageCount - 1` is a valid row of the progress
    // table and no marker beyond the array is needed. 0 becomes 1, and 5 becomes 3; a negative
    // number wraps to a huge unsigned one and also becomes 3.
    _stageCount = std::clamp<size_t>(static_cast<size_t>(stages), 1, _stageMarkers.size());
    for (size_t i = 0; i < _stageMarkers.size(); ++i) {
        const auto& [view, picture, number] = _stageMarkers[i];
        view->setVisible(i < _stageCount);
        const std::string defaultKey = "TimeLeftBar.pos" + std::to_string(i + 1);
        // A position for this exact number of stages takes precedence. The second of two markers
        // uses "TimeLeftBar.pos2Of2" if the layout has it, otherwise "TimeLeftBar.pos2".
        const std::string keyForCount = defaultKey + "Of" + std::to_string(_stageCount);
        LayoutManager::position(view.get(), LayoutManager::has(keyForCount) ? keyForCount : defaultKey);
        // The first stage is current as soon as the attempt starts, so its marker is not greyed
        // out.
        if (i == 0)
            continue;
        DisplayUtil::greyOut(*picture);
        DisplayUtil::greyOut(*number);
    }
}

/// The key is dark and glows until the player has won it.
void TimeLeftBar::addKeyIcon(int poi)
{
    // Each start of an attempt adds a new icon. The old one must go first, as it may show another
    // house's key or have been faded out by a win.
    if (_keyIcon)
        _keyIcon->dispose();
    const Ref<KeyIcon> key = addChild(make<KeyIcon>("TimeLeftBar.icon", "items/key" + std::to_string(poi)));
    key->setWon(false);
    _keyIcon = key;
    _keyIcon->setFilter(make<GlowFilter>(WON_KEY_GLOW_COLOR, 1, 4, 2));
}

void TimeLeftBar::onBoardInited(const GameEvent::BoardInited& event)
{
    // `order` counts from 1 and the markers from 0, so the second board brightens marker 1. The
    // clamp keeps unexpected orders within the visible markers: with two stages, order 4 also
    // gives marker 1.
    const auto stage = static_cast<size_t>(std::clamp(event.order - 1, 0, static_cast<int>(_stageCount) - 1));
    DisplayUtil::clearFilter(*_stageMarkers[stage].picture);
    DisplayUtil::clearFilter(*_stageMarkers[stage].number);
}

void TimeLeftBar::showProgress()
{
    // The stage counts from 0 and must be below `_stageCount`, because it is used directly as an
    // index into the table.
    const auto stage = static_cast<size_t>(GameModel::current().poiStage);
    const int percent = BoardUtils::current().completePercent();
    if (percent < COMPLETE_PERCENT) {
        const auto& [from, perPercent] = PROGRESS_BY_STAGE_COUNT[_stageCount - 1][stage];
        return _houseProgress->setValue(std::floor(from + percent * perPercent));
    }
    // A cleared board puts the bar exactly at the end of its stage, for example 300 * 2 / 3 = 200
    // after the second of three. Only the picture of the next marker lights up here; its number
    // follows when the next board is ready.
    _houseProgress->setValue(FULL_BAR_PROGRESS * static_cast<double>(stage + 1) / static_cast<double>(_stageCount));
    if (stage + 1 < _stageCount)
        DisplayUtil::clearFilter(*_stageMarkers[stage + 1].picture);
}

void TimeLeftBar::onEndGameCalled(const GameEvent::AttemptEnd& event)
{
    if (event.endType != GameModel::END_SUCCESS)
        return;
    _houseProgress->setValue(_houseProgress->maxValue());
    animateKeyToScreenCenter();
}

/// The won key leaves its dark icon and flies to the middle of the screen.
void TimeLeftBar::animateKeyToScreenCenter()
{
    // Without the splash clip the whole flight is left out, and the key's icon stays as it is.
    // This is checked before anything is added to the layer.
    const Ref<Clip> splash = AssetsManager::current().createBundleAnimation("PoiItemSplash", "GameAll");
    if (!splash || !_keyIcon)
        return;
    Container& layer = LayersManager::current().maxLayer();
    // The flying key has a different parent than the icon, so the icon's place is measured in
    // stage coordinates.
    const Rect iconBounds = _keyIcon->transformedBounds(_keyIcon->matrixTo(nullptr));
    const Ref<Image> key = _wonKey = layer.addChild(make<Image>(
        getTexture("items/key" + std::to_string(LevelsModel::current().getPoiLevel(GameModel::current().levelNo())))));
    AlignUtil::fit(iconBounds, key.get());
    // The pivot in the middle lets the key grow and shrink around its center and puts that center
    // on the flight's target.
    AlignUtil::pivotCenter(key.get());
    key->setAlpha(0);
    splash->setPosition(iconBounds.x, iconBounds.y);
    splash->setLooping(false);
    layer.addChild(splash);
    DisplayUtil::playAndDispose(*splash);

    // The two keys cross-fade from 0.25 to 0.55 seconds, so the copy is fully visible when its
    // flight starts at 0.55.
    tween(*key, 0.3, {.alpha = 1}).after(0.25);
    tween(*_keyIcon, 0.3, {.alpha = 0}).after(0.25);
    SoundsManager::current().playSound("poiWinItem");
    later(0.55, [] { SoundsManager::current().playSound("poiFlyItem"); });
    // The target scale is relative to the fitted size of the key. The flight ends at 0.55 + 0.95 =
    // 1.5 seconds; the key then rests for 0.98 seconds and shrinks for 0.4 before it is disposed.
    AlignUtil::flyBalisticPath(*this, *key, AlignUtil::screenCenter(),
                               {.scale = 1.6 * key->scaleX(), .duration = 0.95, .delay = 0.55, .curvatureFactor = 0.4})
        .then([this, key] { tween(*key, 0.4, {.scale = 0, .alpha = 0}).after(0.98).then([key] { key->dispose(); }); });
}

void TimeLeftBar::onShowFinalAnimation(const GameEvent::FinalAnimation& event)
{
    removeLevelEndClip();
    levelEndCallback = event.callBack;
    if (GameModel::current().coinAward() != 0)
        levelEndClip = AssetsManager::current().createBundleAnimation("PoiKeyWin", "GameAll");
    // Without an award no clip is created, and the bundle may also return none. The sequence then
    // has to finish right here, since no clip event would do it.
    if (!levelEndClip)
        return finishLevelEndAnimation();
    blockTouches();
    levelEndClip->setLooping(false);
    // The clip stands on its first frame during the fade-in. `playCoinsClip` attaches its
    // listeners before it starts playback, so that no event of the clip is missed.
    levelEndClip->jumpAndStop(1);
    LayersManager::current().addChild(levelEndClip, LayersManager::TOP_LAYER);
    txtAwardCoins =
        addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle("TimeLeftBar.txtAwardCoins")));
    txtAwardCoins->name = "txtAwardCoins";
    txtAwardCoins->setAlpha(0);
    tweenFrom(*levelEndClip, 0.3, {.alpha = 0}).then(&TimeLeftBar::playCoinsClip);
}

void TimeLeftBar::playCoinsClip()
{
    const auto onEvent = [this](std::string_view name, std::function<void()> action) {
        levelEndClip->addListener<ClipEvent>(ClipEvent::named(name), *this, [action](const ClipEvent&) { action(); });
    };
    onEvent("complete", [this] { finishLevelEndAnimation(); });
    onEvent("stop2", [this] { finishLevelEndAnimation(); });
    onEvent("stop1", [this] { animateCoinCount(); });
    onEvent("playSound_1", [] { SoundsManager::current().playSound("coinSplittingUp"); });
    onEvent("playSoundCoin", [] { SoundsManager::current().playSound("coinFly"); });
    levelEndClip->playFrom(1);
}

/// Shows the reward first and then counts the bonus for the remaining seconds. Without a bonus, the reward itself is
/// counted from 1 on.
void TimeLeftBar::animateCoinCount()
{
    const GameModel& game = GameModel::current();
    const int reward = game.coinAward(), bonus = game.coinsPerSec();
    // With a reward of 100 and a bonus of 20, the count starts at 100 and ends at 100 + (100 + 20
    // - 100) = 120. Without a bonus it starts at 1 and ends at 1 + (100 - 1) = 100.
    const int from = bonus > 0 ? reward : 1;
    showWonCoins(from);
    // With a bonus, the reward is visible while the seconds run down until frame 70. Otherwise the
    // text waits for that frame, so that the starting 1 does not stand there before the count
    // begins.
    tween(*txtAwardCoins, 0.3, {.alpha = 1}).after(bonus > 0 ? 0 : secondsUntilFrame(COIN_COUNT_START_FRAME));
    animateDuringClip(COIN_COUNT_START_FRAME, COIN_COUNT_END_FRAME,
                      [=, this](double part) { showWonCoins(from + (reward + bonus - from) * part); });
    if (bonus > 0)
        countSecondsDown(0, COIN_COUNT_START_FRAME);
}
