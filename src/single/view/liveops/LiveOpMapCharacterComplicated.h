#pragma once

#include "view/liveops/LiveOpMapCharacter.h"

/// The world's guide in a vehicle that glides from level to level.
class LiveOpMapCharacterComplicated : public LiveOpMapCharacter {
public:
    using LiveOpMapCharacter::LiveOpMapCharacter;

    void fly(const IMapControl* node, Callback callBack, const std::string& timing) override;
    void failFly(const IMapControl* node, Callback callBack) override;
    double flyDelay() const override { return 0; }
    double flyDuration() const override { return 2; }

protected:
    Ref<Clip> vehicle; // contains the guide's clip

    const Clip* visibleClip() const override { return vehicle.get(); }
    void flyToPos(Point target, int facing) override;
    void addAnimation(const std::string& name) override;
    /// Makes the guide look in the current direction. The vehicle is not mirrored.
    virtual void applyDirection();
    std::string dialogueDirection() const override;
};
