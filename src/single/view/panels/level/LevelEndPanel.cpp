/*
 * Shows the result of an attempt: stars, score, coins, goals and items, with a button to go on or
 * to try again. `createChildren` takes the result from `initObj`, and `createViews` builds
 * everything from it, so a change of orientation can throw the views away and build them anew. The
 * stars are animated once the panel has opened; `_shownStars` records them for a later rebuild.
 * Both buttons end in `close`, which behaves differently if a retry was requested.
 */
#include "view/panels/level/LevelEndPanel.h"

#include "controller/AutoPopController.h"
#include "controller/VoiceLines.h"
#include "events/MapEvent.h"
#include "events/PanelEvent.h"
#include "events/ProductEvent.h"
#include "managers/LangManager.h"
#include "managers/SoundsManager.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "model/LivesModel.h"
#include "services/EventsMap.h"
#include "services/FunnelController.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/LayoutManager.h"
#include "utils/LogUtil.h"
#include "utils/MathUtil.h"
#include "utils/StringUtil.h"
#include "view/components/HighScores.h"
#include "view/components/PossibleItem.h"
#include "view/panels/level/Goals.h"
#include "view/panels/level/LevelState.h"

namespace {

// The last level for which this panel reports funnel steps: statistics about how far new players get.
constexpr int LAST_LEVEL_WITH_REPORTED_END_PANEL = 50;

// The number of stars decides the outcome: 2 stars give a won attempt with a prize of 20, 0 stars
// a lost one without score or coins.
GameEndVO exampleAttemptEnd(const char* ending, int stars)
{
    const bool isWon = stars > 0;
    return {.levelNo = 7,
            .mode = LevelVO::NORMAL_LEVEL,
            .ending = ending,
            .completed = isWon,
            .score = isWon ? 2480 : 0,
            .stars = stars,
            .prize = 10 * stars,
            .taskResults = {{TaskVO::COLLECT_GOLDEN_TASK, isWon, 1}},
            .totalAwardCoinsNo = isWon ? 152 : 0};
}

const EventsMap::Route<LevelEndPanel> route{OpenPanelEvent::LEVEL_END_PANEL,
                                            {{"won", exampleAttemptEnd(GameModel::END_SUCCESS, 2)},
                                             {"perfect", exampleAttemptEnd(GameModel::END_SUCCESS, 3)},
                                             {"timeOut", exampleAttemptEnd(GameModel::END_TIMEOUT, 0)},
                                             {"movesOut", exampleAttemptEnd(GameModel::END_MOVESOUT, 0)}}};

} // namespace

void LevelEndPanel::createChildren()
{
    _gameEnd = initObj.as<GameEndVO>();
    // The texts, the mascot and the button follow the ending, not the `completed` field.
    _isWon = _gameEnd.ending == GameModel::END_SUCCESS;
    const LevelVO* level = LevelsModel::current().getLevel(_gameEnd.levelNo);
    if (!level) {
        LogUtil::log("There is no level", _gameEnd.levelNo);
        // The base method is called directly, since the override would send events for a level
        // that was not shown.
        return Panel::close();
    }
    reportFunnelStep(FunnelController::FUNNEL_END_LEVEL_PANEL_X_START);
    createViews(*level);
    listen(*this, PanelEvent::ON_OPEN_TRANSITION_COMPLETE, &LevelEndPanel::onPanelOpened);
    timer(10ms, &LevelEndPanel::announceContentReady);
}

void LevelEndPanel::onOrientationChange()
{
    const LevelVO* level = LevelsModel::current().getLevel(_gameEnd.levelNo);
    if (!level)
        return;
    // Iterates over a copy, because disposing a child changes the list of children.
    for (const Ref<DisplayObject>& child : std::vector(children()))
        child->dispose();
    createViews(*level);
}

