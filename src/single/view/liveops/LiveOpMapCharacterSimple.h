#pragma once

#include "view/liveops/LiveOpMapCharacter.h"

/// The guide of training events: a young bird that flutters from branch to branch and says nothing.
class LiveOpMapCharacterSimple : public LiveOpMapCharacter {
public:
    using LiveOpMapCharacter::LiveOpMapCharacter;

    void emotion(const IMapControl* node, bool isWon, Callback callBack, const std::string& timing) override;
    void fly(const IMapControl* node, Callback callBack, const std::string& timing) override;
    void failFly(const IMapControl* node, Callback callBack) override;
    double flyDelay() const override { return 0.5; }
    double flyDuration() const override { return 1.5; }

protected:
    void flyToPos(Point target, int facing) override;
    Ref<Clip> createClip(const std::string& name) const override;
    void chargeIdleDialogue(bool) override {}
    void showDialogue(Callback) override {}
    void checkDialogue() override {}

private:
    void onStartMoving();
};
