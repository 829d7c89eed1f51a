#pragma once

#include "view/liveops/LiveOpMapCharacter.h"

/// The mole beside the rails. She stays; her cart fills with gold.
class LiveOpMapCharacterCart : public LiveOpMapCharacter {
public:
    using LiveOpMapCharacter::LiveOpMapCharacter;

    void emotion(const IMapControl* node, bool isWon, Callback callBack, const std::string& timing) override;
    void fly(const IMapControl* node, Callback callBack, const std::string& timing) override;
    void failFly(const IMapControl* node, Callback callBack) override;

    /// She comes with an empty cart.
    void animateStart();
    /// So much of the stage is won.
    void showProgress(int percent);
    /// She drives off with a full one.
    void moveToNextStage();

protected:
    void addAnimation(const std::string& name) override;
    void chargeIdleDialogue(bool) override {}
    void showDialogue(Callback) override {}
    void checkDialogue() override {}

private:
    Ref<Container> _cart; // with her and the gold
    Ref<Clip> _gold;

    void build();
    void rest();
    void goTo(const IMapControl* node, Callback callBack);
};
