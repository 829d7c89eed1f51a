#pragma once

#include "base/Current.h"
#include "base/Static.h"
#include "display/Geometry.h"
#include "utils/Fields.h"

#include <algorithm>
#include <string>
#include <vector>

/// One step of a tutorial.
struct TutorialVO {
    std::string id;
    std::vector<Value> trigger; // the name of its occasion, and perhaps a value
    bool persistency = false;   // once seen, it never comes again
    bool viewed = false;

    std::string triggerValue() const { return trigger.size() > 1 ? trigger[1].text() : ""; }

    static void fields(auto&& field)
    {
        field("id", &TutorialVO::id);
        field("trigger", &TutorialVO::trigger);
        field("persistency", &TutorialVO::persistency);
    }
};

/// What the game teaches, and how far the player has come with it. Without one nothing is taught.
class TutorialsModel : public Current<TutorialsModel> {
public:
    void loadTutorials(const Value& entries) { _tutorials = fromValue<std::vector<TutorialVO>>(entries); }
    /// A record whose keys are the steps that were seen before.
    void loadCompletedTutorials(const Value& finished);

    /// None when there is no such step.
    static const TutorialVO* getTutorial(const std::string& id);
    /// The player has seen it, now or before.
    static bool hasCompletedTutorial(const std::string& id);
    /// This one, or any.
    static bool isTutorialDisplayed(const std::string& id = "")
    {
        return exists() && !current()._displayed.empty() && (id.empty() || id == current()._displayed);
    }
    /// While one shows, the game takes touches only where it allows them.
    static bool isLocationPermitted(Point place)
    {
        return exists() &&
               std::ranges::any_of(current()._touchBubbles, [&](const Rect& one) { return one.contains(place); });
    }

    // The boosters that are being taught; their first use is reported step by step.
    inline static Static<bool> isBoosterReshuffleStart{false}, isBoosterBombStart{false};

private:
    std::vector<TutorialVO> _tutorials;
    std::string _displayed; // the step that shows, if any
    std::vector<Rect> _touchBubbles;
};
