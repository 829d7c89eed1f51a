/*
 * Looks up entries of the layout tree by dotted keys and writes their values to display objects.
 * `ask` and `has` walk down `LAYOUT_DATA` one name at a time, and the functions for points,
 * rectangles and styles build on `ask`. A key passed as a `LayoutEntry` is looked up, and reported
 * if missing, before the called function runs; that function then finds an empty record and leaves
 * the object alone. `LAYOUT_DATA` must be filled before the first lookup.
 */
#include "utils/LayoutManager.h"

#include "base/Missing.h"
#include "display/Container.h"
#include "display/NineSlice.h"
#include "text/TextField.h"
#include "utils/AlignUtil.h"
#include "utils/MathUtil.h"
#include "utils/TextStyle.h"

#include <optional>

namespace {

/// Removes the first name from a key and returns it. Returns nothing at the end of the key or if two points follow each
/// other.
std::optional<std::string_view> takeKeyPart(std::string_view& key)
{
    // `find` gives `npos` for the last name, so both positions are limited to the key's size;
    // `remove_prefix` must not go beyond it. "a.b" gives "a" and leaves "b", which then gives "b"
    // and leaves "".
    const size_t point = std::min(key.find('.'), key.size());
    const std::string_view step = key.substr(0, point);
    key.remove_prefix(std::min(point + 1, key.size()));
    return step.empty() ? std::nullopt : std::optional(step);
}

bool isNineSlice(const DisplayObject& object)
{
    return dynamic_cast<const NineSlice*>(&object) != nullptr;
}

} // namespace

Value LayoutManager::ask(std::string_view id)
{
    Value value = LAYOUT_DATA;
    std::string_view rest = id;
    // The walk ends at the first empty name, so "A..b" gives the entry "A", and an empty key gives
    // the whole layout.
    while (const auto step = takeKeyPart(rest))
        value = value ? value[*step] : Value();
    if (value.isNone())
        Missing::report("layout", std::string(id));
    if (value["font"] == "MergePro-Bold") // some entries contain the name of the font's file
        value.set("font", "Merge Pro Bold");
    return value;
}

// Unlike `ask`, this reports nothing, so it suits entries that may be absent.
bool LayoutManager::has(std::string_view id)
{
    Value value = LAYOUT_DATA;
    for (std::string_view rest = id; !rest.empty();) {
        const auto step = takeKeyPart(rest);
        if (!step || !value)
            return false;
        value = value[*step];
    }
    // The loop accepts a point at the end, as nothing is left after it, and doesn't run at all for
    // an empty key. Both cases are refused here.
    return value && !id.empty() && !id.ends_with('.');
}

Point LayoutManager::askPoint(std::string_view id)
{
    const Value record = ask(id);
    return {record["x"].number(), record["y"].number()};
}

Rect LayoutManager::askRectangle(std::string_view id)
{
    const Value record = ask(id);
    return {record["x"].number(), record["y"].number(), record["width"].number(), record["height"].number()};
}

TextStyle LayoutManager::askStyle(std::string_view id, const Value& additions)
{
    TextStyle style(ask(id), additions);
    if (USE_CHINESE)
        style.font = "_sans";
    return style;
}

// `scale` and `rotation` get the same entry, so the key is looked up only once.
void LayoutManager::apply(DisplayObject* target, const LayoutEntry& source)
{
    const Value& record = source.record();
    if (!target || !record)
        return;
    if (record["x"])
        target->setX(record["x"].number());
    if (record["y"])
        target->setY(record["y"].number());
    scale(target, source);
    rotation(target, source);
    if (record["alpha"])
        target->setAlpha(record["alpha"].number());
}

// The offset is added to whatever position the object has by then. With an entry of only x = 10
// and an offset of 5, 5, an object at 0, 20 moves to 15, 25. A second call gives 15, 30, because
// only x is set anew.
void LayoutManager::position(DisplayObject* target, const LayoutEntry& source, Point offset)
{
    const Value& record = source.record();
    if (!target || !record)
        return;
    if (!record["x"].isNone())
        target->setX(record["x"].number());
    if (!record["y"].isNone())
        target->setY(record["y"].number());
    target->setPosition(target->position() + offset);
}

void LayoutManager::scale(DisplayObject* target, const LayoutEntry& source)
{
    const Value& record = source.record();
    if (!target || !record)
        return;
    // A scale wins over a size, separately for each axis. With scaleX 0.5 and width 200, an
    // ordinary object gets the scale, but a `NineSlice` or an object whose width is still 0 gets
    // the width.
    const bool takesScale = !isNineSlice(*target);
    if (record["scaleX"] && target->width() != 0 && takesScale)
        target->setScaleX(record["scaleX"].number());
    else if (record["width"])
        target->setWidth(record["width"].number());
    if (record["scaleY"] && target->height() != 0 && takesScale)
        target->setScaleY(record["scaleY"].number());
    else if (record["height"])
        target->setHeight(record["height"].number());
}

void LayoutManager::rotation(DisplayObject* target, const LayoutEntry& source)
{
    if (target && source.record()["rotation"])
        target->setRotation(source.record()["rotation"].number());
}

void LayoutManager::dimension(DisplayObject* target, const LayoutEntry& source, Point offset)
{
    const Value& record = source.record();
    if (!target || !record)
        return;
    // Unlike in `scale`, neither size is checked, so an entry with only a width changes the height
    // too.
    target->setWidth(record["width"].number() + offset.x);
    target->setHeight(record["height"].number() + offset.y);
}

void LayoutManager::roundParameters(DisplayObject& target)
{
    target.setWidth(MathUtil::round(target.width()));
    target.setHeight(MathUtil::round(target.height()));
    target.setPosition(MathUtil::round(target.x()), MathUtil::round(target.y()));
}

std::string LayoutManager::keyForOrientation(std::string_view view)
{
    constexpr double MIN_PHONE_RATIO = 1.9; // of width and height; on shorter stages the layout for tablets fits better
    const std::string key(view);
    if (!AlignUtil::isLandscape())
        return key + "_Portrait";
    // With a height of 1080 the limit is a width of 2052: 2340 counts as a phone, 1920 does not.
    // `has` keeps views without a phone layout from being reported.
    const bool isPhone = AlignUtil::STAGE_WIDTH >= MIN_PHONE_RATIO * AlignUtil::STAGE_HEIGHT;
    return isPhone && has(key + "_Phone") ? key + "_Phone" : key;
}

void LayoutManager::positionChildren(const Container& view, const std::string& layout)
{
    for (const Ref<DisplayObject>& child : view.children()) {
        const std::string key = layout + "." + child->name;
        // This check must come before the calls below, since turning the key into a `LayoutEntry`
        // would report each child that has no entry.
        if (child->name.empty() || !has(key))
            continue;
        if (auto* field = dynamic_cast<TextField*>(child.get())) {
            askStyle(key).applyTo(*field);
        } else {
            position(child.get(), key);
            scale(child.get(), key);
        }
    }
}

Point LayoutManager::getDefaultLayoutSize(bool isLandscape)
{
    // The list holds width and height for landscape, so [1024, 768] becomes 768, 1024 in portrait.
    const Value size = LAYOUT_DATA->operator[](LAYOUT_SIZE_TAG);
    const double width = size[0].number(), height = size[1].number();
    return isLandscape ? Point{width, height} : Point{height, width};
}
