#include "model/TutorialsModel.h"

#include "display/DisplayObject.h"
#include "events/GameEvent.h"
#include "events/OpenPanelEvent.h"
#include "events/ScreenEvent.h"
#include "managers/PopUpManager.h"
#include "managers/StorageManager.h"
#include "model/HelpersModel.h"
#include "model/TutorialGeometry.h"
#include "model/TutorialStep.h"
#include "model/UserModel.h"
#include "services/CallsMap.h"
#include "services/DataReaders.h"
#include "services/FunnelController.h"
#include "time/Timer.h"
#include "tween/Tween.h"
#include "ui/Panel.h"

#include <algorithm>

namespace {

constexpr double STEP_CHECK_INTERVAL = 0.1; // while a step is shown, seconds between two checks whether it is still due

const DataReaders::TablesReader tablesReader{
    [](const Value& data) { TutorialsModel::current().loadTutorials(data["TUTORIALS"]); }};
const DataReaders::PlayerReader playerReader{
    DataReaders::POSSESSIONS,
    [](const Value& answer) { TutorialsModel::current().loadCompletedTutorials(answer["tutorials"]); },
    [](const Value& stored) { TutorialsModel::current().loadCompletedTutorials(stored["tutorials"]); }};

bool isHelperLocked(const std::string& booster)
{
    const HelpersModel& helpers = HelpersModel::current();
    return !booster.empty() && helpers.getHelper(booster) && !helpers.isUnlocked(booster);
}

bool isDue(const TutorialVO& step)
{
    const TutorialStep& own = TutorialStep::find(step.id);
    return !isHelperLocked(own.helper) && own.isDue();
}

} // namespace

TutorialsModel::TutorialsModel(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    listen(dispatcher, TutorialEvent::TRIGGER_TUTORIAL, &TutorialsModel::onTutorialTrigger);
    listen(dispatcher, TutorialEvent::CLOSE_TUTORIAL, &TutorialsModel::hideTutorial);
    listen(dispatcher, TutorialEvent::TUTORIAL_READ, &TutorialsModel::onTutorialRead);
    listen(dispatcher, ScreenEvent::CHANGE_SCREEN, &TutorialsModel::onScreenChange);
    listen(dispatcher, GameEvent::GAME_ACTIVATED, &TutorialsModel::onResize);
    listen(dispatcher, ScreenEvent::RESIZE, &TutorialsModel::onResize);
}

TutorialsModel::~TutorialsModel() = default;

void TutorialsModel::loadTutorials(const Value& entries)
{
    if (!TUTORIALS_ENABLED)
        return;
    _tutorials.clear();
    for (const Value& entry : entries.items())
        _tutorials.push_back(TutorialVO::read(entry));
}

void TutorialsModel::loadCompletedTutorials(const Value& finished)
{
    if (!TUTORIALS_ENABLED)
        return;
    _completedTutorials = finished.isRecord() ? finished.copy() : Value::record();
    for (TutorialVO& tutorial : _tutorials)
        tutorial.viewed = tutorial.persistency && _completedTutorials.has(tutorial.id);
    if (_currentStep)
        setViewed(_currentStep->step.id, true); // a sign-in is possible while the step is shown
    storeCompletedTutorials();
}

void TutorialsModel::storeCompletedTutorials() const
{
    StorageManager& storage = StorageManager::current();
    storage.getUserData().set("tutorials", _completedTutorials);
    storage.flushData();
}

TutorialVO* TutorialsModel::find(const std::string& id)
{
    const auto found = std::ranges::find(_tutorials, id, &TutorialVO::id);
    return found == _tutorials.end() ? nullptr : &*found;
}

const TutorialVO* TutorialsModel::getTutorial(const std::string& id)
{
    return exists() ? current().find(id) : nullptr;
}

bool TutorialsModel::hasCompletedTutorial(const std::string& id)
{
    const TutorialVO* tutorial = getTutorial(id);
    return tutorial && tutorial->viewed;
}

