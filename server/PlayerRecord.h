#pragma once

#include "codec/Value.h"

#include <string>

/// What the server keeps of a player: `userData`, `profile`, `items` … as the game reads them at its start.
struct PlayerRecord {
    /// What a change depends on besides the player.
    struct World {
        Value config;    // the game's tuning numbers
        int64_t now = 0; // seconds since 1970
    };

    static Value make(const std::string& user);
    /// Carries out a call that the game reports. One that changes nothing here, or makes no sense, leaves the record as
    /// it is.
    static void apply(const Value& record, const std::string& endpoint, const Value& params, const World& world);
    /// Gives back the lives that have grown since the last time.
    static void growLives(const Value& record, const World& world);
    /// Takes the progress of a guest over into the account of the same person.
    static void merge(const Value& record, const Value& guest);
};
