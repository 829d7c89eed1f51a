#include "view/liveops/LiveOpMap.h"

#include "controller/AutoPopController.h"
#include "display/Stage.h"
#include "events/GameEvent.h"
#include "events/MapEvent.h"
#include "managers/AssetsManager.h"
#include "managers/PopUpManager.h"
#include "model/Awards.h"
#include "model/DialoguesModel.h"
#include "model/EnergyModel.h"
#include "model/HelpersModel.h"
#include "model/ItemsModel.h"
#include "model/LiveOpsModel.h"
#include "model/LivesModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "tween/Tweens.h"
#include "ui/TouchSheet.h"
#include "view/screens/LiveOpMapScreen.h"

namespace {

// The map takes no touches for this many seconds after the camera has moved.
constexpr double TOUCH_BLOCK_TIME_AFTER_CAMERA_MOVE = 0.5;
constexpr double MIN_MAP_SCALE = 0.5, DEFAULT_CAMERA_MOVE_TIME = 0.45;

} // namespace

LiveOpMap::LiveOpMap() : dispatcher(Context::dispatcher())
{
    listen(dispatcher, OpenPanelEvent::LIVE_OPS_LEVEL_START_PANEL, &LiveOpMap::onLevelPanelOpened);
    listen(dispatcher, MapEvent::LIVE_OPS_MAP_CHARACTER, &LiveOpMap::onCharacterEvent);
}

void LiveOpMap::dispose()
{
    character.reset();
    _coins.reset();
    Container::dispose();
}

Rect LiveOpMap::transformedBounds(const Matrix& space) const
{
    return ground ? ground->transformedBounds(space * content->matrix() * ground->matrix())
                  : Container::transformedBounds(space);
}

const LiveOpVO* LiveOpMap::liveOp() const
{
    return LiveOpsModel::current().getOpByEventId(_eventId);
}

LiveOpsMapLevel* LiveOpMap::levelButton(int id) const
{
    const auto found = mapLevels.find(id);
    return found == mapLevels.end() ? nullptr : found->second.get();
}

void LiveOpMap::setMap(int eventId)
{
    const LiveOpVO* event = LiveOpsModel::current().getOpByEventId(eventId);
    if (!event)
        return;
    if (std::exchange(_eventId, eventId) != eventId)
        buildStage(*event);
    update(true, false);
}

void LiveOpMap::buildStage(const LiveOpVO& op)
{
    character.reset();
    mapLevels.clear();
    if (content)
        content->dispose();
    currentLevelNo = LiveOpsModel::current().nextLevelNo();
    LiveOpsModel::CURRENT_LEVEL_INDEX = 0;
    content = addChild(make<Container>());
    ground = content->addChild(make<Image>(AssetsManager::current().getTexture(LiveOpsPictures::mapBackground(op))));
    levelsLayer = content->addChild(make<Container>());
    createChildren(op);
}

/// Adds the levels in reverse order, so that earlier ones lie above later ones.
void LiveOpMap::createChildren(const LiveOpVO& op)
{
    const auto stage = op.getLevelsForStage();
    LiveOpsModel::CURRENT_LEVEL_AMOUNT = static_cast<int>(stage.size());
    for (int place = LiveOpsModel::CURRENT_LEVEL_AMOUNT; place > 0; --place) {
        const LiveOpLevelVO& level = *stage[static_cast<size_t>(place - 1)];
        mapLevels[level.id] = levelsLayer->addChild(createLevel(op, level, place));
    }
    character = createCharacter(op);
    character->findSpeechBubbleObstacles = [map = Weak(this)] {
        return map ? map->findSpeechBubbleObstacles() : MapCharacter::SpeechBubbleObstacles();
    };
    character->isSpeechBlocked = [map = Weak(this)] { // while the camera moves, or a panel hides the guide
        return map && (!map->isTouchable() || Tweens::current().hasRunningTween(*map.get()) ||
                       PopUpManager::current().panelsNo() > 0);
    };
}

