#pragma once

#include "codec/Value.h"

/// Writes and reads how many boosters or items the player has. The device stores nothing else of them, because all
/// other fields come from the game data.
struct StoredAmounts {
    static Value write(const auto& all)
    {
        const Value list = Value::list();
        for (const auto& one : all) {
            const Value entry = Value::record({{"name", one.name}, {"amount", one.amount}});
            if constexpr (requires { one.info; })
                entry.set("info", one.info); // where an item was got
            if (one.amount != 0 || entry["info"])
                list.add(entry);
        }
        return list;
    }
    /// Ignores further fields that earlier versions have stored.
    static Value read(const Value& stored)
    {
        if (!stored.isList())
            return {};
        const Value list = Value::list();
        for (const Value& one : stored.items())
            list.add(Value::record({{"name", one["name"]}, {"amount", one["amount"]}, {"info", one["info"]}}));
        return list;
    }
};
