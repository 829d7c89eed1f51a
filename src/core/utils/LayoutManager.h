#pragma once

#include "base/Static.h"
#include "codec/Value.h"
#include "display/Geometry.h"

#include <string_view>

class Container;
class DisplayObject;
struct TextStyle;

/// Finds positions, sizes and text styles in the layout, a tree in the game data. A key has the names of the view, the
/// child and the property: "MapScreen.topBar.x". Functions that change an object do nothing if the entry is missing.
struct LayoutManager {
    static constexpr const char* LAYOUT_SIZE_TAG = "LayoutSize";

    inline static Static<Value> LAYOUT_DATA;
    /// The game's fonts don't contain the characters of the current language, so a font of the device is used.
    inline static Static<bool> USE_CHINESE{false};

    /// Returns the entry, or an empty value if it is missing, which is also reported.
    static Value ask(std::string_view id);
    /// False if the entry is missing, 0, "" or false.
    static bool has(std::string_view id);
    /// Returns 0, 0 if the entry is missing.
    static Point askPoint(std::string_view id);
    static Rect askRectangle(std::string_view id);
    /// Returns the text style of an entry. Fields that the entry doesn't have come from `additions`, all others from
    /// `TextStyle`.
    static TextStyle askStyle(std::string_view id, const Value& additions = {});

    /// A key of the layout, or an entry that was already found.
    class LayoutEntry {
    public:
        LayoutEntry(std::string_view key) : _record(ask(key)) {}
        LayoutEntry(const char* key) : _record(ask(key)) {}
        LayoutEntry(const std::string& key) : _record(ask(key)) {}
        LayoutEntry(Value record) : _record(std::move(record)) {}
        const Value& record() const { return _record; }

    private:
        Value _record;
    };

    /// Sets position, size or scale, rotation and opacity. Properties that are missing or 0 in the entry are not
    /// changed.
    static void apply(DisplayObject* target, const LayoutEntry& source);
    /// Sets only the position. Unlike in `apply`, a coordinate of 0 counts.
    static void position(DisplayObject* target, const LayoutEntry& source, Point offset = {});
    static void scale(DisplayObject* target, const LayoutEntry& source);
    static void rotation(DisplayObject* target, const LayoutEntry& source);
    static void dimension(DisplayObject* target, const LayoutEntry& source, Point offset = {});
    /// Rounds position and size to whole numbers.
    static void roundParameters(DisplayObject& target);

    /// The key of a view's layout for the present orientation, in portrait for example "PurchasePanel_Portrait". On a
    /// phone in landscape it is "PurchasePanel_Phone" if the view has such a layout.
    static std::string keyForOrientation(std::string_view view);
    /// Moves each child of a view to the position that the layout has for the child's name. Children without an entry
    /// are not changed.
    static void positionChildren(const Container& view, const std::string& layout);

    /// The size of the stage for which the layouts were made. Views use it to keep their distance from the right and
    /// lower edge on a stage of another size.
    static Point getDefaultLayoutSize(bool isLandscape = true);
};
