#pragma once

#include "view/liveops/LiveOpMapCharacterComplicated.h"

/// The world's guide in a boat of paper. After a loss it is soaked, and a new one is folded where the stage began.
class LiveOpMapCharacterCave : public LiveOpMapCharacterComplicated {
public:
    using LiveOpMapCharacterComplicated::LiveOpMapCharacterComplicated;

    void failFly(const IMapControl* node, Callback callBack) override;
    double flyFailDelay() const override { return 1.5; }

protected:
    void addAnimation(const std::string& name) override;
    void face() override;

private:
    void sink(const Weak<const IMapControl>& node, const Callback& callBack);
};
