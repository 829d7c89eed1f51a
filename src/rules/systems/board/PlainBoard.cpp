/*
 * Deals a board of bare tiles in the constructor and later replays a sequence of matches on it,
 * checking each match against the tiles that are still there.
 */
#include "systems/board/PlainBoard.h"

PlainBoard::PlainBoard(const LevelVO& level, LevelVO::Symbols symbols, const std::string& task)
    : BoardUtils(level, std::move(symbols), static_cast<EventSender&>(*this))
{
    for (const LevelVO::Layer& layer : level.layout)
        for (const TilePlace& place : layer)
            grid().addTile(*_tiles.emplace_back(std::make_unique<ITile>(place)));
    const auto played = level.tasks.find(task);
    if (played != level.tasks.end())
        tasks().init({{task, std::make_shared<TaskVO>(played->second)}});
    fillBoard();
}

bool PlainBoard::removePairs(const PredictPairSystem::MatchSequence& pairs)
{
    for (const auto& [one, other] : pairs) {
        const bool isAllowed =
            !other ? one->isSingleTapTile() : grid().isSelectableTile(*other) && one->matches(*other);
        // Both tiles are checked before either is removed, so a forbidden match keeps its tiles,
        // while the pairs before it stay removed.
        if (!isAllowed || !grid().isSelectableTile(*one))
            return false;
        grid().removeTile(*one);
        if (other)
            grid().removeTile(*other);
    }
    return true;
}
