#include "model/TutorialsModel.h"

#include "controller/CallsMap.h"
#include "controller/FunnelController.h"
#include "controller/Wiring.h"
#include "display/DisplayObject.h"
#include "events/GameEvent.h"
#include "events/OpenPanelEvent.h"
#include "events/ScreenEvent.h"
#include "managers/StorageManager.h"
#include "model/HelpersModel.h"
#include "model/UserModel.h"
#include "systems/tutorials/TutorialGeometry.h"
#include "systems/tutorials/TutorialStep.h"
#include "time/Timer.h"
#include "tween/Tween.h"

#include <algorithm>

namespace {

constexpr double LOOK_AGAIN = 0.1; // seconds

const Wiring::Tables tables{[](const Value& data) { TutorialsModel::current().loadTutorials(data["TUTORIALS"]); }};
const Wiring::Player player{
    Wiring::BELONGINGS,
    [](const Value& answer) { TutorialsModel::current().loadCompletedTutorials(answer["tutorials"]); },
    [](const Value& stored) { TutorialsModel::current().loadCompletedTutorials(stored["tutorials"]); }};

bool isTooEarly(const std::string& booster)
{
    const HelpersModel& helpers = HelpersModel::current();
    return !booster.empty() && helpers.getHelper(booster) && !helpers.isUnlocked(booster);
}

bool isDue(const TutorialVO& step)
{
    const TutorialStep& own = TutorialStep::find(step.id);
    return !isTooEarly(own.helper) && own.isDue();
}

} // namespace

TutorialsModel::TutorialsModel(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    listen(dispatcher, TutorialEvent::TRIGGER_TUTORIAL, &TutorialsModel::onOccasion);
    listen(dispatcher, TutorialEvent::CLOSE_TUTORIAL, &TutorialsModel::hideTutorial);
    listen(dispatcher, TutorialEvent::TUTORIAL_READ, &TutorialsModel::onRead);
    listen(dispatcher, ScreenEvent::CHANGE_SCREEN, &TutorialsModel::onLeave);
    listen(dispatcher, GameEvent::GAME_ACTIVATED, &TutorialsModel::onResize);
    listen(dispatcher, ScreenEvent::RESIZE, &TutorialsModel::onResize);
}

TutorialsModel::~TutorialsModel() = default;

// ---- the table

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
    if (_current)
        markViewed(_current->step.id, true); // a sign-in is possible while it is shown
    storeCompleted();
}

void TutorialsModel::storeCompleted() const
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

bool TutorialsModel::isToCome(const std::string& id)
{
    const TutorialVO* tutorial = getTutorial(id);
    return tutorial && !tutorial->viewed && !tutorial->isPutOff;
}

bool TutorialsModel::isTutorialDisplayed(const std::string& id)
{
    const std::string displayed = displayedTutorial();
    return id.empty() ? !displayed.empty() : id == displayed;
}

std::string TutorialsModel::displayedTutorial()
{
    return exists() && current()._current ? current()._current->step.id : "";
}

const TutorialVO* TutorialsModel::lessonOf(const std::string& booster)
{
    if (!exists())
        return nullptr;
    const auto& steps = current()._tutorials;
    const auto lesson = std::ranges::find_if(steps, [&booster](const TutorialVO& step) {
        return !step.viewed && !step.trigger.empty() && TutorialStep::find(step.id).helper == booster;
    });
    return lesson == steps.end() ? nullptr : &*lesson;
}

bool TutorialsModel::isAwaited(const std::string& booster)
{
    const TutorialVO* lesson = lessonOf(booster);
    return lesson && !lesson->wasShown && TutorialStep::find(lesson->id).brings == booster;
}

bool TutorialsModel::hasBrought(const std::string& booster)
{
    return exists() && std::ranges::any_of(current()._tutorials, [&booster](const TutorialVO& step) {
               return step.viewed && TutorialStep::find(step.id).brings == booster;
           });
}