bool TutorialsModel::isTutorialUnseen(const std::string& id)
{
    const TutorialVO* tutorial = getTutorial(id);
    return tutorial && !tutorial->viewed && !tutorial->isPostponed;
}

bool TutorialsModel::isTutorialDisplayed(const std::string& id)
{
    const std::string displayed = displayedTutorialId();
    return id.empty() ? !displayed.empty() : id == displayed;
}

std::string TutorialsModel::displayedTutorialId()
{
    return exists() && current()._currentStep ? current()._currentStep->step.id : "";
}

const TutorialVO* TutorialsModel::unseenHelperTutorial(const std::string& booster)
{
    if (!exists())
        return nullptr;
    const auto& steps = current()._tutorials;
    const auto lesson = std::ranges::find_if(steps, [&booster](const TutorialVO& step) {
        return !step.viewed && !step.trigger.empty() && TutorialStep::find(step.id).helper == booster;
    });
    return lesson == steps.end() ? nullptr : &*lesson;
}

bool TutorialsModel::willTutorialGiveHelper(const std::string& booster)
{
    const TutorialVO* lesson = unseenHelperTutorial(booster);
    return lesson && !lesson->wasShown && TutorialStep::find(lesson->id).givenHelper == booster;
}

bool TutorialsModel::hasTutorialGivenHelper(const std::string& booster)
{
    return exists() && std::ranges::any_of(current()._tutorials, [&booster](const TutorialVO& step) {
               return step.viewed && TutorialStep::find(step.id).givenHelper == booster;
           });
}

bool TutorialsModel::showHelperTutorial(const std::string& booster)
{
    const TutorialVO* lesson = unseenHelperTutorial(booster);
    if (lesson)
        showTutorialForEvent({.tutorialId = lesson->id});
    return lesson;
}

const TutorialVO* TutorialsModel::findTutorialByTrigger(const std::string& trigger)
{
    return exists() ? current().findStep({.trigger = trigger}, false) : nullptr;
}

bool TutorialsModel::showTutorialForEvent(const TutorialEvent& occasion)
{
    const TutorialVO* step = exists() ? current().findStep(occasion, true) : nullptr;
    if (!step)
        return false;
    if (current()._currentStep)
        current()._waitingEvents.push_back(occasion);
    else
        current().show(TutorialVO(*step), occasion);
    return true;
}

bool TutorialsModel::isTutorialShownForTrigger(const std::string& trigger)
{
    return exists() && current()._currentStep && current()._currentStep->event.trigger == trigger;
}

bool TutorialsModel::isLocationPermitted(Point place)
{
    return exists() && current()._currentStep &&
           std::ranges::any_of(current()._currentStep->touchAreas,
                               [place](const BubbleVO& bubble) { return bubble.contains(place); });
}

void TutorialsModel::registerOrigin(const std::string& name, DisplayObject& view)
{
    if (exists())
        current()._originsRegister[name] = &view;
}

/// The first step for the occasion that was not seen yet. If the occasion names a step by its id, neither the trigger
/// nor the player's progress matters.
const TutorialVO* TutorialsModel::findStep(const TutorialEvent& occasion, bool mustBeDue) const
{
    const auto isMeant = [&occasion](const TutorialVO& step) {
        return occasion.tutorialId.empty() ? !step.isPostponed && step.triggerName() == occasion.trigger &&
                                                 step.triggerValue().equalsLoosely(occasion.triggerValue) &&
                                                 TutorialStep::find(step.id).isPlayerFarEnough()
                                           : step.id == occasion.tutorialId;
    };
    const auto step = std::ranges::find_if(_tutorials, [&](const TutorialVO& each) {
        return !each.viewed && isMeant(each) && (!mustBeDue || isDue(each));
    });
    return step == _tutorials.end() ? nullptr : &*step;
}

