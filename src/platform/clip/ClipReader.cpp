/*
 * Reads a bundle, a zip file with a `clips.json` and texture pages, into a `ClipContent` and
 * refuses it at the first error. The order matters: pictures are checked against the sizes of the
 * pages, parts look up pictures, and nested clips are checked last, when all timelines are known.
 * Parents and pivots are worked out here, so that each part ends up with ready appearances
 * relative to its clip, and playing needs no hierarchy of parts. The reading methods return false
 * once a message is stored, and `read` passes it to the caller.
 */
#include "clip/ClipReader.h"

#include "clip/ClipKeys.h"
#include "codec/Json.h"
#include "codec/Zip.h"

#include <algorithm>
#include <cmath>

namespace {

// Limits for time and memory, since bundles may come from the network.
constexpr size_t MAX_TEXTURE_PAGES = 16;
// For the whole bundle: `_appearanceCount` adds up over all timelines, with one appearance for
// each frame that a part is there.
constexpr size_t MAX_PART_APPEARANCES = 500'000;
constexpr int MAX_PICTURE_COPIES = 1000;
constexpr int MAX_NESTING_DEPTH = 30;
constexpr double MAX_PARTS_PER_CLIP = 10'000; // of a clip, including those of nested clips

// 3.0 passes and 3.5 does not. NaN fails the comparisons, so callers can cast the number to `int`
// if the limits fit into it.
bool isInteger(const Value& value, int least, int most)
{
    const double number = value.number();
    return value.isNumber() && number >= least && number <= most && number == std::floor(number);
}

bool isPair(const Value& value)
{
    return value.isList() && value.size() == 2 && std::isfinite(value[0].number()) && std::isfinite(value[1].number());
}

Point readPointFromPair(const Value& pair)
{
    return {pair[0].number(), pair[1].number()};
}

Matrix translation(Point by)
{
    return {1, 0, 0, 1, by.x, by.y};
}

} // namespace

std::optional<ClipContent> ClipReader::read(std::string bytes, ReadPicture readPicture, std::string& error)
{
    ClipReader reader;
    const auto load = [&reader, readPicture](std::string bytes) {
        const auto zip = Zip::open(std::move(bytes));
        const auto json = zip ? zip->read("clips.json") : std::nullopt;
        if (!json)
            return reader.fail("no clips.json in it");
        const auto description = Json::read(*json, &reader._error);
        if (!description)
            return false;
        const Value pages = (*description)["pages"];
        if (pages.size() > MAX_TEXTURE_PAGES)
            return reader.fail("too many pages");
        for (const Value& name : pages.items()) {
            auto file = zip->read(name.view());
            // `readPicture` may read just the size, which is enough for the checks below. The
            // encoded file is kept for decoding the pixels later.
            auto pixels = file ? readPicture(*file) : std::nullopt;
            if (!pixels)
                return reader.fail("page " + name.text() + " is missing or damaged");
            reader._content.pages.push_back({std::move(*pixels), std::move(*file)});
        }
        reader._content.scale = (*description)["scale"].number();
        // Written as a negation, so that NaN is refused as well.
        if (!(reader._content.scale > 0.01 && reader._content.scale < 100))
            return reader.fail("it has no scale");
        if (!reader.readPictures((*description)["pictures"]))
            return false;
        const Value timelines = (*description)["timelines"];
        for (const auto [name, timeline] : timelines.members())
            if (!reader.readTimeline(std::string(name), timeline))
                return false;
        return reader.checkNestingDepth();
    };
    if (load(std::move(bytes)))
        return std::move(reader._content);
    error = reader._error;
    return {};
}

bool ClipReader::fail(const std::string& error)
{
    _error = error;
    return false;
}

bool ClipReader::readPictures(const Value& pictures)
{
    for (const auto [name, source] : pictures.members()) {
        ClipContent::Picture picture;
        picture.page = static_cast<size_t>(std::max<int64_t>(0, source["page"].integer()));
        Texture::Region& region = picture.region;
        const std::pair<const char*, int*> numbers[] = {{"x", &region.x},
                                                        {"y", &region.y},
                                                        {"width", &region.width},
                                                        {"height", &region.height},
                                                        {"left", &region.left},
                                                        {"top", &region.top},
                                                        {"fullWidth", &region.fullWidth},
                                                        {"fullHeight", &region.fullHeight}};
        // The limit of 32768 also keeps the sums below, such as x + width, far inside the range of
        // `int`.
        for (const auto& [key, number] : numbers) {
            if (!isInteger(source[key], 0, 1 << 15))
                return fail("picture " + std::string(name) + " has no " + key);
            *number = static_cast<int>(source[key].integer());
        }
        const Pixels* page = picture.page < _content.pages.size() ? &_content.pages[picture.page].pixels : nullptr;
        if (!page || region.x + region.width > page->width || region.y + region.height > page->height)
            return fail("picture " + std::string(name) + " lies outside of its page");
        if (source.has("origin") && !isPair(source["origin"]))
            return fail("picture " + std::string(name) + " has no right origin");
        picture.origin = readPointFromPair(source["origin"]);
        _content.pictures.emplace(name, picture);
    }
    return true;
}