bool TutorialsModel::teach(const std::string& booster)
{
    const TutorialVO* lesson = lessonOf(booster);
    if (lesson)
        teachAt({.tutorialId = lesson->id});
    return lesson;
}

const TutorialVO* TutorialsModel::lessonAt(const std::string& trigger)
{
    return exists() ? current().findFor({.trigger = trigger}, false) : nullptr;
}

bool TutorialsModel::teachAt(const TutorialEvent& occasion)
{
    const TutorialVO* step = exists() ? current().findFor(occasion, true) : nullptr;
    if (!step)
        return false;
    if (current()._current)
        current()._waiting.push_back(occasion);
    else
        current().show(TutorialVO(*step), occasion);
    return true;
}

bool TutorialsModel::isTeachingAt(const std::string& trigger)
{
    return exists() && current()._current && current()._current->event.trigger == trigger;
}

bool TutorialsModel::isLocationPermitted(Point place)
{
    return exists() && current()._current &&
           std::ranges::any_of(current()._current->openPlaces,
                               [place](const BubbleVO& bubble) { return bubble.contains(place); });
}

void TutorialsModel::registerOrigin(const std::string& name, DisplayObject& view)
{
    if (exists())
        current()._originsRegister[name] = &view;
}

// ---- start of a step

/// The first step for the occasion that was not seen yet. If the occasion names a step by its id, neither the trigger
/// nor the player's progress matters.
const TutorialVO* TutorialsModel::findFor(const TutorialEvent& occasion, bool mustBeDue) const
{
    const auto isMeant = [&occasion](const TutorialVO& step) {
        return occasion.tutorialId.empty()
                   ? !step.isPutOff && step.triggerName() == occasion.trigger &&
                         step.triggerValue().isLike(occasion.triggerValue) && TutorialStep::find(step.id).hasCome()
                   : step.id == occasion.tutorialId;
    };
    const auto step = std::ranges::find_if(_tutorials, [&](const TutorialVO& each) {
        return !each.viewed && isMeant(each) && (!mustBeDue || isDue(each));
    });
    return step == _tutorials.end() ? nullptr : &*step;
}

void TutorialsModel::onLeave()
{
    _waiting.clear();
    for (TutorialVO& step : _tutorials)
        step.isPutOff = false;
}

/// Shows the steps for occasions that had to wait. If none is due any more, the occasion's callback is called at once.
void TutorialsModel::takeWaiting()
{
    while (!_current && !_waiting.empty()) {
        const TutorialEvent occasion = std::move(_waiting.front());
        _waiting.pop_front();
        if (!teachAt(occasion) && occasion.callBack)
            occasion.callBack();
    }
}

void TutorialsModel::show(const TutorialVO& step, const TutorialEvent& event)
{
    _current = Shown{step, event};
    if (const TutorialStep& own = TutorialStep::find(step.id); own.begin)
        own.begin(); // may close panels, which also closes tutorials, but not this one: its panel is not open yet
    open(false);
    if (const char* report = TutorialStep::find(step.id).shown)
        FunnelController::funnel(report);
    markViewed(step.id, true);
    if (TutorialVO* record = find(step.id))
        record->wasShown = true;
}

void TutorialsModel::open(bool isSilent)
{
    const TutorialVO shown = prepare(_current->step);
    _current->openPlaces = shown.openPlaces();
    _current->isOpen = true;
    _dispatcher.send(OpenPanelEvent::TUTORIAL_PANEL,
                     {.initObj = {shown, _current->event.callBack, isSilent}, .lockBackground = false});
    later(LOOK_AGAIN, &TutorialsModel::checkDue);
}

/// Reads the step again, with all positions as they are now. If there is nothing to highlight, any tap closes the step,
/// since the player could not follow it.
TutorialVO TutorialsModel::prepare(const TutorialVO& step) const
{
    TutorialVO shown = TutorialVO::read(step.entry);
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
    TutorialGeometry::resolve(shown, origin(shown.bubbleOrigin), origin(BOARD));
    return shown;
}