void TutorialsModel::onScreenChange()
{
    _waitingEvents.clear();
    for (TutorialVO& step : _tutorials)
        step.isPostponed = false;
}

/// Shows the steps for occasions that had to wait. If none is due any more, the occasion's callback is called at once.
void TutorialsModel::showWaitingTutorial()
{
    while (!_currentStep && !_waitingEvents.empty()) {
        const TutorialEvent occasion = std::move(_waitingEvents.front());
        _waitingEvents.pop_front();
        if (!showTutorialForEvent(occasion) && occasion.callBack)
            occasion.callBack();
    }
}

void TutorialsModel::show(const TutorialVO& step, const TutorialEvent& event)
{
    _currentStep = CurrentStep{step, event};
    if (const TutorialStep& own = TutorialStep::find(step.id); own.onBegin)
        own.onBegin(); // may close panels, which also closes tutorials, but not this one: its panel is not open yet
    _currentStep->panelsBelow = PopUpManager::current().panelsNo();
    openPanel(false);
    later(STEP_CHECK_INTERVAL, &TutorialsModel::updatePanel, false);
    if (const char* report = TutorialStep::find(step.id).funnelStepWhenShown)
        FunnelController::funnel(report);
    setViewed(step.id, true);
    if (TutorialVO* record = find(step.id))
        record->wasShown = true;
}

void TutorialsModel::openPanel(bool isSilent)
{
    const TutorialVO shown = prepareStep(_currentStep->step);
    _currentStep->touchAreas = shown.touchAreas();
    _currentStep->isPanelOpen = true;
    _currentStep->panelBelow = PopUpManager::current().getTopPanel<Panel>();
    if (_currentStep->panelBelow)
        _currentStep->panelBelowMatrix = _currentStep->panelBelow->matrix();
    _dispatcher.send(OpenPanelEvent::TUTORIAL_PANEL,
                     {.initObj = {shown, _currentStep->event.callBack, isSilent}, .lockBackground = false});
}

/// Reads the step again, with all positions as they are now. If there is nothing to highlight, any tap closes the step,
/// since the player could not follow it.
TutorialVO TutorialsModel::prepareStep(const TutorialVO& step) const
{
    TutorialVO shown = TutorialVO::read(step.tableEntry);
    const TutorialStep& own = TutorialStep::find(step.id);
    if (own.prepare) {
        own.prepare(shown);
        if (shown.bubbles.empty()) {
            shown.type = TutorialVO::Type::SIMPLE_CLICK;
            shown.touchBubbles.clear();
            shown.arrows.clear();
            shown.panel = {};
        }
    }
    TutorialGeometry::resolvePositions(shown, findOrigin(shown.bubbleOrigin), findOrigin(BOARD_ORIGIN));
    return shown;
}

const DisplayObject* TutorialsModel::findOrigin(const std::string& name) const
{
    const auto found = _originsRegister.find(name);
    return found == _originsRegister.end() ? nullptr : found->second.get();
}

/// Ends the step if it is no longer due, for example because the object that it explains has disappeared. The step's
/// panel closes while another panel, such as an alert, covers that object. It opens again afterwards, and also when the
/// object has moved.
void TutorialsModel::updatePanel(bool hasStageChanged)
{
    cancelLater(&TutorialsModel::updatePanel);
    if (!_currentStep)
        return;
    later(STEP_CHECK_INTERVAL, &TutorialsModel::updatePanel, false);
    if (PopUpManager::current().panelsNo() > _currentStep->panelsBelow)
        return closePanel();
    if (!isDue(_currentStep->step))
        return endStep(false);
    const Weak<DisplayObject>& below = _currentStep->panelBelow;
    const bool hasMoved = hasStageChanged || (below && below->matrix() != _currentStep->panelBelowMatrix);
    if (hasMoved || !_currentStep->isPanelOpen)
        openPanel(true);
}

