#pragma once

#include "base/Static.h"
#include "display/DisplayObject.h"
#include "tween/Tween.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

/// Places things: against the stage, against each other, on a curved way. Source and target lie in the same space; a
/// source is a display object or a rectangle.
struct AlignUtil {
    /// The size of the stage in its own units, kept up to date by the application.
    inline static Static<double> STAGE_WIDTH{760};
    inline static Static<double> STAGE_HEIGHT{700};
    static constexpr double FLY_PATH_DURATION = 2; // seconds
    /// Whether aligned places are whole numbers.
    inline static Static<bool> ROUND_COORDINATES{false};

    // The align words, as layouts name them.
    static constexpr std::string_view ALIGN_NONE = "alignNone";
    static constexpr std::string_view ALIGN_LEFT = "alignLeft", ALIGN_CENTER = "alignCenter",
                                      ALIGN_RIGHT = "alignRight";
    static constexpr std::string_view ALIGN_TOP = "alignTop", ALIGN_MIDDLE = "alignMiddle",
                                      ALIGN_BOTTOM = "alignBottom";
    static constexpr std::string_view ALIGN_CENTER_TOP = "alignCenter-alignTop";
    static constexpr std::string_view ALIGN_CENTER_MIDDLE = "alignCenter-alignMiddle";
    static constexpr std::string_view ALIGN_CENTER_BOTTOM = "alignCenter-alignBottom";
    static constexpr std::string_view ALIGN_LEFT_TOP = "alignLeft-alignTop";
    static constexpr std::string_view ALIGN_LEFT_MIDDLE = "alignLeft-alignMiddle";
    static constexpr std::string_view ALIGN_LEFT_BOTTOM = "alignLeft-alignBottom";
    static constexpr std::string_view ALIGN_RIGHT_TOP = "alignRight-alignTop";
    static constexpr std::string_view ALIGN_RIGHT_MIDDLE = "alignRight-alignMiddle";
    static constexpr std::string_view ALIGN_RIGHT_BOTTOM = "alignRight-alignBottom";
    static constexpr std::string_view FLIP_HORIZONTAL = "flipHorizontal", FLIP_VERTICAL = "flipVertical";

    /// Left for right, top for bottom.
    static std::string oppositeDirection(std::string_view alignType);

    /// What a target is placed against.
    class Source {
    public:
        Source(const Rect& rect) : _rect(rect) {}
        Source(const DisplayObject& object) : _rect(object.bounds()), _object(&object) {}
        Source(const DisplayObject* object) : _object(object)
        {
            if (object)
                _rect = object->bounds();
        }
        template <class T>
        Source(const Ref<T>& object) : Source(object.get())
        {
        }
        bool isThere() const { return _rect.has_value(); }
        const Rect& rect() const { return *_rect; }
        double rotation() const { return _object ? _object->rotation() : 0; }

    private:
        std::optional<Rect> _rect;
        const DisplayObject* _object = nullptr;
    };

    /// Around all of them; none for an empty list.
    static std::optional<Rect> getMultiBounds(const std::vector<DisplayObject*>& elements);
    /// The way, in whole units, that would put the target into the source's middle.
    static Point getCenterMiddle(const Source& source, const DisplayObject* target, Point offsets = {});

    static void center(const Source& source, DisplayObject* target, double offset = 0);
    static void left(const Source& source, DisplayObject* target, double offset = 0);
    static void right(const Source& source, DisplayObject* target, double offset = 0);
    static void middle(const Source& source, DisplayObject* target, double offset = 0);
    static void top(const Source& source, DisplayObject* target, double offset = 0);
    static void bottom(const Source& source, DisplayObject* target, double offset = 0);
    static void centerMiddle(const Source& source, DisplayObject* target, Point offsets = {});
    static void centerTop(const Source& source, DisplayObject* target, Point offsets = {})
    {
        align(source, target, ALIGN_CENTER_TOP, offsets);
    }
    static void centerBottom(const Source& source, DisplayObject* target, Point offsets = {})
    {
        align(source, target, ALIGN_CENTER_BOTTOM, offsets);
    }
    static void leftTop(const Source& source, DisplayObject* target, Point offsets = {})
    {
        align(source, target, ALIGN_LEFT_TOP, offsets);
    }
    static void leftMiddle(const Source& source, DisplayObject* target, Point offsets = {})
    {
        align(source, target, ALIGN_LEFT_MIDDLE, offsets);
    }
    static void leftBottom(const Source& source, DisplayObject* target, Point offsets = {})
    {
        align(source, target, ALIGN_LEFT_BOTTOM, offsets);
    }
    static void rightTop(const Source& source, DisplayObject* target, Point offsets = {})
    {
        align(source, target, ALIGN_RIGHT_TOP, offsets);
    }
    static void rightMiddle(const Source& source, DisplayObject* target, Point offsets = {})
    {
        align(source, target, ALIGN_RIGHT_MIDDLE, offsets);
    }
    static void rightBottom(const Source& source, DisplayObject* target, Point offsets = {})
    {
        align(source, target, ALIGN_RIGHT_BOTTOM, offsets);
    }
    /// Aligns by one of the words above; any other word changes nothing.
    static void align(const Source& source, DisplayObject* target, std::string_view alignType, Point offsets = {});
    /// Aligns the elements to each other, by one of the single words.
    static void multiAlign(const std::vector<DisplayObject*>& elements, std::string_view alignType);

