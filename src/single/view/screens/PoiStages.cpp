/*
 * Chains the stages of one house by reacting to each new board, with a door clip covering the
 * change. `endStage` stores the coming stage and hides the bars; the next `BOARD_INITED` then
 * fades the door in, and `openNextStage` shows the board, restores the bars and plays the opening.
 * The board starts only after that. Without a door clip the same steps run with no fade or delay.
 */
#include "view/screens/PoiStages.h"

#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/LayersManager.h"
#include "managers/SoundsManager.h"
#include "services/FunnelController.h"
#include "tween/Tween.h"
#include "view/game/Board.h"

namespace {

constexpr double BARS_SLIDE_TIME = 0.7, DOOR_FADE_TIME = 0.3;
constexpr int LAST_HOUSE_WITH_REPORTED_STAGES = 3;

} // namespace

PoiStages::PoiStages(EventSender& dispatcher, int poi, Screen screen)
    : _dispatcher(dispatcher),
      _poiNo(poi),
      _screenCallbacks(std::move(screen)),
      _door(AssetsManager::current().createBundleAnimation("PoiStart", "PoiAnimations"))
{
    listen(_dispatcher, GameEvent::BOARD_INITED, &PoiStages::onBoardInited);
    if (!_door)
        return;
    _door->name = "gate";
    _door->setLooping(false);
    showDoor();
}

PoiStages::~PoiStages()
{
    removeCallbacks();
    if (_door)
        _door->dispose();
}

void PoiStages::showDoor()
{
    _door->jumpAndStop(1);
    positionDoor();
    LayersManager::current().addChild(_door, LayersManager::BARS_LAYER);
}

void PoiStages::positionDoor()
{
    if (_door)
        _screenCallbacks.positionClip(*_door);
}

void PoiStages::openFirstStage()
{
    reportFunnelStep(FunnelController::FUNNEL_POI_X_START, 1);
    playDoorOpening(1, 0.1, _screenCallbacks.onFirstStageOpened);
}

void PoiStages::endStage(const LevelVO& next)
{
    _nextStage = next.order;
    _screenCallbacks.hideBars(BARS_SLIDE_TIME);
}

/// The first board starts at once, behind the closed door. Later boards start when the door has opened.
void PoiStages::onBoardInited(const GameEvent::BoardInited&)
{
    // Empty until `endStage` was called, which is how the first board is told from later ones.
    if (!_nextStage) {
        if (Board* board = _screenCallbacks.board())
            board->startBoard();
        return;
    }
    if (!_door)
        return openNextStage();
    showDoor();
    tweenFrom(*_door, DOOR_FADE_TIME, {.alpha = 0}).then(&PoiStages::openNextStage);
}

void PoiStages::openNextStage()
{
    // Needs a stored stage. Taking it also empties the field, ready for the next `endStage`.
    const int stage = *std::exchange(_nextStage, std::nullopt);
    // Held weakly because the board may be gone by the time the delayed opening ends.
    const Weak<Board> board = _screenCallbacks.board();
    if (!board)
        return;
    board->setVisible(true);
    _screenCallbacks.restoreBars();
    playDoorOpening(stage, 0.2, [board] {
        if (board)
            board->startBoard();
    });
}

void PoiStages::playDoorOpening(int stage, double delay, const std::function<void()>& then)
{
    // Without a clip the callback still runs, so play goes on, but the stage's funnel step is not
    // reported.
    if (!_door)
        return then();
    later(delay, [=, this] {
        SoundsManager::current().playSound("poiStart");
        // The same clip serves every stage; a listener left from the last opening would run its
        // old `then` again.
        _door->removeListeners(*this);
        _door->addListener<ClipEvent>(ClipEvent::COMPLETE, *this, [=, this](const ClipEvent&) {
            _door->removeFromParent();
            then();
            reportFunnelStep(FunnelController::FUNNEL_POI_X_STAGE_Y_START, stage);
        });
        _door->playFrom(1);
    });
}

void PoiStages::reportFunnelStep(const char* step, int stage) const
{
    // House 3 is still reported, house 4 is not.
    if (_poiNo <= LAST_HOUSE_WITH_REPORTED_STAGES)
        FunnelController::funnel(LangManager::current().setKeywords(step, _poiNo, stage));
}