bool ClipReader::readTimeline(const std::string& name, const Value& source)
{
    ClipTimeline timeline;
    // The number of frames comes first, because labels, events and parts are checked against it.
    if (!isInteger(source["frames"], 1, ClipTimeline::MAX_FRAMES))
        return fail(name + ": frames is no whole number from 1 to 10000");
    timeline.frameCount = static_cast<int>(source["frames"].integer());
    if (source.has("frameRate"))
        timeline.frameRate = source["frameRate"].number();
    if (!(timeline.frameRate > 0 && timeline.frameRate <= 1000))
        return fail(name + ": frameRate is not above 0");
    if (const Value bounds = source["bounds"]; !bounds.isNone()) {
        timeline.bounds = Rect{bounds[0].number(), bounds[1].number(), bounds[2].number(), bounds[3].number()};
        // An infinite or NaN operand makes the sum or product not finite, so one test covers two
        // numbers.
        if (!std::isfinite(timeline.bounds->x + timeline.bounds->y) ||
            !std::isfinite(timeline.bounds->width * timeline.bounds->height))
            return fail(name + ": bounds are not [x, y, width, height]");
    }
    if (!readLabelsAndEvents(name, source, timeline))
        return false;
    const Value parts = source["parts"];
    for (const Value& part : parts.items())
        if (!readPart(name + ", part " + std::to_string(timeline.parts.size() + 1), part, timeline))
            return false;
    _content.timelines.emplace(name, std::move(timeline));
    return true;
}

bool ClipReader::readLabelsAndEvents(const std::string& name, const Value& source, ClipTimeline& timeline)
{
    const auto isFrame = [&timeline](const Value& value) { return isInteger(value, 1, timeline.frameCount); };
    const Value labels = source["labels"], events = source["events"];
    for (const auto [label, frames] : labels.members()) {
        // A single number lets the label last until the end: with 40 frames, 12 means 12 to 40,
        // and [12, 20] means 12 to 20.
        const Value first = frames.isList() ? frames[0] : frames;
        const Value last = frames.isList() ? frames[1] : Value(timeline.frameCount);
        if (!isFrame(first) || !isFrame(last) || last.integer() < first.integer())
            return fail(name + ": label " + std::string(label) + " names no frames");
        timeline.labels[std::string(label)] = {static_cast<int>(first.integer()), static_cast<int>(last.integer())};
    }
    for (const auto [event, frames] : events.members()) {
        // A single frame is treated as a list of one, so that an event may name one frame or
        // several.
        const Value all = frames.isList() ? frames : Value::list({frames});
        for (const Value& frame : all.items()) {
            if (!isFrame(frame))
                return fail(name + ": event " + std::string(event) + " names no frame");
            timeline.events.emplace(static_cast<int>(frame.integer()), event);
        }
    }
    return true;
}

bool ClipReader::readPart(const std::string& place, const Value& source, ClipTimeline& timeline)
{
    ClipPart part;
    part.name = source["name"].text();
    part.lastFrame = timeline.frameCount;
    if (const Value on = source["on"]; !on.isNone()) {
        // The first number is checked before it becomes the lower limit of the second, so the
        // range has at least one frame.
        if (!isInteger(on[0], 1, timeline.frameCount) ||
            !isInteger(on[1], static_cast<int>(on[0].integer()), timeline.frameCount))
            return fail(place + ": \"on\" names no frames");
        part.firstFrame = static_cast<int>(on[0].integer()), part.lastFrame = static_cast<int>(on[1].integer());
    }
    if (!readKindAndContent(place, source, part))
        return false;

    const ClipPart* parent = nullptr;
    if (source.has("in")) {
        // Looking only at earlier parts rules out cycles and means that the parent's appearances
        // are finished, with its own parents included. The parent must cover the part's range,
        // because the loop below asks for its appearance at each of these frames.
        const auto found = std::ranges::find(timeline.parts, source["in"].view(), &ClipPart::name);
        if (found == timeline.parts.end() || found->firstFrame > part.firstFrame || found->lastFrame < part.lastFrame)
            return fail(place + ": it lies in no part that comes before it and is there as long");
        // Stays valid until the `push_back` at the end, which may move the parts.
        parent = &*found;
    }

    const Value pivot = source["pivot"];
    if (!pivot.isNone() && !isPair(pivot))
        return fail(place + ": pivot is no pair of numbers");
    ClipKeys keys(readPointFromPair(pivot));
    if (const std::string error = keys.read(source, timeline.frameCount); !error.empty())
        return fail(place + ": " + error);
    // `part.pivot` is measured from the content's top left corner, while the file measures from
    // the content's origin: for a text of 200 by 50, whose corner is at (-100, -25), a pivot of
    // (0, 0) becomes (100, 25).
    part.pivot = readPointFromPair(pivot) - part.contentTopLeft;
    // Counted before the loop, so that a bundle over the limit fails before it fills the memory.
    // Frames 5 to 8 are four appearances.
    _appearanceCount += static_cast<size_t>(part.lastFrame - part.firstFrame + 1);
    if (_appearanceCount > MAX_PART_APPEARANCES)
        return fail("it holds too much");
    for (int frame = part.firstFrame; frame <= part.lastFrame; ++frame) {
        ClipPart::Appearance appearance = keys.appearanceAt(frame);
        if (parent) {
            const ClipPart::Appearance& outer = parent->appearanceAt(frame);
            // The parent's stored matrix ends with the shift to its own top left corner. Taking
            // this back first lets the part be placed relative to the parent's origin.
            appearance.matrix = outer.matrix * translation(parent->contentTopLeft * -1) * appearance.matrix;
            // The alphas multiply, so 0.5 inside 0.5 gives 0.25, and a jump of the parent is a
            // jump of the part.
            appearance.alpha *= outer.alpha;
            appearance.skipsInterpolation |= outer.skipsInterpolation;
        }
        appearance.matrix = appearance.matrix * translation(part.contentTopLeft);
        part.appearances.push_back(appearance);
    }
    // One appearance then stands for the whole range, which saves memory and tells
    // `Clip::updateParts` that there is nothing to interpolate.
    if (std::ranges::all_of(part.appearances,
                            [&part](const auto& appearance) { return appearance == part.appearances[0]; }))
        part.appearances.resize(1);
    part.appearances.shrink_to_fit();
    timeline.parts.push_back(std::move(part));
    return true;
}

