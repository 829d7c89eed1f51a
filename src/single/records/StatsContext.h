#pragma once

#include <cstdint>
#include <optional>
#include <string>

/// The state of the current attempt and of all events in which it counts. The game provides it for every report to the
/// statistics service.
struct StatsContext {
    struct SpecialEvent {
        std::string type; // "endgame" (endless levels), "merchant" or the category of a live event
        std::string id;   // empty if there is no such event
        int step = 0;
        bool includesCurrentLevel = false;   // the current level counts for this event
        std::string taskNames = {};          // replace the tasks of the level; empty if the event has none
        int attempts = 0;                    // replace the attempts of the level; 0 if the event does not count them
        int64_t secondsLeft = 0;             // until the event ends
        std::optional<int64_t> endTime = {}; // server time at which the event ends, in seconds
        int levels = 0;
        int levelsLeft = 0;
        int setNo = 0;         // the number of the set of endless levels, or the event's tier
        int passedRewards = 0; // the merchant's parcels that the player has won
    };

    int maxLevel = 0;           // the highest level that the player has won, not counting houses
    int levelNo = 0;            // the level of the current attempt, or of the last one
    std::string levelMode = {}; // "normal" or "poi"
    int attempts = 1;           // how often the level was started, including the current attempt
    std::string taskNames = {};
    std::optional<int> timeLeft = {}; // seconds; none if the level has no time limit
    bool isRigged = false;            // the board was not dealt at random
    bool isEasy = false;              // the board was made easier because the player had lost often
    int tilesLeft = 0;
    bool hasBoughtHelpers = false;
    bool areZoneItemsCollected = false;
    bool levelHasNeededItem = false;
    double coinsMultiplier = 1; // given by the subscription
    int dailyBonusDay = 0;      // from 0; counts days in a row

    SpecialEvent endlessLevels = {};
    SpecialEvent liveOp = {};
    SpecialEvent merchant = {};

    /// The event to which reports about the current level belong; null for none.
    const SpecialEvent* event() const
    {
        if (endlessLevels.includesCurrentLevel)
            return &endlessLevels;
        if (!liveOp.id.empty())
            return &liveOp;
        return merchant.includesCurrentLevel ? &merchant : nullptr;
    }
};
