#pragma once

/// Brings the player of the running game forward without playing.
struct Progress {
    /// All levels up to this one are won, their items found, and the houses and gates behind them open.
    static void reach(int levelNo);
};
