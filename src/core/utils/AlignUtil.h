#pragma once

#include "base/Static.h"
#include "display/DisplayObject.h"
#include "tween/Tween.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

/// Positions and scales display objects relative to the stage or to each other, and lets them fly along a curve. The
/// target is changed; the source is a display object or a rectangle in the coordinates of the target's parent.
struct AlignUtil {
    /// The size of the display stage in its own units. The application updates it when the window changes.
    inline static Static<double> STAGE_WIDTH{760};
    inline static Static<double> STAGE_HEIGHT{700};
    static constexpr double FLY_PATH_DURATION = 2; // seconds for a flight by `flyPath` that has no duration of its own
    /// Whether the positions of aligned objects are rounded to whole numbers.
    inline static Static<bool> ROUND_COORDINATES{false};

    // ---- align words, which layouts also use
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

    /// Returns "alignRight" for "alignLeft", "alignTop" for "alignBottom" and so on.
    static std::string oppositeDirection(std::string_view alignType);

    /// The object or rectangle to which a target is aligned.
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
        bool hasBounds() const { return _rect.has_value(); }
        const Rect& rect() const { return *_rect; }
        double rotation() const { return _object ? _object->rotation() : 0; }

    private:
        std::optional<Rect> _rect;
        const DisplayObject* _object = nullptr;
    };

    /// The bounds of all elements together, or nothing for an empty list.
    static std::optional<Rect> getMultiBounds(const std::vector<DisplayObject*>& elements);
    /// How far the target would have to move to be in the middle of the source, in whole units.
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
    /// Aligns by one of the align words. Does nothing for any other word.
    static void align(const Source& source, DisplayObject* target, std::string_view alignType, Point offsets = {});
    /// Aligns the elements to each other. `alignType` is one of the align words without a hyphen.
    static void multiAlign(const std::vector<DisplayObject*>& elements, std::string_view alignType);

    static void matchWidth(const DisplayObject* source, DisplayObject* target, double difference = 0);
    static void matchHeight(const DisplayObject* source, DisplayObject* target, double difference = 0);
    static void matchSize(const DisplayObject* source, DisplayObject* target, Point difference = {});
    static void samePosition(const DisplayObject* source, DisplayObject* target, Point offset = {});
    static void position(DisplayObject& target, double x, double y, bool roundCoordinates = true);
    /// `scaleY` 0 stands for `scaleX`.
    static void scale(DisplayObject& target, double scaleX, double scaleY = 0);

    /// Moves the pivot to the middle of the object. With `keepLocation`, the object stays where it is on the display.
    static void pivotCenter(DisplayObject* target, bool keepLocation = true);

    struct Fit {
        bool shrinkOnly = true;
        double differencePercentage = 1; // the part of the source's size that the target may fill
        bool invertFit = false;          // the target covers the whole source instead of lying within it
        double maxScale = 10;
        Point offsets = {};
    };
    /// Scales the target so that it fits into the source, without distorting it, and centres it there.
    static void fit(const Source& source, DisplayObject* target, const Fit& how);
    static void fit(const Source& source, DisplayObject* target) { fit(source, target, Fit()); }
    /// Scales and moves the target so that a part of it, `rect` in the target's own coordinates, fits into the source.
    /// Returns the new bounds of that part.
    static Rect fitRect(const Source& source, DisplayObject* target, Rect rect, double differencePercentage = 1);

    /// Moves the target to a side of the source where the stage has enough room, and returns the align word of that
    /// side.
    static std::string_view placeAround(const Source& source, DisplayObject* target, Point distance = {},
                                        Point screenPadding = {10, 10});
    /// Moves the target so that it is completely on the stage, and returns how far it was moved.
    static Point keepOnScreen(DisplayObject& target, Point padding = {});
    /// Moves the view to its position in the layout.
    static void fixPosition(DisplayObject& view, std::string_view key);
    /// Mirrors the object. `orientation` is `FLIP_HORIZONTAL` or `FLIP_VERTICAL`.
    static void flip(DisplayObject& object, std::string_view orientation);

    /// How an object flies. If `scale` is 0 it doesn't change, if `duration` is 0 it is `FLY_PATH_DURATION`, and if
    /// there are no points, the object flies in a curve to a random side.
    struct FlyPathOptions {
        double scale = 0;
        double duration = 0;
        double delay = 0;
        std::vector<Point> points = {}; // points between start and destination
        bool from = false;              // flies from the destination to the present position
        double curvatureFactor = 0.3;   // how far the curve leaves the straight line, as a part of the distance
        bool ballistic = false;         // the curve never goes below the straight line
        std::optional<Ease> ease = {};
    };
    /// Moves the target along a curve to the destination. `owner` has to live until the end of the flight. Use `then`
    /// of the returned tween to do something when the target lands.
    static Tween flyPath(Owner& owner, DisplayObject& target, Point destination, FlyPathOptions flight);
    static Tween flyPath(Owner& owner, DisplayObject& target, Point destination)
    {
        return flyPath(owner, target, destination, FlyPathOptions());
    }
    /// Like `flyPath`, but always with the same curve, to the left as seen in the direction of flight. So a flight to
    /// the right has an arc upwards.
    static Tween flyBalisticPath(Owner& owner, DisplayObject& target, Point destination, FlyPathOptions flight);

    static bool isLandscape() { return STAGE_WIDTH >= STAGE_HEIGHT; }
    static Point screenCenter() { return {STAGE_WIDTH / 2, STAGE_HEIGHT / 2}; }
    static Point screenSize() { return {STAGE_WIDTH, STAGE_HEIGHT}; }
    static Rect stageRect() { return {0, 0, STAGE_WIDTH, STAGE_HEIGHT}; }
    static Point localToLocal(const DisplayObject* source, const DisplayObject* target, Point point);
};
