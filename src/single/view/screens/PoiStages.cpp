#include "view/screens/PoiStages.h"

#include "controller/FunnelController.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/LayersManager.h"
#include "managers/SoundsManager.h"
#include "tween/Tween.h"
#include "view/game/Board.h"

namespace {

constexpr double BARS_LEAVE = 0.7, GATE_CLOSES = 0.3; // seconds
constexpr int LAST_REPORTED_POI = 3;

} // namespace

PoiStages::PoiStages(EventSender& dispatcher, int poi, Screen screen)
    : _dispatcher(dispatcher),
      _poi(poi),
      _screen(std::move(screen)),
      _gate(AssetsManager::current().createBundleAnimation("PoiStart", "PoiAnimations"))
{
    listen(_dispatcher, GameEvent::BOARD_INITED, &PoiStages::onBoardInited);
    if (!_gate)
        return;
    _gate->name = "gate";
    _gate->setLooping(false);
    showGate();
}

PoiStages::~PoiStages()
{
    endOwnership();
    if (_gate)
        _gate->dispose();
}

void PoiStages::showGate()
{
    _gate->stopAt(1);
    placeGate();
    LayersManager::current().addChild(_gate, LayersManager::BARS_LAYER);
}

void PoiStages::placeGate()
{
    if (_gate)
        _screen.placeClip(*_gate);
}

void PoiStages::openFirst()
{
    funnel(FunnelController::FUNNEL_POI_X_START, 1);
    playGate(1, 0.1, _screen.onFirstOpened);
}

void PoiStages::endStage(const LevelVO& next)
{
    _next = next.order;
    _screen.slideBarsOut(BARS_LEAVE);
}

/// The first board starts at once, behind the closed door. Later boards start when the door has opened.
void PoiStages::onBoardInited(const GameEvent::BoardInited&)
{
    if (!_next) {
        if (Board* board = _screen.board())
            board->startBoard();
        return;
    }
    if (!_gate)
        return openNext();
    showGate();
    tweenFrom(*_gate, GATE_CLOSES, {.alpha = 0}).then(&PoiStages::openNext);
}

void PoiStages::openNext()
{
    const int stage = *std::exchange(_next, std::nullopt);
    const Weak<Board> board = _screen.board();
    if (!board)
        return;
    board->setVisible(true);
    _screen.restoreBars();
    playGate(stage, 0.2, [board] {
        if (board)
            board->startBoard();
    });
}

void PoiStages::playGate(int stage, double delay, const std::function<void()>& then)
{
    if (!_gate)
        return then();
    later(delay, [=, this] {
        SoundsManager::current().playSound("poiStart");
        _gate->removeListeners(*this);
        _gate->addListener<ClipEvent>(ClipEvent::COMPLETE, *this, [=, this](const ClipEvent&) {
            _gate->removeFromParent();
            then();
            funnel(FunnelController::FUNNEL_POI_X_STAGE_Y_START, stage);
        });
        _gate->playFrom(1);
    });
}

void PoiStages::funnel(const char* step, int stage) const
{
    if (_poi <= LAST_REPORTED_POI)
        FunnelController::funnel(LangManager::current().setKeywords(step, _poi, stage));
}
