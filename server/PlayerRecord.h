#pragma once

#include "Feature.h"

/// Combines the features' parts of a player's record.
struct PlayerRecord {
    static Value create(const std::string& user, const CallContext& context);
    /// Returns the record in the form that a starting game receives.
    static Value createGameStartResponse(const PlayerCall& call);
    /// Merges a guest's record into the account of the same person. `shared` is the part of the guest's progress that
    /// must not be added again: the record of a new player, or the record of an earlier guest from which this guest has
    /// continued and which the account has already merged.
    static void mergeGuest(const Value& record, const Value& guest, const Value& shared, const CallContext& context);
    static bool canHandleCall(std::string_view endpoint);
    /// Handles a queued call. Returns none if no feature answers it.
    static Value handleQueuedCall(const PlayerCall& call, std::string_view endpoint);
};