const DisplayObject* TutorialsModel::origin(const std::string& name) const
{
    const auto found = _originsRegister.find(name);
    return found == _originsRegister.end() ? nullptr : found->second.get();
}

// ---- end of a step

/// Closes the step if it is no longer due, for example because the object that it explains has disappeared.
void TutorialsModel::checkDue()
{
    cancelLater(&TutorialsModel::checkDue);
    if (!_current || !_current->isOpen)
        return;
    if (isDue(_current->step))
        later(LOOK_AGAIN, &TutorialsModel::checkDue);
    else
        hideTutorial({});
}

void TutorialsModel::onRead(const TutorialEvent& event)
{
    if (isTutorialDisplayed(event.tutorialId))
        _current->isRead = true;
}

void TutorialsModel::hideTutorial(const TutorialEvent& event)
{
    if (!_current || !_current->isOpen || (!event.tutorialId.empty() && event.tutorialId != _current->step.id))
        return;
    const TutorialStep& own = TutorialStep::find(_current->step.id);
    const bool isGift = !own.brings.empty() && !own.prepare; // gives a booster without a task, so it counts as read
    const TutorialVO* record = find(_current->step.id);
    const bool isUnwanted = event.isDismissed && record && record->wasPutOff;
    const bool isTapped = event.isDismissed && _current->step.type == TutorialVO::Type::SIMPLE_CLICK;
    _current->isRead = _current->isRead || isGift || isUnwanted;
    if (own.closed && (_current->isRead || isTapped))
        FunnelController::funnel(own.closed);
    _current->isOpen = false; // further requests to close it are ignored
    const Shown ended = *_current;
    finish(ended);
    if (TutorialVO* step = find(ended.step.id))
        step->isPutOff = step->wasPutOff = !ended.isRead && event.isDismissed;
    _current.reset();
    const std::string& id = ended.step.id;
    _dispatcher.send(TutorialEvent::TUTORIAL_OVER, {.tutorialId = id});
    if (ended.isRead)
        for (const std::string& taught : taughtWith(id))
            _dispatcher.send(TutorialEvent::TRIGGER_TUTORIAL, {.trigger = "tutorialClosed", .triggerValue = taught});
    later(LOOK_AGAIN, &TutorialsModel::takeWaiting); // the screen may change right now, which drops them
}

std::vector<std::string> TutorialsModel::taughtWith(const std::string& id)
{
    const std::string& same = TutorialStep::find(id).standsFor;
    return same.empty() ? std::vector{id} : std::vector{id, same};
}

void TutorialsModel::markViewed(const std::string& id, bool isViewed)
{
    for (const std::string& each : taughtWith(id))
        if (TutorialVO* record = find(each))
            record->viewed = isViewed;
}

/// Records that the step was seen, if it was read. Otherwise it is shown again on the next occasion.
void TutorialsModel::finish(const Shown& shown)
{
    const TutorialVO& step = shown.step;
    const TutorialStep& own = TutorialStep::find(step.id);
    markViewed(step.id, shown.isRead && !own.isRepeatable);
    if (shown.isRead && step.persistency) {
        for (const std::string& id : taughtWith(step.id)) {
            CallsMap::current().setTutorialStep(id);
            _completedTutorials.set(id, true);
        }
        storeCompleted();
    }
    if (shown.isRead && own.learnt)
        own.learnt();
    if (own.finish)
        own.finish();
}

/// Closes the panel and opens it again a moment later, when all views have moved to their new positions.
void TutorialsModel::onResize()
{
    if (!_current || !std::exchange(_current->isOpen, false))
        return;
    _dispatcher.send(TutorialEvent::TUTORIAL_OVER, {.tutorialId = _current->step.id, .isMoving = true});
    timer(5ms, &TutorialsModel::showAgain);
}

void TutorialsModel::showAgain()
{
    if (_current && !_current->isOpen)
        open(true);
}
