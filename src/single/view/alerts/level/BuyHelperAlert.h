#pragma once

#include "events/OpenAlertEvent.h"
#include "ui/LayoutParts.h"
#include "ui/OAlert.h"

struct HelperVO;

/// Base of the alerts that open when the time or the moves of a level are over. They offer a booster with which the
/// player can go on: from his stock, for coins, or for watching an ad. A countdown ends the level if the player does
/// not choose. If coins are missing, the store opens. While the store or an ad is shown, the countdown stops and no
/// other button works. A player who returns without coins or a reward can choose again, and the countdown continues.
class BuyHelperAlert : public OAlert {
public:
    void createChildren() override;
    void onResize() override;

    /// How the level ends if the player declines the offer: one of the constants `GameModel::END_…`.
    const std::string& ending() const { return offer.ending; }

protected:
    struct Offer {
        std::string layout;                // the first part of the alert's layout keys
        std::string helper;                // the name of the offered booster
        std::string ending;                // how the level ends if the player declines the offer
        std::string title, useButtonLabel; // keys of texts
        std::string adPlacement = {};      // the placement of the ad; empty for none
    };
    explicit BuyHelperAlert(Offer offer) : offer(std::move(offer)) { offsets = Point(); }

    Offer offer;
    bool isFree = false;  // the booster is a gift, so neither a price nor an ad is shown
    bool isTutor = false; // a tutorial explains the alert, so there is no countdown and no price

    /// Creates the pictures and texts that describe the booster.
    virtual void createHelperPictures(const LayoutParts& parts, const HelperVO& helper) = 0;
    virtual void onAlertOpened();
    /// Called for the close button and the back key.
    virtual void onEndGameClick() { openExitAlert(); }
    void closeByBackKey() override { onEndGameClick(); }

    void declineOffer();
    /// Asks whether the player wants to leave the level. If he stays, the countdown continues.
    void openExitAlert();
    void stopCountdown() { _countdown.cancel(); }

    Ref<Button> helperButton, useButton, adsButton; // buys the booster, uses one from the stock, shows an ad for it

private:
    bool _hasPlayerChosen = false;
    int _secondsUntilDecline = 0; // until the offer counts as declined
    DelayedCall _countdown;
    Ref<TextField> _txtTimer, _txtBalance;

    void createButtons(const LayoutParts& parts, const HelperVO& helper);
    void updatePosition();

    void countDown(int seconds);
    void playTickSounds(int times);
    /// Stops the countdown and blocks other choices. Returns false if the player has chosen already.
    bool tryToRegisterChoice();
    void onUseClick();
    void onBuyClick();
    void useOfferedHelper();
    void onAdsClick();
    void resumeCountdownIfOnTop();

    void onUserDataChange();
    void onAdsReady();
};
