#pragma once

#include "model/vos/BubbleVO.h"

#include <array>
#include <optional>
#include <string>
#include <vector>

/// Points at something while a tutorial shows.
struct ArrowVO {
    Point place;                // of its tip, on the stage
    double rotation = 0;        // clockwise; at 0 it stands above the place
    std::string direction = {}; // instead of a place: the side of what is light, "left", "right", "up" or "down"
    Point offsets = {};         // from there
    Rect target = {};           // when it has one, the arrow may stand on any of its sides

    /// As tables write it: a record, a list of x, y and rotation, or a name in the layout.
    static std::optional<ArrowVO> read(const Value& form);
};

/// Where a tutorial's message stands. What is 0 is chosen: the usual size, and beside what is light.
struct MessagePlaceVO {
    double x = 0, y = 0, width = 0, height = 0;
    std::optional<Point> offsets = {}; // from what is light

    /// As tables write it: a record, a list of x, y, width and height, or a name in the layout.
    static MessagePlaceVO read(const Value& form);
};

/// One step of a tutorial: a sentence, and what it is about.
struct TutorialVO {
    enum class Type {
        FORCED_CLICK, // touches reach the game where the step lets them
        SIMPLE_CLICK  // none does: any tap closes it
    };

    std::string id;
    Type type = Type::FORCED_CLICK;
    std::string text; // the key of its sentence
    std::vector<std::string> textParams;
    std::vector<Value> trigger; // the name of its occasion, and perhaps a value
    bool persistency = false;   // once seen, it never comes again
    bool viewed = false;        // now or before
    bool isPutOff = false;      // tapped away unread: not on this screen again
    bool wasPutOff = false;     // once before: nobody is told a third time
    bool wasShown = false;      // in this run, whether it was read or not

    MessagePlaceVO panel;
    std::string icon;                   // ends the name of the picture beside the sentence
    std::vector<BubbleVO> bubbles;      // stay light
    std::vector<BubbleVO> touchBubbles; // let touches through; only with the former
    std::vector<ArrowVO> arrows;
    bool invisibleBubble = false;        // all stays light
    std::optional<double> disablerAlpha; // how dark the rest is
    bool skipButton = false;
    std::string countClicksKey;  // reports the first taps that miss, under this name
    double simpleClickDelay = 0; // seconds until a tap closes it

    // How the table's places become places on the stage; see `TutorialGeometry`.
    bool boardBubble = false; // they count in tiles
    std::string bubbleOrigin; // the view that they move and grow with
    Point bubblesOffset;
    double bubblesScale = 1;
    std::array<bool, 2> stickToOppositeEdge{}; // wide, upright: they keep their distance to the right and lower edge

    /// The entry of the table. It may name places of the layout, which depend on how the device is held: so it is read
    /// anew each time that the step shows.
    Value entry;

    static TutorialVO read(const Value& entry);
    /// While it shows, touches reach the game in these places alone.
    std::vector<BubbleVO> openPlaces() const
    {
        return type == Type::SIMPLE_CLICK || bubbles.empty() ? std::vector<BubbleVO>() : touchBubbles;
    }
    Value triggerName() const { return trigger.empty() ? Value() : trigger[0]; }
    Value triggerValue() const { return trigger.size() > 1 ? trigger[1] : Value(); }
};
