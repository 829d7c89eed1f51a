/*
 * Sets up developer aids for a running level from the configuration and lets key presses and game
 * events drive them. The constructor decides once which buttons and listeners exist, while the
 * handlers act on the game model, send events or create texts when they are first needed. The rig
 * text, the trace bar and the golden pair warning may each be absent at any time, so one shared
 * layout method checks each before placing it. It runs after one of them is created and again on a
 * resize.
 */
#include "view/screens/LevelTools.h"

#include "app/Application.h"
#include "controller/SetupMap.h"
#include "events/BoardEvent.h"
#include "events/OpenAlertEvent.h"
#include "events/ScreenEvent.h"
#include "managers/AssetsManager.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/attempt/RigTables.h"
#include "model/attempt/TimeSystem.h"
#include "services/Context.h"
#include "systems/board/BoardUtils.h"
#include "time/Timer.h"
#include "tween/Tween.h"
#include "ui/Button.h"
#include "utils/AlignUtil.h"
#include "utils/LayoutManager.h"
#include "view/game/Game.h"

#include <algorithm>

LevelTools::LevelTools(EventSender& dispatcher, const Game& game) : _dispatcher(dispatcher), _game(game)
{
    const Value config = Context::config();
    if (config["SHOW_WIN_BUTTON"] && !SetupMap::FIRST_RUN)
        addButton("Win", &LevelTools::winLevel);
    if (config["SHOW_LOSE_BUTTON"] && !SetupMap::FIRST_RUN && SetupMap::DEBUG)
        addButton("Lose", &LevelTools::loseLevel);
    listen(Application::current(), KeyEvent::KEY_DOWN, &LevelTools::onKeyDown);
    listen(dispatcher, ScreenEvent::RESIZE, &LevelTools::updateLayout);
    // The golden pair check and the match text are triggered only by the two events below, so
    // neither appears outside testing mode.
    if (!config["TESTING_MODE"])
        return;
    listen(dispatcher, BoardEvent::BOARD_START, &LevelTools::onBoardStart);
    listen(dispatcher, GameEvent::MAKE_PAIR, &LevelTools::onMakePair);
}

/// Adds a button below the previous one. The first one lies below the upper bar.
void LevelTools::addButton(const char* label, void (LevelTools::*onClick)())
{
    constexpr double FIRST_BUTTON_Y = 150, BUTTON_GAP = 2, BUTTON_SCALE = 0.5;
    // The bounds grow with each button, so the second one starts 2 below the scaled lower edge of
    // the first. Buttons must be added before any text, because a text would count as a child and
    // shift them.
    const double y = childCount() == 0 ? FIRST_BUTTON_Y : bounds().bottom() + BUTTON_GAP;
    const Ref<Button> button = addChild(Button::createButton(
        AssetsManager::current().getTexture("panels/acceptButton"), [this, onClick] { (this->*onClick)(); }, label,
        LayoutManager::askStyle("MessageItem.acceptButton.label")));
    button->setScale(BUTTON_SCALE);
    button->setPosition(0, y);
}

void LevelTools::winLevel()
{
    constexpr int SIMULATED_WIN_SCORE = 5000;
    GameModel::current().score = SIMULATED_WIN_SCORE;
    GameModel::current().endGame(GameModel::END_SUCCESS);
}

void LevelTools::loseLevel()
{
    // Doesn't end the game itself, but opens the alert for a board without moves, with the shuffle
    // booster as its helper.
    _dispatcher.send(OpenAlertEvent::NO_POSSIBLE_MOVES_ALERT, {.initObj = {.helper = HelpersModel::SHUFFLE}});
}

void LevelTools::onKeyDown(const KeyEvent& event)
{
    if (!event.isCtrlShiftPressed)
        return;
    if (event.code == 'i')
        showRigInfo();
    if (event.code == 'd' && SetupMap::DEBUG && Context::config()["TESTING_MODE"])
        toggleTraceInfo();
}

