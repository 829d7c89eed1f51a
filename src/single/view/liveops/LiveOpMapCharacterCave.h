#pragma once

#include "view/liveops/LiveOpMapCharacterComplicated.h"

/// The world's guide in a paper boat. After a loss the boat sinks, and a new one appears at the first level of the
/// stage.
class LiveOpMapCharacterCave : public LiveOpMapCharacterComplicated {
public:
    using LiveOpMapCharacterComplicated::LiveOpMapCharacterComplicated;

    void failFly(const IMapControl* node, Callback callBack) override;
    double flyFailDelay() const override { return 1.5; }

protected:
    void addAnimation(const std::string& name) override;
    void applyDirection() override;

private:
    void sinkAndReturn(const Weak<const IMapControl>& node, const Callback& callBack);
};
