#pragma once

#include "base/Current.h"
#include "codec/Value.h"

/// Some players get other game data than the rest: a profile that came with their record replaces keys of `CONFIG`,
/// texts, tutorials, or whole tables.
class FeaturesProfileModel : public Current<FeaturesProfileModel> {
public:
    /// The game data as this player has it; what was given stays as it is. Without an answer of the server the profile
    /// of the last start counts.
    Value loadData(const Value& gameData, const Value& initData) const;
};
