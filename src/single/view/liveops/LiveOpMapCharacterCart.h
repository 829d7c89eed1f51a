#pragma once

#include "view/liveops/LiveOpMapCharacter.h"

/// The guide of `LiveOpMapCart`: a mole beside the rails. She does not move to the levels, and says nothing. Her cart
/// fills with gold.
class LiveOpMapCharacterCart : public LiveOpMapCharacter {
public:
    using LiveOpMapCharacter::LiveOpMapCharacter;

    void emotion(const IMapControl* node, bool isWon, Callback callBack, const std::string& timing) override;
    void fly(const IMapControl* node, Callback callBack, const std::string& timing) override;
    void failFly(const IMapControl* node, Callback callBack) override;

    /// The mole arrives with an empty cart.
    void animateStart();
    /// Fills the cart. `percent` is how much of the stage is won.
    void showProgress(int percent);
    /// The mole drives away with a full cart.
    void moveToNextStage();

protected:
    void addAnimation(const std::string& name) override;
    void chargeIdleDialogue(bool) override {}
    void showDialogue(Callback) override {}
    void checkDialogue() override {}

private:
    Ref<Container> _cart; // contains the mole and the gold
    Ref<Clip> _goldClip;

    void createCart();
    void playIdleAnimation();
    void arriveWithoutMoving(const IMapControl* node, Callback callBack);
};
