/*
 * Turns one row of game data into a `LevelVO`. `deserializeLevel` addresses the row's columns by
 * fixed position and the parameters in column 3 by name, and hands each packed text to the method
 * for its format. Those methods cut the text at its separators into views, convert the pieces to
 * numbers and check every tile place against the board's limits before storing it. Nothing is kept
 * between calls, but inside `deserializeLevel` the number, mode and level must be set before the
 * zone that is derived from them.
 */
#include "model/Serializer.h"

#include "model/WorldPlan.h"
#include "systems/board/BoardConfig.h"
#include "utils/LogUtil.h"

#include <algorithm>
#include <bitset>
#include <charconv>
#include <cmath>

namespace {

constexpr int MAX_TILES_PER_LEVEL = BoardConfig::MAX_LAYERS * BoardConfig::BOARD_WIDTH * BoardConfig::BOARD_HEIGHT;
constexpr int64_t MAX_REQUIRED_ITEMS = 1'000'000; // small enough that the sum over all levels fits an int

// Keeps empty parts, so n separators give n + 1 parts and an empty text gives one empty part.
// Callers rely on this when they read the first or last part unchecked. The parts are views into
// `text` and must not outlive it.
std::vector<std::string_view> split(std::string_view text, char separator)
{
    std::vector<std::string_view> parts;
    parts.reserve(static_cast<size_t>(std::ranges::count(text, separator)) + 1);
    for (size_t end; (end = text.find(separator)) != text.npos; text.remove_prefix(end + 1))
        parts.push_back(text.substr(0, end));
    parts.push_back(text);
    return parts;
}

/// Returns the part before the next separator and removes both from `text`.
std::string_view takePart(std::string_view& text, char separator)
{
    // Without a separator, `find` returns `npos` and the whole rest becomes the part. The `min`
    // below then keeps `remove_prefix` from going past the end.
    const std::string_view part = text.substr(0, text.find(separator));
    text.remove_prefix(std::min(text.size(), part.size() + 1));
    return part;
}

bool isEmptyOrNull(std::string_view text)
{
    return text.empty() || text == "null";
}

/// Returns -1 if the text is not a whole number from 0 on.
int readWholeNumber(std::string_view text)
{
    int number = -1;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    // The number must fill the whole text, so "3x" gives -1, as do an empty text and a number too
    // large for an int.
    return error == std::errc() && end == text.data() + text.size() ? number : -1;
}

// Also rejects the -1 of `readWholeNumber`. The last column and row are excluded: the largest
// `posX` is `COLUMNS - 2`.
bool isInGrid(const TilePlace& place)
{
    const auto fits = [](int place, int size) { return place >= 0 && place < size; };
    return fits(place.posX, BoardConfig::COLUMNS - 1) && fits(place.posY, BoardConfig::ROWS - 1) &&
           fits(place.layer, BoardConfig::MAX_LAYERS);
}

void logBadPosition(std::string_view text)
{
    LogUtil::log("No place on the board: " + std::string(text));
}

} // namespace

std::vector<LevelVO::Layer> Serializer::deserializeLayout(std::string_view text)
{
    std::vector<LevelVO::Layer> layers;
    if (isEmptyOrNull(text))
        return layers;
    for (const std::string_view group : split(text, '|')) {
        // The layer's number is its index, so an empty group still adds a layer: in "1.1||2.1" the
        // second tile lies on layer 2.
        const int no = static_cast<int>(layers.size());
        LevelVO::Layer& layer = layers.emplace_back();
        layer.reserve(static_cast<size_t>(std::ranges::count(group, ',')) + 1);
        std::bitset<BoardConfig::COLUMNS * BoardConfig::ROWS> taken;
        for (std::string_view items = group; !items.empty();) {
            const std::string_view item = takePart(items, ',');
            std::string_view fields = item;
            // `x` is initialised before `y`, so the fields are taken in the order of the text. A
            // missing field reads as -1 and fails the grid check.
            const int x = readWholeNumber(takePart(fields, '.')), y = readWholeNumber(takePart(fields, '.'));
            const TilePlace place{no, x, y};
            if (!isInGrid(place))
                logBadPosition(item);
            else if (auto isTaken = taken[static_cast<size_t>(y * BoardConfig::COLUMNS + x)]; !isTaken) {
                // `isTaken` is a reference object into the bitset, so this marks the cell in
                // `taken`. A plain bool would lose the mark, and a repeated place would be stored
                // twice.
                isTaken = true;
                layer.push_back(place);
            }
        }
    }
    // The surplus layers are empty, because `isInGrid` refused their tiles.
    if (layers.size() > BoardConfig::MAX_LAYERS)
        layers.resize(BoardConfig::MAX_LAYERS);
    return layers;
}

std::vector<std::string> Serializer::deserializeExcludedTiles(std::string_view text)
{
    std::vector<std::string> symbols;
    if (!isEmptyOrNull(text))
        for (const std::string_view symbol : split(text, ','))
            symbols.emplace_back(symbol);
    return symbols;
}

// Needs exactly three fields, layer first: "0.3.1" is layer 0, x 3, y 1.
std::optional<TilePlace> Serializer::readTilePlace(std::string_view text)
{
    const auto fields = split(text, '.');
    if (fields.size() != 3)
        return {};
    const TilePlace place{readWholeNumber(fields[0]), readWholeNumber(fields[1]), readWholeNumber(fields[2])};
    return isInGrid(place) ? std::optional(place) : std::nullopt;
}

