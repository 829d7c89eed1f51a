#pragma once

#include "Theme.h"

/// What the server keeps of a player, all themes together.
struct PlayerRecord {
    static Value make(const std::string& user, const World& world);
    /// What a starting game is told.
    static Value tell(const PlayerCall& call);
    /// Takes the progress of a guest over into the account of the same person, but for what is `shared`: the record
    /// from which this guest went on. That is a newcomer's, or an earlier guest's whom the account has taken over.
    static void merge(const Value& record, const Value& guest, const Value& shared, const World& world);
    static bool knows(std::string_view endpoint);
    /// Carries out what the game reports. None when there is nothing to say.
    static Value report(const PlayerCall& call, std::string_view endpoint);
};
