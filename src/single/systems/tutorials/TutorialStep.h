#pragma once

#include "model/vos/TutorialVO.h"

#include <functional>
#include <initializer_list>
#include <span>
#include <string>

/// What a step of a tutorial needs beside its entry in the table: the places that only the views know, and what else
/// happens when it comes and goes. Each is registered by its id:
///
///     static const TutorialStep::Rows rows{{.id = "level2_2_play", .isAnywhere = true, .prepare = lightPlayButton}};
struct TutorialStep {
    std::string id;
    bool isAnywhere = false;   // it may show on any screen, and not in a level alone
    bool isRepeatable = false; // it comes again at its next occasion
    bool leadsOn = false;      // the next step takes its place at once, so that the two read as one
    bool followsOn = false;    // the other side of it
    std::string helper = {};   // the booster that it teaches: it waits until the player has that
    std::string standsFor = {}; // the step that teaches the same: whoever had this one has had that one, too
    const char* shown = nullptr;
    const char* closed = nullptr; // what is reported then
    /// Writes where it points. When it finds nothing to light, the sentence stands alone and any tap closes it.
    std::function<void(TutorialVO& step)> prepare = {};
    /// What it speaks of is there. Without that the step does not come, and goes if it shows.
    std::function<bool()> isDue = {};
    std::function<void()> learnt = {}; // the player has read it, or done what it says
    std::function<void()> finish = {}; // however it ends

    /// An empty one for a step that needs nothing.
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
};
