#pragma once

#include "base/Static.h"
#include "codec/Value.h"
#include "display/Geometry.h"

#include <string_view>

class Container;
class DisplayObject;
struct TextStyle;

/// Finds places, sizes and text styles in the layout tree of the game data, by dotted keys: the view, then the child,
/// then what is wanted of it ("MapScreen.topBar.x"). What is not there changes nothing.
struct LayoutManager {
    static constexpr const char* LAYOUT_SIZE_TAG = "LayoutSize";

    inline static Static<Value> LAYOUT_DATA;
    /// The locale's letters are not in the game's fonts.
    inline static Static<bool> USE_CHINESE{false};

    /// None when a step is missing.
    static Value ask(std::string_view id);
    /// Whether the key leads to something other than 0, "" or none.
    static bool has(std::string_view id);
    /// 0, 0 without a record.
    static Point askPoint(std::string_view id);
    static Rect askRectangle(std::string_view id);
    /// The record wins over the additions, these over the usual style.
    static TextStyle askStyle(std::string_view id, const Value& additions = {});

    /// A key, or the record itself.
    class Source {
    public:
        Source(std::string_view key) : _record(ask(key)) {}
        Source(const char* key) : _record(ask(key)) {}
        Source(const std::string& key) : _record(ask(key)) {}
        Source(Value record) : _record(std::move(record)) {}
        const Value& record() const { return _record; }

    private:
        Value _record;
    };

    /// Place, size or scale, turn and alpha; what is 0 in the record stays as it is.
    static void apply(DisplayObject* target, const Source& source);
    /// The place alone, 0 included.
    static void position(DisplayObject* target, const Source& source, Point offset = {});
    static void scale(DisplayObject* target, const Source& source);
    static void rotation(DisplayObject* target, const Source& source);
    static void dimension(DisplayObject* target, const Source& source, Point offset = {});
    /// Rounds place and size to whole numbers.
    static void roundParameters(DisplayObject& target);

    /// The layout of a view for the way in which the device is held: upright it is "LevelEndPanel_Portrait".
    static std::string held(std::string_view view);
    /// Puts each child of a view, by its name, to its place in a layout; what the layout does not know stays.
    static void arrange(const Container& view, const std::string& layout);

    /// The size that the layouts are made for; views keep their distance to the right and lower edge by it.
    static Point getDefaultLayoutSize(bool isLandscape = true);
};