bool ClipReader::readKindAndContent(const std::string& place, const Value& source, ClipPart& part)
{
    // The first of these keys that is there decides the kind; without any, the part keeps its
    // default kind.
    if (source.has("picture")) {
        part.kind = ClipPart::Kind::PICTURE;
        part.source = source["picture"].text();
        const auto picture = _content.pictures.find(part.source);
        if (picture == _content.pictures.end())
            return fail(place + ": no picture is called \"" + part.source + "\"");
        part.contentTopLeft = picture->second.origin;
    } else if (source.has("clip")) {
        // The clip may be defined further down in the file, so `checkNestingDepth` looks for it
        // later.
        part.kind = ClipPart::Kind::CLIP;
        part.source = source["clip"].text();
        part.followsParentFrame = bool(source["locked"]);
    } else if (source.has("text")) {
        part.kind = ClipPart::Kind::TEXT;
        ClipPart::TextProperties& letters = part.textProperties;
        letters = {source["text"].text(), source["font"].text(), source["width"].number(), source["height"].number(),
                   source["size"].number()};
        if (!(letters.width > 0 && letters.height > 0 && letters.size > 0))
            return fail(place + ": a text needs width, height and size");
        // The origin of a text is its centre.
        part.contentTopLeft = {-letters.width / 2, -letters.height / 2};
        if (const Value outline = source["outline"]; !outline.isNone()) {
            letters.outlineColor = readClipColor(outline[0].view()).value_or(0);
            letters.outline = outline[1].number();
        }
    }
    if (const Value copies = source["copies"]; !copies.isNone()) {
        if (part.kind != ClipPart::Kind::PICTURE || !isInteger(copies[0], 1, MAX_PICTURE_COPIES))
            return fail(place + ": copies is no number of pictures");
        part.copies = static_cast<int>(copies[0].integer());
        part.copyOffset = {copies[1].number(), copies[2].number()};
    }
    return true;
}

/// Fails if a clip contains itself, an unknown clip, or too many parts.
bool ClipReader::checkNestingDepth()
{
    std::map<std::string_view, double> counts; // the number of parts by clip name; -1 while a clip is being counted
    const auto count = [&](const auto& self, std::string_view name, int depth) -> double {
        const auto timeline = _content.timelines.find(name);
        if (timeline == _content.timelines.end())
            return fail("no timeline is called \"" + std::string(name) + "\""), -1;
        // Finding the -1 again means that the clip is among those around it, so it contains
        // itself. Finished counts are reused, which keeps nested clips that several others share
        // from being walked through again and again.
        const auto [known, isNew] = counts.emplace(timeline->first, -1);
        if (depth > MAX_NESTING_DEPTH || (!isNew && known->second < 0))
            return fail(std::string(name) + " contains itself"), -1;
        if (!isNew)
            return known->second;
        // A clip with five copies of a picture counts 6, and one that holds this clip twice counts
        // 13.
        double all = 1;
        for (const ClipPart& part : timeline->second.parts) {
            const double inside = part.kind == ClipPart::Kind::CLIP ? self(self, part.source, depth + 1) : part.copies;
            if (inside < 0)
                return -1;
            all += inside;
        }
        if (all > MAX_PARTS_PER_CLIP)
            return fail(std::string(name) + " has too many parts"), -1;
        return counts[timeline->first] = all;
    };
    // Starts from each timeline, because any of them can be created by name. A finished count is
    // at least 1, so a result that is not above 0 is a failure.
    return std::ranges::all_of(_content.timelines, [&](const auto& entry) { return count(count, entry.first, 0) > 0; });
}
