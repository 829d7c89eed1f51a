#pragma once

#include "model/vos/TutorialVO.h"

#include <concepts>
#include <functional>
#include <initializer_list>
#include <span>
#include <string>

/// What a step of a tutorial needs beside its entry in the table: whether what it speaks of is there, the places that
/// only the views know, and what else happens when it comes and goes. Each is registered by its id:
///
///     static const TutorialStep::Rows rows{{.id = "level2_2_play", .isDue = isPanelOpen, .prepare = lightPlayButton}};
struct TutorialStep {
    /// Has to be said: there is no empty one.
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
    /// What it speaks of is there, can be seen, and takes the tap that is asked for. Without that the step does not
    /// come, and goes if it shows.
    Condition isDue;
    /// How far the player has to be, where the trigger of its entry leaves that open.
    std::function<bool()> hasCome = [] { return true; };
    bool isRepeatable = false;  // it comes again at its next occasion
    bool isOffer = false;       // a tap elsewhere closes it at once
    double delay = 0;           // seconds until it is seen, while something still moves; it takes touches at once
    bool followsOn = false;     // it takes the place of the one before at once, so that the two read as one
    bool leadsOn = false;       // the other side of it, where the next one comes only once this one has gone
    bool opensPanel = false;    // as it ends: it stays dark until then
    std::string helper = {};    // the booster that it teaches: it waits until the player has that
    std::string brings = {};    // the booster that the player has from then on
    std::string standsFor = {}; // the step that teaches the same: whoever had this one has had that one, too
    const char* shown = nullptr;
    const char* closed = nullptr;     // what is reported then
    std::function<void()> begin = {}; // once, before it shows
    /// Writes where it points, again after each turn of the device. When it finds nothing to light, the sentence stands
    /// alone and any tap closes it.
    std::function<void(TutorialVO& step)> prepare = {};
    std::function<void()> learnt = {}; // the player has read it, or done what it says
    std::function<void()> finish = {}; // however it ends

    /// One that never comes for an id that nobody has registered.
    static const TutorialStep& find(const std::string& id);

    struct Rows {
        Rows(std::initializer_list<TutorialStep> steps) : Rows(std::span(steps.begin(), steps.size())) {}
        explicit Rows(std::span<const TutorialStep> steps);
    };

    // For `prepare`.

    /// These places are light, and only there touches reach the game. False when there are none.
    static bool light(TutorialVO& step, std::vector<BubbleVO> places);
    /// Stands on the place, or beside it when there is no room.
    static ArrowVO arrowOn(const BubbleVO& bubble)
    {
        return {.place = {bubble.place.center().x, bubble.place.y}, .target = bubble.place};
    }
    /// Of the usual message.
    static Point messageSize();
    enum class Side { BELOW, ON, ABOVE };
    /// The message comes to lie there, with this point in the middle.
    static void placeMessage(TutorialVO& step, Side side, Point point);
};