void LevelEndPanel::createViews(const LevelVO& level)
{
    const LangManager& texts = LangManager::current();
    // Stored in a field, because `createBeach` and `animateStar` need the same layout later. It
    // must be set anew on each rebuild, since it depends on the orientation.
    _layoutKey = LayoutManager::keyForOrientation("LevelEndPanel");
    const LayoutParts parts(*this, _layoutKey);
    parts.add("highScores", make<HighScores>(_gameEnd.levelNo, [this] { close(); }));
    createCommonChildren(
        _layoutKey, texts.getLang(_isWon ? "panel_levelComplete_level" : "panel_levelFailed_level", _gameEnd.levelNo));
    createBeach(parts);
    const Ref<Image> picture = createPicture(parts);
    createCoins(parts);
    createStarsReward(parts);
    createDifficultyBadge(parts);
    const Ref<TextField> status = parts.text("txtStatus", texts.getLang(_isWon ? "panel_levelComplete_status_completed"
                                                                               : "panel_levelComplete_status_failed"));
    if (_gameEnd.totalAwardCoinsNo == 0) // no coins are shown beside the guide
        AlignUtil::center(status, picture.get());
    // Stars are drawn full up to `_shownStars`. After `onPanelOpened` has set it, a rebuild shows
    // the earned stars at once, without repeating the animation.
    for (int star = 1; star <= 3; ++star)
        parts.image("star" + std::to_string(star), star <= _shownStars ? "fullStar" : "panels/starHole");
    parts.text("txtScore", texts.getLang("panel_levelComplete_levelScore",
                                         StringUtil::addDigitSeparators(int64_t{_gameEnd.score})));
    createGoals(parts);
    createItems(parts, level);
    const Ref<Button> button = _isWon ? parts.button("tryAgainButton", "panels/playButton",
                                                     texts.getLang("button_continue"), [this] { close(); })
                                      : parts.button("tryAgainButton", "panels/playButton",
                                                     texts.getLang("button_tryAgain"), [this] { onTryAgain(); });
    button->addShadow();
}

/// The beach behind the guide. After a victory, its sky is higher and full of sun rays.
void LevelEndPanel::createBeach(const LayoutParts& parts)
{
    // In pixels of the beach's picture.
    constexpr Rect SAND_STRETCH_AREA{0, 456, 996, 216}, SKY_STRETCH_AREA{0, 52, 996, 6};
    // The rays are clipped by this width on each side, so they do not cover the border: a beach of
    // 300 by 200 leaves a window of 292 by 192.
    constexpr double BEACH_BORDER_WIDTH = 4;
    if (!_isWon)
        return void(parts.frame("beach", "chestPanelBg", SAND_STRETCH_AREA));
    const Ref<NineSlice> beach = parts.frame("sunnyBeach", "chestPanelBg", SKY_STRETCH_AREA);
    const Ref<Container> window = addChild(make<Container>());
    window->setClip(Rect{beach->x() + BEACH_BORDER_WIDTH, beach->y() + BEACH_BORDER_WIDTH,
                         beach->width() - 2 * BEACH_BORDER_WIDTH, beach->height() - 2 * BEACH_BORDER_WIDTH});
    LayoutParts(*window, _layoutKey).image("rays", "rays");
    // Each call puts its object directly above the background, so the beach must come second. The
    // order is then background, beach, rays and the rest; the other way round, the beach would
    // hide the rays.
    moveAboveBackground(*window);
    moveAboveBackground(*beach);
}

/// The guide of the level's map.
Ref<Image> LevelEndPanel::createPicture(const LayoutParts& parts)
{
    const int map = LevelsModel::current().getMap(_gameEnd.levelNo);
    // `createViews` uses the returned picture to centre the status text when there are no coins.
    const Ref<Image> picture = _isWon ? parts.mascot("mascotWon", "panels/levelCompletedPicture", map)
                                      : parts.mascot("mascotLose", "panels/levelFailedPicture", map);
    picture->setTouchable(false);
    return picture;
}

void LevelEndPanel::createCoins(const LayoutParts& parts)
{
    // A lost attempt usually ends here; `createViews` checks the same condition to place the
    // status text.
    if (_gameEnd.totalAwardCoinsNo == 0)
        return;
    parts.image("starSupport", "panels/starSupport");
    parts.image("coinChest", "panels/coinChest");
    const int coins = _gameEnd.totalAwardCoinsNo;
    // Exactly one coin needs the singular label.
    parts.text("txtCoins", "+" + LangManager::current().getLang(coins == 1 ? "label_coin" : "label_coins",
                                                                StringUtil::addDigitSeparators(int64_t{coins})));
}

/// Coins for stars that the player has not earned in this level before.
void LevelEndPanel::createStarsReward(const LayoutParts& parts)
{
    if (_gameEnd.prize == 0)
        return;
    parts.image("starsCoin", "bars/coin");
    parts.text("txtStarsPrize", "+" + StringUtil::addDigitSeparators(int64_t{_gameEnd.prize}));
}

/// The difficulty for which the level was played: easy, medium or hard.
void LevelEndPanel::createDifficultyBadge(const LayoutParts& parts)
{
    // The number of chests serves as the index into the difficulty names, so it must stay within
    // that table.
    const std::string type = LevelState::DIFFICULTY_TYPES[GameModel::current().currentChestsNo()];
    const Ref<Image> badge = parts.image("type" + type, "panels/taskType" + type);
    const Ref<TextField> label = parts.text("type" + type + ".label", LevelState::localizedDifficultyName(type));
    // The layout gives the label's position relative to the badge, but both are children of the
    // panel. A label at (10, 5) on a badge at (200, 40) therefore goes to (210, 45).
    label->setPosition(label->position() + badge->position());
    label->setRotation(MathUtil::degreesToRadians(-5));
}