/// The areas that the guide's speech bubble must not cover: the next level with its chest.
MapCharacter::SpeechBubbleObstacles LiveOpMap::findSpeechBubbleObstacles() const
{
    constexpr double TOP_BAR_HEIGHT = 90, BOTTOM_BAR_HEIGHT = 150;
    MapCharacter::SpeechBubbleObstacles kept{
        {0, TOP_BAR_HEIGHT, AlignUtil::STAGE_WIDTH, AlignUtil::STAGE_HEIGHT - TOP_BAR_HEIGHT - BOTTOM_BAR_HEIGHT}};
    if (const LiveOpsMapLevel* next = levelButton(LiveOpsModel::current().nextLevelNo()))
        for (const Rect& area : next->visiblePartsBounds())
            kept.areas.push_back(levelsLayer->matrixTo(&Context::stage()).boundsOf(area));
    return kept;
}

void LiveOpMap::update(bool makeZoom, bool tweenedZoom)
{
    const int next = LiveOpsModel::current().nextLevelNo();
    for (const auto& [id, button] : mapLevels)
        button->setState(id < next    ? LiveOpsMapLevel::PASSED
                         : id == next ? LiveOpsMapLevel::CURRENT
                                      : LiveOpsMapLevel::CLOSED);
    const LiveOpsMapLevel* last = levelButton(currentLevelNo);
    if (!last)
        return;
    character->toControl(last, false, true);
    if (makeZoom)
        zoomMap(last->pos(), tweenedZoom);
}

void LiveOpMap::updateProgress()
{
    const LiveOpsMapLevel* next = levelButton(LiveOpsModel::current().nextLevelNo());
    if (next && next->state() == LiveOpsMapLevel::CURRENT)
        return;
    update(false, false);
    checkToFinal();
}

void LiveOpMap::onResize()
{
    Tweens::current().stop(*this); // the camera is moving to a position that is no longer right
    moveCamera(_lastCameraTarget, false, 0);
    if (character)
        character->onMapMoved();
}

void LiveOpMap::hide()
{
    if (character)
        character->clear();
    DialoguesModel::current().discardDialogue();
    _coins = std::make_unique<WonCoins>(); // removes flying coins, which would be visible on the next screen
    Awards::landAllCoinsAndLives();
    LiveOpsModel::current().currentChestLevelId = -1;
}

void LiveOpMap::zoomMap(Point place, bool tweened, double delay, double duration)
{
    setTouchable(false);
    cancelLater(&LiveOpMap::moveCamera);
    cancelLater(&LiveOpMap::enableTouch);
    if (delay > 0)
        later(delay, &LiveOpMap::moveCamera, place, tweened, duration);
    else
        moveCamera(place, tweened, duration);
    later(std::max(0.0, delay + duration + TOUCH_BLOCK_TIME_AFTER_CAMERA_MOVE), &LiveOpMap::enableTouch);
}

Rect LiveOpMap::levelsBounds() const
{
    Rect all;
    for (const auto& [id, button] : mapLevels)
        all = all.isEmpty() ? button->visibleBounds() : unite(all, button->visibleBounds());
    return all;
}

/// Rates a position of the camera; 0 is best. Adds up the hidden shares of all levels and chests that are only partly
/// visible, because of bars, buttons or the screen's edge. The next level and the guide count many times more.
double LiveOpMap::cameraPenaltyAt(Point place, const Rect& window, const std::vector<Rect>& covers) const
{
    constexpr double NEXT_LEVEL_WEIGHT = 50, SPACE_ABOVE_GUIDE = 24;
    const auto cutOf = [&](const Rect& face) {
        const Point corner = window.center() + (Point{face.x, face.y} - place) * scaleX();
        const Rect onStage{corner.x, corner.y, face.width * scaleX(), face.height * scaleX()};
        double free = intersect(onStage, window).area();
        for (const Rect& cover : covers)
            free -= intersect(onStage, cover).area();
        return 1 - std::max(0.0, free) / onStage.area();
    };
    const Rect figure = character->characterBounds();
    double sum = 0;
    if (!figure.isEmpty())
        sum += NEXT_LEVEL_WEIGHT *
               cutOf({figure.x, figure.y - SPACE_ABOVE_GUIDE, figure.width, figure.height + SPACE_ABOVE_GUIDE});
    for (const auto& [id, button] : mapLevels)
        for (const Rect& face : button->visiblePartsBounds()) {
            const double cut = cutOf(face);
            if (button->state() == LiveOpsMapLevel::CURRENT)
                sum += NEXT_LEVEL_WEIGHT * cut;
            else if (cut < 1)
                sum += cut;
        }
    return sum;
}

