#include "model/TutorialsModel.h"

#include "controller/CallsMap.h"
#include "controller/EventsMap.h"
#include "controller/FunnelController.h"
#include "controller/ScreensMap.h"
#include "controller/Wiring.h"
#include "events/GameEvent.h"
#include "events/ScreenEvent.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "managers/StorageManager.h"
#include "model/HelpersModel.h"
#include "model/UserModel.h"
#include "systems/tutorials/TutorialGeometry.h"
#include "systems/tutorials/TutorialStep.h"
#include "time/Timer.h"
#include "ui/Panel.h"

#include <algorithm>

namespace {

const Wiring::Tables tables{[](const Value& data) { TutorialsModel::current().loadTutorials(data["TUTORIALS"]); }};
const Wiring::Player player{
    Wiring::BELONGINGS,
    [](const Value& answer) { TutorialsModel::current().loadCompletedTutorials(answer["tutorials"]); },
    [](const Value& stored) { TutorialsModel::current().loadCompletedTutorials(stored["tutorials"]); }};

bool isTooEarly(const std::string& booster)
{
    const HelperVO* helper = booster.empty() ? nullptr : HelpersModel::current().getHelper(booster);
    return helper && UserModel::current().maxCompletedLevel() < helper->minLevel - 1;
}

/// Most steps are about a level, and would say nothing elsewhere.
bool canShow(const TutorialVO& step)
{
    constexpr const char* BROWSERS_ONLY = "level9_0_fullScreen";
    const TutorialStep& own = TutorialStep::find(step.id);
    return step.id != BROWSERS_ONLY &&
           (own.isAnywhere || ScreensManager::current().currentScreenName() == ScreensMap::GAME_SCREEN) &&
           !isTooEarly(own.helper);
}

/// Two steps that follow each other at once read as one panel whose content changes.
std::vector<double> durations(const TutorialStep& step)
{
    constexpr double AT_ONCE = 0.001;
    const double usual = PopUpManager::TRANSITION_DURATION;
    return {step.followsOn ? AT_ONCE : usual, step.leadsOn ? AT_ONCE : usual};
}

} // namespace

TutorialsModel::TutorialsModel(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    listen(dispatcher, TutorialEvent::TRIGGER_TUTORIAL, &TutorialsModel::onCheckTutorials);
    listen(dispatcher, TutorialEvent::CLOSE_TUTORIAL, &TutorialsModel::hideTutorial);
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

bool TutorialsModel::isTutorialDisplayed(const std::string& id)
{
    return exists() && current()._current && (id.empty() || id == current()._current->step.id);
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

// ---- a step comes

void TutorialsModel::onCheckTutorials(const TutorialEvent& event)
{
    const auto isMeant = [&event](const TutorialVO& step) {
        return !step.viewed && step.triggerName() == event.trigger && step.triggerValue().isLike(event.triggerValue) &&
               canShow(step);
    };
    if (const auto step = std::ranges::find_if(_tutorials, isMeant); step != _tutorials.end())
        showTutorial(TutorialVO(*step), event, true);
}

/// What comes while another step shows is dropped, and may show at its next occasion.
void TutorialsModel::showTutorial(const TutorialVO& step, const TutorialEvent& event, bool playSound)
{
    if (_current)
        return;
    _current = Shown{step, event};
    const TutorialStep& own = TutorialStep::find(step.id);
    const TutorialVO shown = prepare(step); // may close panels, which close tutorials: this one has no panel yet
    _current->panel = EventsMap::makePanel(OpenPanelEvent::TUTORIAL_PANEL.name);
    _current->openPlaces = shown.openPlaces();
    PopUpManager::current().createPanel(_current->panel,
                                        {.transition = PopUpManager::panelFade(),
                                         .initObj = TutorialInit{shown, event.callBack},
                                         .centerOnScreen = false,
                                         .fitToScreen = false,
                                         .lockBackground = false,
                                         .sounds = std::vector<std::string>{playSound ? "tutorialPanel" : "", ""},
                                         .durations = durations(own)});
    if (own.shown)
        FunnelController::funnel(own.shown);
    if (TutorialVO* record = find(step.id))
        record->viewed = true;
}

/// With all its places, as they are now. One that has nothing to point at must not keep the player from anything.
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

// ---- and goes

void TutorialsModel::hideTutorial(const TutorialEvent& event)
{
    if (!_current || !_current->panel || (!event.tutorialId.empty() && event.tutorialId != _current->step.id))
        return;
    const Ref<Panel> panel = std::exchange(_current->panel, nullptr); // what else closes it now is too late
    const std::string id = _current->step.id;
    onTutorialEnd(_current->step);
    _current.reset();
    panel->close();
    _dispatcher.send(TutorialEvent::TRIGGER_TUTORIAL, {.trigger = "tutorialClosed", .triggerValue = id});
}

void TutorialsModel::onTutorialEnd(const TutorialVO& step)
{
    const TutorialStep& own = TutorialStep::find(step.id);
    if (step.persistency) {
        CallsMap::current().setTutorialStep(step.id);
        _completedTutorials.set(step.id, true);
        storeCompleted();
    }
    if (TutorialVO* record = find(step.id))
        record->viewed = !own.isRepeatable;
    if (own.closed)
        FunnelController::funnel(own.closed);
    if (own.finish)
        own.finish();
}

/// All that it points at may lie elsewhere once everybody has heard of it.
void TutorialsModel::onResize()
{
    if (!_current)
        return;
    // The step still counts as shown: what the end of its panel calls for must not take its place.
    if (const Ref<Panel> panel = std::exchange(_current->panel, nullptr))
        PopUpManager::current().removePanel(*panel);
    const Shown shown = *std::exchange(_current, {});
    timer(5ms, &TutorialsModel::showAgain, shown.step, shown.event);
}

void TutorialsModel::showAgain(const TutorialVO& step, const TutorialEvent& event)
{
    showTutorial(step, event, false);
}