void TutorialsModel::onTutorialRead(const TutorialEvent& event)
{
    if (isTutorialDisplayed(event.tutorialId))
        _currentStep->isRead = true;
}

/// A step below an alert only ends if the request names it: then the player has followed it just before the alert.
void TutorialsModel::hideTutorial(const TutorialEvent& event)
{
    if (_currentStep && (event.tutorialId.empty() ? _currentStep->isPanelOpen : isTutorialDisplayed(event.tutorialId)))
        endStep(event.isDismissed);
}

void TutorialsModel::endStep(bool isDismissed)
{
    const TutorialStep& own = TutorialStep::find(_currentStep->step.id);
    // the step gives the player a booster and asks for nothing, so it counts as read
    const bool isGift = !own.givenHelper.empty() && !own.prepare;
    const TutorialVO* record = find(_currentStep->step.id);
    const bool isUnwanted = isDismissed && record && record->wasDismissedBefore;
    const bool isTapped = isDismissed && _currentStep->step.type == TutorialVO::Type::SIMPLE_CLICK;
    _currentStep->isRead = _currentStep->isRead || isGift || isUnwanted;
    if (own.funnelStepWhenClosed && (_currentStep->isRead || isTapped))
        FunnelController::funnel(own.funnelStepWhenClosed);
    const bool hasPanel = std::exchange(_currentStep->isPanelOpen, false); // further requests to close it are ignored
    const CurrentStep ended = *_currentStep;
    finish(ended);
    if (TutorialVO* step = find(ended.step.id))
        step->isPostponed = step->wasDismissedBefore = !ended.isRead && isDismissed;
    _currentStep.reset();
    const std::string& id = ended.step.id;
    _dispatcher.send(TutorialEvent::TUTORIAL_CLOSED, {.tutorialId = id});
    if (ended.isRead)
        for (const std::string& taught : stepsWithSameContent(id))
            _dispatcher.send(TutorialEvent::TRIGGER_TUTORIAL, {.trigger = "tutorialClosed", .triggerValue = taught});
    if (!hasPanel && ended.event.callBack) // otherwise the panel calls it when it has closed
        ended.event.callBack();
    // not at once: the screen may be about to change, and then no further step is shown
    later(STEP_CHECK_INTERVAL, &TutorialsModel::showWaitingTutorial);
}

std::vector<std::string> TutorialsModel::stepsWithSameContent(const std::string& id)
{
    const std::string& same = TutorialStep::find(id).sameContentStepId;
    return same.empty() ? std::vector{id} : std::vector{id, same};
}

void TutorialsModel::setViewed(const std::string& id, bool isViewed)
{
    for (const std::string& each : stepsWithSameContent(id))
        if (TutorialVO* record = find(each))
            record->viewed = isViewed;
}

/// Records that the step was seen, if it was read. Otherwise it is shown again on the next occasion.
void TutorialsModel::finish(const CurrentStep& shown)
{
    const TutorialVO& step = shown.step;
    const TutorialStep& own = TutorialStep::find(step.id);
    setViewed(step.id, shown.isRead && !own.isRepeatable);
    if (shown.isRead && step.persistency) {
        for (const std::string& id : stepsWithSameContent(step.id)) {
            CallsMap::current().setTutorialStep(id);
            _completedTutorials.set(id, true);
        }
        storeCompletedTutorials();
    }
    if (shown.isRead && own.onRead)
        own.onRead();
    if (own.onEnd)
        own.onEnd();
}

/// Opens the panel again a moment later, when all views have moved to their new positions.
void TutorialsModel::onResize()
{
    timer(5ms, &TutorialsModel::updatePanel, true);
}

/// Closes the panel, but does not end the step.
void TutorialsModel::closePanel()
{
    if (std::exchange(_currentStep->isPanelOpen, false))
        _dispatcher.send(TutorialEvent::TUTORIAL_CLOSED, {.tutorialId = _currentStep->step.id, .willReopen = true});
}
