#pragma once

#include <functional>
#include <map>
#include <utility>

/// Awards that the server has counted already and that the player still sees fly. Each counts on the device when it
/// lands; what is left counts at once when there is nobody any more to see it land.
class FlyingAwards {
public:
    using Credit = std::function<void()>;

    /// Gives what to call when it lands. That counts only once, and not after `clear`.
    Credit add(Credit credit)
    {
        const int id = ++_last;
        _due[id] = std::move(credit);
        return [this, id] {
            if (const auto landed = _due.extract(id))
                landed.mapped()();
        };
    }
    void landAll()
    {
        for (const auto& [id, credit] : std::exchange(_due, {}))
            credit();
    }
    /// The player's record has come anew and holds them.
    void clear() { _due.clear(); }

private:
    std::map<int, Credit> _due;
    int _last = 0;
};
