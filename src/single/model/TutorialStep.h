#pragma once

#include "records/TutorialVO.h"

#include <concepts>
#include <functional>
#include <initializer_list>
#include <span>
#include <string>

/// What a step of a tutorial needs in addition to its game data: conditions, positions that only views know,
/// and actions at its start and end. Steps are registered by their id:
///
///     static const TutorialStep::Registration steps{{.id = "level2_2_play", .isDue = isPanelOpen, .prepare = …}};
struct TutorialStep {
    /// A condition that every step has to name, since it has no default.
    class Condition {
    public:
        template <std::predicate Holds>
        Condition(Holds holds) : _holds(std::move(holds))
        {
        }
        bool operator()() const { return _holds(); }

    private:
        std::function<bool()> _holds;
    };

    std::string id;
    /// What the step explains is visible, and can be tapped if the step asks for that. Otherwise the step is not shown,
    /// or closes.
    Condition isDue;
    /// The player has come far enough for the step. Only needed if the trigger does not ensure that.
    std::function<bool()> isPlayerFarEnough = [] { return true; };
    bool isRepeatable = false; // shown on each occasion, also if it was read before
    bool isOptional = false;   // the player need not follow the step, so any tap closes it
    double delay = 0; // seconds until the step is visible, because something still moves; it blocks touches at once
    bool replacesPreviousStep = false; // replaces the last step without a transition, as if it were the same panel
    bool isReplacedByNext = false;     // disappears without a transition, because another step replaces it
    bool leadsToPanel = false;         // a panel opens at the end of the step; the screen stays dark until then
    std::string helper = {};      // the booster that the step explains; the step waits until the booster is unlocked
    std::string givenHelper = {}; // the booster that the player gets with the step
    std::string sameContentStepId =
        {}; // id of another step that explains the same; it counts as seen together with this one
    // Reported to the funnel (statistics about how far new players get) when the step is shown and closed.
    const char* funnelStepWhenShown = nullptr;
    const char* funnelStepWhenClosed = nullptr;
    std::function<void()> onBegin = {}; // called once, before the step is shown
    /// Sets the highlights and arrows, again after each rotation of the device. If there is nothing to highlight, the
    /// message is shown alone, and any tap closes the step.
    std::function<void(TutorialVO& step)> prepare = {};
    std::function<void()> onRead = {}; // called when the player has read the step or followed it
    std::function<void()> onEnd = {};  // called at the end, whether the step was read or not

    /// For an unknown id, returns a step that is never shown.
    static const TutorialStep& find(const std::string& id);

    struct Registration {
        Registration(std::initializer_list<TutorialStep> steps) : Registration(std::span(steps.begin(), steps.size()))
        {
        }
        explicit Registration(std::span<const TutorialStep> steps);
    };

    // ---- functions for `prepare`

    /// Highlights the areas that are on the screen. Touches reach the game only there. Returns false if there are none.
    static bool highlight(TutorialVO& step, std::vector<BubbleVO> places);
    /// An arrow that points at a highlight from above, or from another side if there is more space.
    static ArrowVO arrowAt(const BubbleVO& bubble)
    {
        return {.position = {bubble.bounds.center().x, bubble.bounds.y}, .target = bubble.bounds};
    }
    /// The usual size of a message. A flatter one is used where this size does not fit.
    static Point defaultMessageSize();
    enum class Side { BELOW, ON, ABOVE };
    /// Places the message below, on or above the point, centred horizontally.
    static void placeMessage(TutorialVO& step, Side side, Point point);
};
