#pragma once

#include "model/vos/LevelVO.h"

#include <optional>
#include <string_view>

/// Reads a level from its row in the game data, where boards and positions are short texts. Malformed parts of a text
/// are skipped and logged; the rest of the level is used.
struct Serializer {
    static LevelVO deserializeLevel(const Value& row);
    /// "1.1,3.1|2.1" lists the x and y of each tile, layer by layer.
    static std::vector<LevelVO::Layer> deserializeLayout(std::string_view text);
    static std::vector<std::string> deserializeExcludedTiles(std::string_view text);
    /// "0.1.1-0.3.1-11" lists layer, x and y of two or more tiles, then the symbol that they share.
    static std::vector<FixedTiles> deserializePairs(std::string_view text);
    /// "0.1.1-0.3.1|1.2.1-0.7.1" lists the tiles of each match of a winning order.
    static std::vector<std::vector<TilePlace>> deserializeWay(std::string_view text);
    static std::map<std::string, TaskVO> deserializeTasks(const Value& tasks);
    /// Reads "120,340".
    static Point deserializePoint(std::string_view text);

private:
    static std::optional<TilePlace> readTilePlace(std::string_view text);
};
