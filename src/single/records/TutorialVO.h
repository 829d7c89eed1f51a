#pragma once

#include "records/BubbleVO.h"

#include <array>
#include <optional>
#include <string>
#include <vector>

/// An arrow that points at something during a tutorial.
struct ArrowVO {
    Point position;             // of the arrow's tip, on the display stage
    double rotation = 0;        // in radians, clockwise; at 0 the arrow points down
    std::string direction = {}; // instead of a position: the side of the highlights, "left", "right", "up" or "down"
    Point offsets = {};         // added to that side's middle
    Rect target = {};           // if set, the arrow can be moved to another side of this area

    /// Reads an arrow from the tutorial table: a record, a list of x, y and rotation, or a name in the layout.
    static std::optional<ArrowVO> read(const Value& form);
};

/// Where a tutorial's message stands. For numbers that are 0, the panel takes the default size and finds a position
/// beside the highlights.
struct MessageBoundsVO {
    double x = 0, y = 0, width = 0, height = 0;
    std::optional<Point> offsets = {}; // distance from the highlights

    /// Reads the bounds from the tutorial table: a record, a list of x, y, width and height, or a name in the layout.
    static MessageBoundsVO read(const Value& form);
};

/// A step of a tutorial: a message, and the highlights and arrows that show what it is about.
struct TutorialVO {
    enum class Type {
        FORCED_CLICK, // the player has to tap a highlight; touches reach the game only there
        SIMPLE_CLICK  // any tap closes the step, and no touch reaches the game
    };

    std::string id;
    Type type = Type::FORCED_CLICK;
    std::string text; // key of the message's text
    std::vector<std::string> textParams;
    std::vector<Value> trigger;      // name of the occasion on which the step is shown, and perhaps a value
    bool persistency = false;        // once read, the step is never shown again on any device
    bool viewed = false;             // not shown again: it is open now, or the player has read it
    bool isPostponed = false;        // closed unread by the player: not shown again until the screen changes
    bool wasDismissedBefore = false; // closed unread before: if the player does it again, it counts as read
    bool wasShown = false;           // since the game was started, read or not

    MessageBoundsVO panel;
    std::string icon;                   // ends the name of the picture beside the message
    std::vector<BubbleVO> bubbles;      // the highlights
    std::vector<BubbleVO> touchBubbles; // where touches reach the game; ignored if there are no `bubbles`
    std::vector<ArrowVO> arrows;
    bool invisibleBubble = false;        // nothing is darkened
    std::optional<double> disablerAlpha; // opacity of the darkness around the highlights
    bool skipButton = false;
    std::string countClicksKey;  // name under which the first taps beside the highlights are reported
    double simpleClickDelay = 0; // seconds until a tap can close the step

    // ---- how the positions in the game data are converted to the display stage, see `TutorialGeometry`
    bool boardBubble = false; // positions are in tiles of the board
    std::string bubbleOrigin; // name of the view from which positions are measured
    Point bubblesOffset;
    double bubblesScale = 1;
    /// Whether positions keep their distance to the right and lower edge of the screen, first for landscape, then for
    /// portrait. Otherwise they keep their distance to the left and upper edge.
    std::array<bool, 2> stickToOppositeEdge{};

    /// The step's entry in the game data. It is read again whenever the step is shown, because positions in the layout
    /// depend on the device's orientation.
    Value tableEntry;

    static TutorialVO read(const Value& entry);
    /// The areas in which touches reach the game while the step is shown.
    std::vector<BubbleVO> touchAreas() const
    {
        return type == Type::SIMPLE_CLICK || bubbles.empty() ? std::vector<BubbleVO>() : touchBubbles;
    }
    Value triggerName() const { return trigger.empty() ? Value() : trigger[0]; }
    Value triggerValue() const { return trigger.size() > 1 ? trigger[1] : Value(); }
};