    static void matchWidth(const DisplayObject* source, DisplayObject* target, double difference = 0);
    static void matchHeight(const DisplayObject* source, DisplayObject* target, double difference = 0);
    static void matchSize(const DisplayObject* source, DisplayObject* target, Point difference = {});
    static void samePosition(const DisplayObject* source, DisplayObject* target, Point offset = {});
    static void position(DisplayObject& target, double x, double y, bool roundCoordinates = true);
    /// A second scale of 0 takes the first.
    static void scale(DisplayObject& target, double scaleX, double scaleY = 0);

    /// Puts the pivot into the middle; the object stays where it is seen.
    static void pivotCenter(DisplayObject* target, bool keepLocation = true);

    struct Fit {
        bool shrinkOnly = true;
        double differencePercentage = 1; // of the source's size
        bool invertFit = false;          // covers the source instead of lying within it
        double maxScale = 10;
        Point offsets = {};
    };
    /// Scales the target evenly into the source and centres it there.
    static void fit(const Source& source, DisplayObject* target, const Fit& how);
    static void fit(const Source& source, DisplayObject* target) { fit(source, target, Fit()); }
    /// The same for a part of the target, in its own units; gives the place of the part.
    static Rect fitRect(const Source& source, DisplayObject* target, Rect rect, double differencePercentage = 1);

    /// Puts the target beside the source, where the stage has room, and tells on which side.
    static std::string_view placeAround(const Source& source, DisplayObject* target, Point distance = {},
                                        Point screenPadding = {10, 10});
    /// Moves the target back onto the stage and tells how far.
    static Point keepOnScreen(DisplayObject& target, Point padding = {});
    /// To the place that the layout has for the key.
    static void fixPosition(DisplayObject& view, std::string_view key);
    /// Mirrors in place.
    static void flip(DisplayObject& object, std::string_view orientation);

    /// How something flies. What is 0 or empty is chosen: the usual time, the present scale, a curve to one side.
    struct Flight {
        double scale = 0;
        double duration = 0;
        double delay = 0;
        std::vector<Point> points = {}; // on the way
        bool from = false;              // comes from the destination instead
        double curvatureFactor = 0.3;   // how far aside, as a part of the way
        bool ballistic = false;         // never bends downwards
        std::optional<Ease> ease = {};
    };
    /// Flies along a curve. Owned by whoever outlives the flight; `then` of the tween tells when it lands.
    static Tween flyPath(Owner& owner, DisplayObject& target, Point destination, Flight flight);
    static Tween flyPath(Owner& owner, DisplayObject& target, Point destination)
    {
        return flyPath(owner, target, destination, Flight());
    }
    /// Flies in an arc, thrown to the left of its way as seen on the screen: rightwards flights bend up.
    static Tween flyBalisticPath(Owner& owner, DisplayObject& target, Point destination, Flight flight);

    /// How the device is held.
    static bool isLandscape() { return STAGE_WIDTH >= STAGE_HEIGHT; }
    static Point screenCenter() { return {STAGE_WIDTH / 2, STAGE_HEIGHT / 2}; }
    static Point screenSize() { return {STAGE_WIDTH, STAGE_HEIGHT}; }
    static Rect stageRect() { return {0, 0, STAGE_WIDTH, STAGE_HEIGHT}; }
    static Point localToLocal(const DisplayObject* source, const DisplayObject* target, Point point);
};
