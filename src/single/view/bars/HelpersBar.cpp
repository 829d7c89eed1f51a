#include "view/bars/HelpersBar.h"

#include "events/AdsEvent.h"
#include "events/BoardEvent.h"
#include "events/GameEvent.h"
#include "events/HelperEvent.h"
#include "events/ScoreEvent.h"
#include "events/ScreenEvent.h"
#include "events/TutorialEvent.h"
#include "events/UserEvent.h"
#include "model/HelpersModel.h"
#include "model/TutorialsModel.h"
#include "services/Context.h"
#include "utils/LayoutManager.h"
#include "view/game/systems/HelpersSystem.h"

#include <algorithm>

HelpersBar::HelpersBar(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    createHelperViews();
    updateLayout();
    listen(*this, TouchEvent::TOUCH, &HelpersBar::onTouch);
    listen(dispatcher, ScreenEvent::RESIZE, &HelpersBar::updateLayout);
    listen(dispatcher, HelperEvent::HELPERS_DATA_CHANGE, &HelpersBar::updateHelpers);
    listen(dispatcher, HelperEvent::ACTIVATE_HELPER, &HelpersBar::onHelperActivated);
    listen(dispatcher, HelperEvent::HELPER_USED, &HelpersBar::updateHelpers);
    listen(dispatcher, GameEvent::BOARD_INITED, &HelpersBar::updateHelpers);
    listen(dispatcher, BoardEvent::BOARD_STOP, &HelpersBar::updateHelpers); // a shuffle makes undo impossible
    listen(dispatcher, GameEvent::MAKE_PAIR, &HelpersBar::updateHelpers);
    listen(dispatcher, ScoreEvent::SCORE_UPDATE, &HelpersBar::updateHelpers); // also sent when a match is undone
    listen(dispatcher, GameEvent::END_GAME_INITIATED, &HelpersBar::updateHelpers);
    listen(dispatcher, GameEvent::GOLD_FOUND_ANIMATION, &HelpersBar::updateHelpers);
    listen(dispatcher, GameEvent::TASKS_UPDATED, &HelpersBar::updateHelpers);
    listen(dispatcher, AdsEvent::UPDATE_HELPERS, &HelpersBar::updateHelpers);
    listen(dispatcher, AdsEvent::UPDATE_ADS_READY, &HelpersBar::updateHelpers);
    listen(dispatcher, UserEvent::LOCALE_CHANGE, &HelpersBar::updateHelpers);
}

bool HelpersBar::isLampBoosterInGame()
{
    return !Context::config()["REMOVE_LAMP_BOOSTER"];
}

void HelpersBar::createHelperViews()
{
    constexpr size_t MAX_BOOSTER_BUTTONS = 5;
    for (const HelperVO* record : HelpersModel::current().inGameHelpers()) {
        if ((record->name == HelpersModel::LAMP && !isLampBoosterInGame()) || _helpers.size() == MAX_BOOSTER_BUTTONS)
            continue;
        const Ref<HelperView> view = make<HelperView>(_dispatcher, record->name);
        addChildAt(view, 0); // below the earlier buttons, because their prices overlap this one
        view->onHelper = [this, name = record->name] { onHelper(name); };
        _helpers.push_back(view);
    }
}

/// If the configuration removes the lamp from the game, the middle position stays empty.
void HelpersBar::updateLayout()
{
    const std::string root = LayoutManager::keyForOrientation("HelpersBar") + ".";
    for (size_t i = 0; i < _helpers.size(); ++i)
        _helpers[i]->applyLayout(root + "helper" + std::to_string(i + (isLampBoosterInGame() || i < 2 ? 1 : 2)));
    if (_undoAction)
        _undoAction->dispose();
    _undoAction = addChild(make<UndoAction>(root));
    updateTilesBesideUndoButton();
}

/// The last match is only shown beside the undo button while the player could undo it.
void HelpersBar::updateTilesBesideUndoButton()
{
    const HelperView* undo = find(HelpersModel::UNDO);
    const bool isOver = BoardUtils::exists() && BoardUtils::current().isFinished();
    if (undo && (isOver || undo->state() != HelperView::State::NO_ACTIVE_BOARD))
        _undoAction->update(!isOver && undo->state() != HelperView::State::LOCKED);
}

HelperView* HelpersBar::find(const std::string& helper) const
{
    const auto view = std::ranges::find(_helpers, helper, [](const auto& each) { return each->helper; });
    return view == _helpers.end() ? nullptr : view->get();
}

void HelpersBar::restore()
{
    for (const Ref<HelperView>& view : _helpers)
        view->restore();
    updateHelpers();
}

void HelpersBar::updateHelpers()
{
    for (const Ref<HelperView>& view : _helpers)
        view->update();
    updateTilesBesideUndoButton();
    send(Event::UPDATED);
}

void HelpersBar::enableTooltip(bool isEnabled)
{
    for (const Ref<HelperView>& view : _helpers)
        view->enableTooltip(isEnabled);
    send(Event::UPDATED);
}

/// A touch on one button hides the tooltips of the others.
void HelpersBar::onTouch(const TouchEvent& event)
{
    if (!event.findTouch(*this, Touch::Phase::BEGAN))
        return;
    for (const Ref<HelperView>& view : _helpers)
        if (!event.findTouch(*view, Touch::Phase::BEGAN))
            view->hideToolTip();
}

void HelpersBar::hide()
{
    for (const Ref<HelperView>& view : _helpers)
        view->hideToolTip();
}

bool HelpersBar::hasCost() const
{
    return std::ranges::any_of(_helpers, [](const auto& view) { return view->hasCost(); });
}

int HelpersBar::lampProgressNo() const
{
    const HelperView* lamp = find(HelpersModel::LAMP);
    return lamp ? lamp->passedLampTimePercent() : 0;
}

/// Checks the state again, since the board may have ended or an offer may have opened after the touch began.
void HelpersBar::onHelper(const std::string& helper)
{
    HelperView* view = find(helper);
    if (view)
        view->update();
    if (!view || view->state() != HelperView::State::AVAILABLE || HelpersSystem::isBoosterOfferOpen())
        return;
    if (TutorialsModel::showHelperTutorial(helper))
        return view->setTouchable(true); // the tutorial asks for the next tap
    HelpersModel::current().useHelper(
        helper, {.fromOOM = TutorialsModel::isTutorialDisplayed("level_helper_shuffle"), .fromBar = true});
    _dispatcher.send(TutorialEvent::CLOSE_TUTORIAL);
}

// ---- hints: animated buttons of boosters that can help a player who is stuck

bool HelpersBar::showHint(const std::string& helper)
{
    HelperView* view = find(helper);
    return view && view->showHint();
}

void HelpersBar::hideHint()
{
    for (const Ref<HelperView>& view : _helpers)
        view->hideHint();
}

void HelpersBar::pauseHint()
{
    for (const Ref<HelperView>& view : _helpers)
        view->pauseHint();
}

void HelpersBar::restoreHint()
{
    for (const Ref<HelperView>& view : _helpers)
        view->restoreHint();
}

// ---- positions of the booster buttons and of the undo button's tiles, in stage coordinates

Rect HelpersBar::getHelperAsTutorialBubble(const std::string& helper) const
{
    HelperView* view = find(helper);
    return view ? view->tutorialHighlightBounds() : Rect();
}

std::array<Rect, UndoAction::TILES_NO> HelpersBar::undoButtonTilesBounds() const
{
    return {_undoAction->tileBounds(0), _undoAction->tileBounds(1)};
}