void LevelEndPanel::createGoals(const LayoutParts& parts)
{
    constexpr double MIN_GOALS_HEIGHT = 60, SHORT_GOALS_OFFSET_Y = 30;
    const Ref<Goals> goals = addChild(make<Goals>(_gameEnd));
    LayoutManager::apply(goals.get(), parts.key("goals"));
    // A short list moves down to avoid a gap below it: with a height of 50, y changes from 100 to
    // 130. A height of exactly 60 stays in place.
    if (goals->height() < MIN_GOALS_HEIGHT)
        goals->setY(goals->y() + SHORT_GOALS_OFFSET_Y);
}

// The box and its heading appear even if the level has no items.
void LevelEndPanel::createItems(const LayoutParts& parts, const LevelVO& level)
{
    const Ref<NineSlice> box = parts.frame("imagesSupport");
    LayoutManager::roundParameters(*box);
    parts.text("txtItems", LangManager::current().getLang("panel_levelEnd_items"));
    const Ref<Group> row = parts.row("itemsGroup");
    for (const Ref<PossibleItem>& item : PossibleItem::createForLevel(level)) {
        item->hideQuantities();
        row->addChild(item);
    }
    AlignUtil::center(box, row.get());
}

void LevelEndPanel::onPanelOpened()
{
    reportFunnelStep(FunnelController::FUNNEL_END_LEVEL_PANEL_X_END);
    VoiceLines::playEndCurrentSound(_gameEnd.ending);
    // Set before the animation, so that a rebuild from now on draws these stars as full. A lost
    // attempt shows none.
    _shownStars = _isWon ? _gameEnd.stars : 0;
    for (int star = 1; star <= _shownStars; ++star)
        animateStar(star);
}

void LevelEndPanel::animateStar(int star)
{
    // Adds a new image above the hole that `createViews` has drawn, at the same place in the
    // layout.
    const Ref<Image> image = LayoutParts(*this, _layoutKey).image("star" + std::to_string(star), "fullStar");
    // Both centres are read before the pivot changes. With the pivot in its own middle and the
    // position set to the old middle, the star stays in place and shrinks around its centre.
    const Point middle = image->bounds().center(), own = image->localBounds().center();
    image->setPivot(own.x, own.y);
    image->setPosition(middle);
    // The stars follow each other: they start after 0, 0.3 and 0.6 seconds. The scale of the
    // layout is remembered here, before it is doubled as the start of the animation.
    const double scale = image->scaleX(), delay = (star - 1) * 0.3;
    image->setScale(2 * scale);
    image->setAlpha(0);
    // The sound belongs to the start of the delayed tween, so it is heard when the star appears.
    tween(*image, 0.2, {.alpha = 1}).after(delay).atStart([] { SoundsManager::current().playSound("starAchieve"); });
    tween(*image, 0.7, {.scale = scale}, Ease::backOut.withOvershoot(1.1)).after(delay);
}

void LevelEndPanel::onTryAgain()
{
    // Must be set before `close`, which then leaves out the sale event. The pending events are
    // also cleared first, so that they do not get between this panel and the start of the level.
    _isRetryRequested = true;
    AutoPopController::current().clearPendingEvents();
    close();
    LivesModel::current().openLevelStartPanel(OpenPanelEvent::LEVEL_START_PANEL, _gameEnd.levelNo);
}

void LevelEndPanel::close(std::function<void()> onClose)
{
    if (!_isRetryRequested)
        dispatcher->send(ProductEvent::PROGRESSIVE_SALE_ENABLE);
    // Lost attempts are not reported as closed, whichever button the player used.
    if (_isWon && _gameEnd.levelNo <= LAST_LEVEL_WITH_REPORTED_END_PANEL)
        FunnelController::funnel(FunnelController::FUNNEL_CLOSE_PANEL + std::to_string(_gameEnd.levelNo));
    Panel::close(std::move(onClose));
}

// `step` is a template into which the level number is inserted. Levels above 50 report nothing.
void LevelEndPanel::reportFunnelStep(const char* step) const
{
    if (_gameEnd.levelNo <= LAST_LEVEL_WITH_REPORTED_END_PANEL)
        FunnelController::funnel(LangManager::current().setKeywords(step, _gameEnd.levelNo));
}
