#pragma once

#include "codec/Value.h"

/// Passes the game data and the player record to the classes that use them, each time that both have been loaded. Each
/// class registers its reader functions next to its own code:
///
///     static void readTables(const Value& data) { ItemsModel::current().loadItems(data["ITEMS"]); }
///     static void readServerPlayer(const Value& record) { ItemsModel::current().loadUserItems(record["items"]); }
///
///     static const DataReaders::TablesReader tablesReader{readTables};
///     static const DataReaders::PlayerReader playerReader{DataReaders::POSSESSIONS, readServerPlayer};
///
/// Each `TuningReader` is called first, then each `TablesReader`, then each `PlayerReader` in the order of
/// `LoadingStep`. Readers of the same step must not depend on each other.
struct DataReaders {
    using Reader = void (*)(const Value& source);

    /// For constants and rules of a class. Called even if the game data does not contain them.
    struct TuningReader {
        explicit TuningReader(Reader read);
    };
    /// For tables that models store. `Context::config` and the texts can be used already.
    struct TablesReader {
        explicit TablesReader(Reader read);
    };

    enum LoadingStep { ACCOUNT, POSSESSIONS, PRODUCTS, EVENTS, MERCHANT, OFFERS };
    struct PlayerReader {
        /// `fromServer` reads the server's answer, `fromDevice` the stored record if the server can't be reached.
        PlayerReader(LoadingStep step, Reader fromServer, Reader fromDevice = nullptr);
    };

    static void readTuning(const Value& data);
    static void readTables(const Value& data);
    static void readServerPlayer(const Value& answer);
    static void readStoredPlayer(const Value& record);
};
