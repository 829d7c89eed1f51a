#pragma once

#include <cstdint>
#include <optional>
#include <string>

/// What the reports tell of the level in play and of the events for which levels count. Whoever plays levels answers
/// with it whenever a report is made.
struct PlayState {
    struct Event {
        std::string type; // "endgame", "merchant" or a live event's category
        std::string id;   // empty: there is none
        int step = 0;
        bool isPlayed = false;              // the level in play counts for it
        std::string tasks = {};             // stand in the place of the level's own; empty: they do not
        int attempts = 0;                   // the same
        int64_t secondsLeft = 0;            // until it expires
        std::optional<int64_t> expiry = {}; // the moment of it, as the event tells it
        int levels = 0;
        int levelsLeft = 0;
        int setNo = 0; // or its tier
        int passedRewards = 0;
    };

    int attempts = 1; // at this level, the present one included
    std::string tasks = {};
    std::optional<int> timeLeft = {}; // in seconds; none: it is played without time
    bool isRigged = false;            // its board was not dealt by chance
    bool isEasy = false;              // it was dealt for somebody who has lost often
    int tilesLeft = 0;
    bool hasBoughtHelpers = false;
    bool areZoneItemsCollected = false;
    bool hasNeededItem = false;
    double coinsMultiplier = 1; // of the subscription
    int sequentialDay = 0;      // of the daily bonus, from 0

    Event endGame = {};
    Event liveOp = {};
    Event merchant = {};

    /// The one to which the reports of this level belong.
    const Event* event() const
    {
        if (endGame.isPlayed)
            return &endGame;
        if (!liveOp.id.empty())
            return &liveOp;
        return merchant.isPlayed ? &merchant : nullptr;
    }
};
