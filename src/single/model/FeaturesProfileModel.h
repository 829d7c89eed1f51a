#pragma once

#include "base/Current.h"
#include "codec/Value.h"

/// Changes the game data for some players, for example to test other prices: a profile in the player record replaces
/// values of `CONFIG`, texts, tutorials, or whole tables.
class FeaturesProfileModel : public Current<FeaturesProfileModel> {
public:
    /// Returns the game data for this player; `gameData` itself is not changed. Without an answer of the server
    /// (`initData`), the profile of the last start is used.
    Value loadData(const Value& gameData, const Value& initData) const;
};
