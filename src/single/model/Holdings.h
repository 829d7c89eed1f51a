#pragma once

#include "codec/Value.h"

/// What the player has of boosters and items. That is all that the device keeps of them: prices are the game data's.
struct Holdings {
    static Value write(const auto& all)
    {
        const Value list = Value::list();
        for (const auto& one : all) {
            const Value own = Value::record({{"name", one.name}, {"amount", one.amount}});
            if constexpr (requires { one.info; })
                own.set("info", one.info); // where it was got
            if (one.amount != 0 || own["info"])
                list.add(own);
        }
        return list;
    }
    /// Earlier versions have left more.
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