/// Returns the y coordinate near `place` at which the fewest levels are partly hidden.
double LiveOpMap::findBestCameraY(Point place, const Rect& window) const
{
    // Distances on the display stage. The distance from the usual position, divided by `DISTANCE_PENALTY_DIVISOR`, is
    // added to the hidden share, so that a small advantage doesn't move the map far.
    constexpr double CAMERA_SEARCH_STEP = 8, MAX_CAMERA_DISTANCE = 160, DISTANCE_PENALTY_DIVISOR = 400;
    const std::vector<Rect> covers = LiveOpMapScreen::coveredMapAreas();
    const double half = window.height / 2 / scaleX();
    const auto onGround = [&](double y) { return std::clamp(y, half, std::max(half, ground->height() - half)); };
    const double usual = onGround(place.y);
    double best = usual, least = cameraPenaltyAt({place.x, usual}, window, covers);
    for (double away = CAMERA_SEARCH_STEP; away <= MAX_CAMERA_DISTANCE; away += CAMERA_SEARCH_STEP)
        for (const double way : {-away, away}) {
            const double y = onGround(usual + way / scaleX());
            if (const double cut = cameraPenaltyAt({place.x, y}, window, covers) + away / DISTANCE_PENALTY_DIVISOR;
                cut < least) {
                least = cut;
                best = y;
            }
        }
    return best;
}

/// Moves the camera. The map has a fixed zoom, unless the background would not fill the screen. If possible, no level
/// or chest is cut off at the left or right edge.
void LiveOpMap::moveCamera(Point place, bool tweened, double duration)
{
    _lastCameraTarget = place;
    auto* sheet = dynamic_cast<TouchSheet*>(parent());
    if (!sheet || !ground)
        return;
    const Rect& window = sheet->viewport();
    const Point before = position();
    setScale(std::max({MIN_MAP_SCALE, window.width / ground->width(), window.height / ground->height()}));
    const Rect levels = levelsBounds();
    if (const double seen = window.width / scaleX(); levels.width < seen)
        place.x = std::clamp(place.x, levels.right() - seen / 2, levels.x + seen / 2);
    place.y = findBestCameraY(place, window);
    sheet->scroll(window.center() - matrix() * place);
    if (tweened)
        tweenFrom(*this, duration < 0 ? DEFAULT_CAMERA_MOVE_TIME : duration, {.x = before.x, .y = before.y},
                  Ease::cubicInOut);
}

void LiveOpMap::enableTouch()
{
    setTouchable(true);
    if (character)
        character->onMapMoved();
}

void LiveOpMap::onLevelPanelOpened(const OpenPanel<LevelInit>& event)
{
    currentLevelNo = event.initObj.levelNo;
    if (character)
        character->toControl(levelButton(currentLevelNo));
}

void LiveOpMap::onCharacterEvent(const MapCharacterInit& init)
{
    const LiveOpsMapLevel* played = levelButton(currentLevelNo);
    if (!character)
        return;
    if (const int coins = LiveOpsModel::current().passLevelCoins(); init.isCompleted && played && coins > 0)
        _coins->fly(coins, *content, *played);
    if (init.animationType == MapCharacterInit::EMOTION)
        return character->emotion(
            played, init.isCompleted,
            [this, isWon = init.isCompleted, queuePause = AutoPopController::current().pauseQueue()] {
                onCharacterEmotionEnd(isWon);
            },
            init.callBackType);
    if (init.animationType == MapCharacterInit::IDLE)
        character->toControl(played);
    else
        character->toControlAndStop(played);
}