void LevelTools::showRigInfo()
{
    if (!RigTables::SHOW_RIG_INFO)
        return;
    // The parent holds the text and this class has only a weak reference, so a second key press
    // finds it here and removes it.
    if (_rigInfo)
        return _rigInfo->dispose();
    // Not a child of this view, because a pause hides this view and not the text.
    _rigInfo = parent()->addChild(make<RigInformationBar>(_dispatcher)).get();
    updateLayout();
}

void LevelTools::toggleTraceInfo()
{
    // The member is emptied before the bar is disposed, so the next key press creates a new bar
    // and a resize can't place the old one.
    if (_traceInfoBar)
        return std::exchange(_traceInfoBar, nullptr)->dispose();
    _traceInfoBar = addChild(make<TracesBar>([this] { return _game.traceInfo(); }));
    updateLayout();
}

void LevelTools::onBoardStart()
{
    timer(1000ms, &LevelTools::warnIfGoldenPairBlocked);
}

/// Shows a warning if one golden tile covers the other, because such a pair can't be matched.
void LevelTools::warnIfGoldenPairBlocked()
{
    constexpr double WARNING_DISPLAY_SECONDS = 10, FADE_TIME = 0.3;
    // The check runs a second after the board has started, and the board may be gone by then.
    if (!BoardUtils::exists())
        return;
    const TileGrid& grid = BoardUtils::current().grid();
    const auto isCoveredByGold = [&grid](const ITile* tile) {
        // Both the tile and at least one tile above it must be golden. A golden tile under plain
        // ones gives no warning.
        return tile->isGolden() && std::ranges::any_of(grid.above(*tile), &ITile::isGolden);
    };
    if (std::ranges::none_of(grid.getAllTilesByArray(), isCoveredByGold))
        return;
    const Ref<TextField> warning = addChild(make<TextField>(400, 40, "Golden tile wrong position!"));
    warning->setFont("Verdana");
    warning->setSize(25);
    warning->setBold(true);
    warning->setColor(0xFFFFFF);
    warning->setEffects({TextEffect::glow(0, 1, 2, 10)});
    warning->setTouchable(false);
    // The text stays for 10 seconds, fades for 0.3 and then disposes of itself.
    tween(*warning, FADE_TIME, {.alpha = 0}).after(WARNING_DISPLAY_SECONDS).then([own = warning.get()] {
        own->dispose();
    });
    _goldenPairWarning = warning.get();
    updateLayout();
}

/// Updates the text a little later, because the match is counted only after this event.
void LevelTools::onMakePair()
{
    timer(0ms, &LevelTools::showMatchInfo);
}

void LevelTools::showMatchInfo()
{
    // The call is delayed, so it can arrive between two stages, when there is no board.
    if (!_game.board())
        return;
    // Created at the first match and reused afterwards. Index 0 puts it behind the buttons.
    if (!_matchInfo)
        _matchInfo = addChildAt(make<InformationBar>(), 0);
    _matchInfo->setText(GameModel::current().matchTimesInfo() + _game.board()->time().traceInfo());
}

void LevelTools::updateLayout()
{
    // Centred, so on a stage 1000 wide a text 400 wide would start at x = 300. Its lower edge
    // touches the top of the board space.
    if (_goldenPairWarning)
        _goldenPairWarning->setPosition(
            (AlignUtil::STAGE_WIDTH - _goldenPairWarning->width()) / 2,
            LayoutManager::askPoint(LayoutManager::keyForOrientation("GameScreen") + ".boardSpace").y -
                _goldenPairWarning->height()); // the text lies between the bars and the board
    if (_rigInfo)
        _rigInfo->setPosition(AlignUtil::STAGE_WIDTH - _rigInfo->width(), 0);
    if (_traceInfoBar)
        _traceInfoBar->setPosition((AlignUtil::STAGE_WIDTH - _traceInfoBar->width()) / 2,
                                   (AlignUtil::STAGE_HEIGHT - _traceInfoBar->height()) / 2);
}
