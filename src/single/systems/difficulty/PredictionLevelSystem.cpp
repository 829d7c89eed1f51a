#include "systems/difficulty/PredictionLevelSystem.h"

void PredictionLevelSystem::startPrediction(BoardUtils& board)
{
    board.fillBoard();
    if (board.levelVO().rigEnabled)
        board.setWay(PredictPairSystem::predictTiles(board, getAttemptRangeByRig(board.levelVO().attemptRange)).way);
    board.initComplete();
}

/// How many tiles may be left at a dead end; one number alone asks for a way to win.
std::vector<int> PredictionLevelSystem::getAttemptRangeByRig(std::vector<int> range)
{
    if (range.empty())
        range = {0};
    if (rigMode != RigMode::RIGGED)
        return {range.size() == 2 ? range[1] : range[0]};
    return range.size() == 1 ? std::vector{0, range[0]} : range;
}