std::vector<FixedTiles> Serializer::deserializePairs(std::string_view text)
{
    std::vector<FixedTiles> all;
    if (isEmptyOrNull(text))
        return all;
    for (const std::string_view entry : split(text, '|')) {
        // The last part is the symbol. "0.1.1-0.3.1-11" has three parts, so it is a pair with
        // symbol "11"; the parts must be counted before the symbol is popped.
        auto parts = split(entry, '-');
        FixedTiles tiles{.symbol = std::string(parts.back()), .isPair = parts.size() == 3};
        parts.pop_back();
        for (const std::string_view part : parts)
            if (const auto place = readTilePlace(part))
                tiles.places.push_back(*place);
        // A pair with an unreadable place is dropped whole, while a larger group keeps the places
        // that could be read.
        if (tiles.isPair && tiles.places.size() != 2)
            logBadPosition(entry);
        else
            all.push_back(std::move(tiles));
    }
    return all;
}

std::vector<std::vector<TilePlace>> Serializer::deserializeWay(std::string_view text)
{
    std::vector<std::vector<TilePlace>> way;
    if (isEmptyOrNull(text))
        return way;
    for (const std::string_view step : split(text, '|')) {
        // Added before its places are read, so each step keeps its index even if a place is
        // skipped.
        auto& places = way.emplace_back();
        for (const std::string_view part : split(step, '-'))
            if (const auto place = readTilePlace(part))
                places.push_back(*place);
    }
    return way;
}

std::map<std::string, TaskVO> Serializer::deserializeTasks(const Value& tasks)
{
    std::map<std::string, TaskVO> all;
    // If two tasks have the same type, the later one replaces the earlier.
    for (const Value& task : tasks.items())
        all[task["type"].text()] = fromValue<TaskVO>(task);
    return all;
}

Point Serializer::deserializePoint(std::string_view text)
{
    const auto fields = split(text, ',');
    const auto number = [](std::string_view field) {
        const double value = Value(field).number();
        return std::isfinite(value) ? value : 0;
    };
    // "120" gives (120, 0), and a part that is not finite becomes 0.
    return {number(fields[0]), fields.size() > 1 ? number(fields[1]) : 0};
}

LevelVO Serializer::deserializeLevel(const Value& row)
{
    const Value params = row[3];
    const auto whole = [&params](const char* name) { return static_cast<int>(params[name].integer()); };
    const auto numbers = [&params](const char* name) {
        const Value given = params[name];
        std::vector<int> list;
        list.reserve(given.items().size());
        // Clamped as a 64-bit number first, so that a huge value cannot wrap in the cast to int.
        for (const Value& number : given.items())
            list.push_back(static_cast<int>(std::clamp<int64_t>(number.integer(), 0, MAX_TILES_PER_LEVEL)));
        return list;
    };

    LevelVO level;
    level.number = static_cast<int>(row[0].integer());
    level.mode = row[1].text();
    level.map = static_cast<int>(row[8].integer());
    level.pos = deserializePoint(row[7].view());
    level.level = whole("level");
    // For `POI_LEVEL` this is a third of the level, rounded up: 6 gives 2, and 7 gives 2 + 1 = 3.
    level.zone = level.mode == LevelVO::NORMAL_LEVEL ? WorldPlan::zoneOf(level.number)
                 : level.mode == LevelVO::POI_LEVEL  ? level.level / 3 + (level.level % 3 > 0)
                                                     : 0;

    level.layout = deserializeLayout(row[4].view());
    level.excludedTiles = deserializeExcludedTiles(row[5].view());
    level.pairs = deserializePairs(row[6].view());
    level.way = deserializeWay(params["way"].view());
    level.tilesDuplicate = numbers("tilesDuplicate");
    level.easyTilesDuplicate = numbers("easyTilesDuplicate");
    if (level.mode != LevelVO::POI_LEVEL) {
        level.goldDuplicate = numbers("goldDuplicate");
        level.suitsDuplicate = numbers("suitsDuplicate");
        level.easyGoldDuplicate = numbers("easyGoldDuplicate");
        level.easySuitsDuplicate = numbers("easySuitsDuplicate");
    }
    level.incidentalHints = whole("incidentalHints");
    level.incidentalBombs = whole("incidentalBombs");

    level.score = whole("score");
    // A shorter list is ignored, because the third entry is read below.
    if (row[2].items().size() >= 3)
        level.stars = fromValue<std::vector<double>>(row[2]);
    // A third value other than 0 is raised to at least 100: 80 becomes 100, while 150 and 0 stay.
    if (!level.stars.empty() && level.stars[2] != 0)
        level.stars[2] = std::max(100.0, level.stars[2]);
    level.tasks = deserializeTasks(params["tasks"]);
    for (const Value& item : params["items"].items())
        level.items.emplace_back(item.items().begin(), item.items().end());
    if (params["rigDifficulty"])
        level.rigDifficulty = params["rigDifficulty"].text();
    level.rigEnabled = whole("rigEnabled") == 1;
    level.attemptRange = numbers("attemptRange");

    level.order = whole("order");
    level.maxLevel = whole("maxLevel");
    level.time = whole("time");
    const double multiplier = params["timeMultiplier"].number();
    level.timeMultiplier = std::isfinite(multiplier) ? multiplier : 0;
    for (const Value& item : params["requiredItems"].items())
        level.requiredItems.push_back(
            {item[0].text(), static_cast<int>(std::clamp<int64_t>(item[1].integer(), 0, MAX_REQUIRED_ITEMS))});

    level.chrOffsetX = whole("chrOffsetX");
    level.chrOffsetY = whole("chrOffsetY");
    // 0 becomes 1; other values, such as -1, are kept.
    level.chrDir = whole("chrDir") == 0 ? 1 : whole("chrDir");
    level.prOffsetX = whole("prOffsetX");
    level.prOffsetY = whole("prOffsetY");
    return level;
}
