#pragma once

#include "model/vos/UserVO.h"

/// A player whom the server has lost, with all that he had, while his device still has it. The server hears of it once
/// more, in the calls by which it heard of it first. What only the server keeps, such as live events, begins anew.
struct Restoration {
    /// This player has won levels on this device of which the server knows nothing, though nothing waits to be
    /// reported: it tells of these levels. Whoever was deleted there has begun anew.
    static bool isDue(const Value& answer, const UserVO::Levels& known);
    /// Reports it all to the account of the answer, which is the player's from now on. Then the server has to be asked
    /// again. The game data tells what the server pays by itself.
    static void begin(const Value& answer, const Value& gameData);
};
