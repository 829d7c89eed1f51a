#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "events/TutorialEvent.h"
#include "records/TutorialVO.h"

#include <deque>
#include <map>
#include <optional>
#include <string>
#include <vector>

class DisplayObject;

/// Shows tutorials, and knows which of their steps the player has seen. Other classes report occasions for a tutorial
/// by a `TutorialEvent`. The first step in the table that belongs to the occasion, is due and was not seen yet is
/// shown. Only one step is shown at a time; further occasions wait for its end. A level is paused while a step is
/// shown. Programs without this model have no tutorials.
class TutorialsModel : public Owner, public Current<TutorialsModel> {
public:
    /// Switched off by programs that play automatically.
    inline static Static<bool> TUTORIALS_ENABLED{true};

    explicit TutorialsModel(EventSender& dispatcher);
    ~TutorialsModel() override;

    void loadTutorials(const Value& entries);
    /// Reads a record whose keys are the ids of all steps that the player has seen.
    void loadCompletedTutorials(const Value& finished);

    /// Returns nullptr if there is no such step.
    static const TutorialVO* getTutorial(const std::string& id);
    /// The player has seen the step, now or earlier.
    static bool hasCompletedTutorial(const std::string& id);
    /// The player has neither seen the step nor closed it unread on this screen.
    static bool isTutorialUnseen(const std::string& id);
    /// Returns true if this step is shown; without an id, if any is.
    static bool isTutorialDisplayed(const std::string& id = "");
    /// The id of the step that is shown, or "".
    static std::string displayedTutorialId();
    /// The step that explains a booster, unless the player has seen it. Until then the booster shows no price.
    static const TutorialVO* unseenHelperTutorial(const std::string& booster);
    /// The player will get the booster with its tutorial, which was not shown yet.
    static bool willTutorialGiveHelper(const std::string& booster);
    /// The player has got the booster with a tutorial.
    static bool hasTutorialGivenHelper(const std::string& booster);
    /// Shows the tutorial of a booster that the player has tapped. Returns false if the player has seen it already.
    static bool showHelperTutorial(const std::string& booster);
    /// The first step for this trigger that was not seen yet and for which the player has come far enough, or nullptr.
    /// The step need not be due yet: what it explains may not be on the screen.
    static const TutorialVO* findTutorialByTrigger(const std::string& trigger);
    /// Does the same as `TutorialEvent::TRIGGER_TUTORIAL`, and returns true if a step is shown now or after the current
    /// one. Otherwise `occasion.callBack` is not called.
    static bool showTutorialForEvent(const TutorialEvent& occasion);
    /// The step that is shown belongs to this trigger.
    static bool isTutorialShownForTrigger(const std::string& trigger);
    /// The step that is shown lets touches at this point reach the game.
    static bool isLocationPermitted(Point place);

    static constexpr const char* BOARD_ORIGIN = "board";
    /// Registers a view from which steps can measure positions, wherever the view has moved. Steps that count in tiles
    /// use `BOARD_ORIGIN`.
    static void registerOrigin(const std::string& name, DisplayObject& view);

    // The tutorial for the shuffle or the bomb was shown. The player's first use of the booster is then reported in
    // detail.
    inline static Static<bool> isBoosterReshuffleStart{false}, isBoosterBombStart{false};

private:
    struct CurrentStep {
        TutorialVO step;                       // a copy, since a sign-in loads all steps again
        TutorialEvent event;                   // the event that has started the tutorial
        int panelsBelow = 0;                   // how many panels were open when the step began
        std::vector<BubbleVO> touchAreas = {}; // areas in which touches reach the game
        bool isPanelOpen = false;              // its panel is open, and not closed because of an alert
        bool isRead = false;                   // there was time to read it, or the player has followed it
        Weak<DisplayObject> panelBelow = {};   // the modal panel that was open before, if any
        Matrix panelBelowMatrix = {};          // position and scale of that panel when the step was shown
    };

    EventSender& _dispatcher;
    std::vector<TutorialVO> _tutorials;
    Value _completedTutorials = Value::record();
    std::map<std::string, Weak<DisplayObject>> _originsRegister;
    std::optional<CurrentStep> _currentStep;
    std::deque<TutorialEvent> _waitingEvents;

    TutorialVO* find(const std::string& id);
    void storeCompletedTutorials() const;
    /// The id of the step, and of another step that explains the same.
    static std::vector<std::string> stepsWithSameContent(const std::string& id);
    void setViewed(const std::string& id, bool isViewed);

    void onTutorialTrigger(const TutorialEvent& event) { showTutorialForEvent(event); }
    const TutorialVO* findStep(const TutorialEvent& occasion, bool mustBeDue) const;
    void onScreenChange();
    void showWaitingTutorial();

    void show(const TutorialVO& step, const TutorialEvent& event);
    void openPanel(bool isSilent);
    TutorialVO prepareStep(const TutorialVO& step) const;
    const DisplayObject* findOrigin(const std::string& name) const;
    void updatePanel(bool hasStageChanged);
    void onTutorialRead(const TutorialEvent& event);
    void hideTutorial(const TutorialEvent& event);
    void endStep(bool isDismissed);
    void finish(const CurrentStep& shown);
    void onResize();
    void closePanel();
};
