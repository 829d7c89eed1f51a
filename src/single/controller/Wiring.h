#pragma once

#include "codec/Value.h"

/// How a feature gets its share of the game data and of the player's record, each time that both have arrived. It asks
/// for it beside its own code:
///
///     static const Wiring::Tables tables{[](const Value& data) { ItemsModel::current().loadItems(data["ITEMS"]); }};
///     static const Wiring::Player player{
///         Wiring::BELONGINGS,
///         [](const Value& answer) { ItemsModel::current().loadUserItems(answer["items"]); }, // the server's
///         [](const Value& stored) { ItemsModel::current().loadUserItems(stored["items"]); }}; // the device's own
///
/// Tuning comes first, then tables, then the player, in the order of the steps below. Readers of one step don't need
/// each other.
struct Wiring {
    using Reader = void (*)(const Value& source);

    /// Numbers and rules of a class, whether the data has them or not.
    struct Tuning {
        explicit Tuning(Reader read);
    };
    /// What models keep; `Context::config` and the texts are there.
    struct Tables {
        explicit Tables(Reader read);
    };

    enum Step { ACCOUNT, BELONGINGS, GOODS, EVENTS, VISITORS, OFFERS };
    struct Player {
        /// Without the server nothing is read if there is no second reader.
        Player(Step step, Reader fromServer, Reader fromDevice = nullptr);
    };

    static void readTuning(const Value& data);
    static void readTables(const Value& data);
    static void readPlayer(const Value& answer);
    static void readStoredPlayer(const Value& record);
};
