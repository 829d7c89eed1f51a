#pragma once

#include "events/OpenAlertEvent.h"
#include "ui/OAlert.h"
#include "ui/Parts.h"

struct HelperVO;

/// The time or the moves of a level are over: offers a booster with which the player can go on, bought, from the stock,
/// or for a film. The level waits for the choice, and some seconds decide when the player does not.
///
/// Buying that fails for lack of coins opens the way to more of them. Each choice stands alone: while coins or a film
/// are on their way there is no other, and whoever comes back without them can choose again, and the seconds count on.
class BuyHelperAlert : public OAlert {
public:
    void createChildren() override;
    void onResize() override;

    /// Of the level, for who wants no more.
    const std::string& ending() const { return offer.ending; }

protected:
    struct Offer {
        std::string name;            // of its layout
        std::string helper;          // the booster
        std::string ending;          // of the level, when it is declined
        std::string title, useLabel; // keys of texts
        std::string film = {};       // the advert's placement, if there may be one
    };
    explicit BuyHelperAlert(Offer offer) : offer(std::move(offer)) { offsets = Point(); }

    Offer offer;
    bool isFree = false;  // the booster is a present
    bool isTutor = false; // a tutorial explains it: nothing is counted, nothing is for sale

    /// What the offer shows of its booster.
    virtual void createPictures(const Parts& parts, const HelperVO& helper) = 0;
    virtual void onOpened();
    /// The player seems to want no more.
    virtual void onEndGameClick() { askToLeave(); }
    void onBackKey() override { onEndGameClick(); }

    void decline();
    /// The seconds count on when he stays.
    void askToLeave();
    void stopCountdown() { _countdown.cancel(); }

    Ref<Button> helperButton, useButton, adsButton; // to buy it, to use one's own, to watch a film for it

private:
    bool _choiceMade = false;
    int _timer = 0; // seconds
    DelayedCall _countdown;
    Ref<TextField> _txtTimer, _txtBalance;

    void createButtons(const Parts& parts, const HelperVO& helper);
    void place();

    void count(int seconds);
    void tick(int times);
    /// False when the player has chosen already.
    bool choose();
    void onUseClick();
    void onBuyClick();
    void use();
    void onAdsClick();
    void offerAgain();

    void onUserData();
    void onAdsReady();
};