void LiveOpMap::onCharacterEmotionEnd(bool isWon)
{
    if (!isWon)
        return returnGuideToFirstLevel();
    DialoguesModel::current().discardDialogue();
    const LiveOpsModel& events = LiveOpsModel::current();
    const LiveOpsMapLevel* played = levelButton(currentLevelNo);
    const auto goOnWhenLanded = [this](void (LiveOpMap::*next)()) {
        _coins->callWhenLanded(
            [this, next, queuePause = AutoPopController::current().pauseQueue()] { (this->*next)(); });
    };
    if (played && events.currentChestLevelId == played->levelNo()) {
        if (const auto& end = played->data().endPos)
            character->jumpTo(played->pos() + end->position, end->dir);
        goOnWhenLanded(&LiveOpMap::openChest);
    } else if (events.checkTimeOut(false)) { // the panel that ends the event waits until the coins have landed
        goOnWhenLanded(&LiveOpMap::checkToFinal);
    } else {
        checkToFinal();
    }
}

void LiveOpMap::openChest()
{
    if (const LiveOpsMapLevel* played = levelButton(currentLevelNo))
        dispatcher.send(OpenPanelEvent::LIVE_OPS_REWARD_PANEL,
                        {.initObj = played->makeRewardData([own = Weak<LiveOpMap>(this)](double flight) {
                            if (own)
                                own->onRewardsClaimed(flight);
                        })});
}

/// Called when the player has taken the rewards of a chest. The guide moves on while they fly. The next stage or the
/// end of the event waits until they have landed, because the map disappears then.
void LiveOpMap::onRewardsClaimed(double flight)
{
    if (levelButton(LiveOpsModel::current().nextLevelNo()))
        checkToFinal();
    else
        AutoPopController::current().showFirstAfterDelay(flight, [own = Weak<LiveOpMap>(this)] {
            if (own)
                own->checkToFinal();
        });
}

/// Moves on to the next level, the next stage or the end of the event.
void LiveOpMap::checkToFinal()
{
    LiveOpsModel& events = LiveOpsModel::current();
    const int done = events.maxCompletedLevel();
    if (const LiveOpsMapLevel* next = levelButton(done + 1)) {
        if (!events.checkTimeOut())
            moveGuideToNextLevel(*next);
    } else if (done == events.totalLevels())
        events.finishOp();
    else if (!mapLevels.empty() && done >= mapLevels.rbegin()->first && !events.checkTimeOut())
        moveToNextStage();
}

/// Unlike `zoomMap`, this leaves the map touchable, so that the player can start the next level while the guide is
/// still flying.
void LiveOpMap::moveGuideToNextLevel(const LiveOpsMapLevel& next)
{
    character->fly(&next);
    later(character->flyDelay(), &LiveOpMap::moveCamera, next.pos(), true, character->flyDuration());
}

void LiveOpMap::moveToNextStage()
{
    openNextStage();
}

/// Opens the screen again, because the next stage has other pictures.
void LiveOpMap::openNextStage()
{
    LiveOpsModel::current().openEvent(std::exchange(_eventId, 0));
}

/// After a lost level of a training event, the guide returns to the first level of the stage.
void LiveOpMap::returnGuideToFirstLevel()
{
    LiveOpsModel& events = LiveOpsModel::current();
    const LiveOpsMapLevel* next = levelButton(events.nextLevelNo());
    const LiveOpVO* event = liveOp();
    if (events.checkTimeOut() || !event || !event->isTraining() || events.isCurrentLevelFirst() || !next)
        return;
    character->failFly(next, [queuePause = AutoPopController::current().pauseQueue()] {});
    zoomMap(next->pos(), true, character->flyFailDelay(), character->flyDuration());
}
