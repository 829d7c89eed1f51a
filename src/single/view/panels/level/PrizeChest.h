#pragma once

#include "clip/Clip.h"
#include "ui/Button.h"
#include "view/components/PossibleItem.h"

#include <functional>
#include <optional>
#include <string>

/// A chest to choose: free, for a price or for a film. Opened, it shows what was in it. Whoever made it decides on all
/// of this.
class PrizeChest : public Container {
public:
    /// Asks for the chest to be opened; by a film if the player has watched one for it.
    using OnUnlock = std::function<void(int index, bool isPaidByAd)>;

    /// A film has paid for it, which may still show: what will be in it is the player's now.
    using OnEarned = std::function<void()>;

    PrizeChest(int index, OnUnlock onUnlock, OnEarned onEarned = {});

    int index() const { return _index; }
    bool isOpened() const { return _isOpened; }

    /// As a tap on it does.
    void choose();

    int cost() const { return _cost; }
    /// 0 is free.
    void setCost(int cost);
    /// It can't be opened any more.
    void lock();
    /// From now on a film is offered instead of the price whenever there is one for this player.
    void checkAds();

    /// Once. The function is called when the player has seen the item, whose pictures are then given by `item`.
    void open(const std::string& itemName, int amount, double iconScale, std::function<void(PrizeChest&)> callBack);
    /// It was opened in an earlier play.
    void showOpen();
    /// Hands the pictures over, once.
    std::optional<PossibleItem::Found> item();

protected:
    static constexpr double OPEN = 1.7; // seconds until the lid stands open

    /// Once; false when it is open already.
    bool openLid();
    /// A picture comes up out of it, that much later.
    void rise(const Ref<Image>& icon, double scale, Point shift = {}, double delay = OPEN);

private:
    const int _index;
    const OnUnlock _onUnlock;
    const OnEarned _onEarned;
    int _cost = 0;
    bool _isOpened = false;
    std::optional<PossibleItem::Found> _found;
    Ref<Clip> _clip;
    Ref<Button> _chest, _unlockButton, _unlockFreeButton, _adsButton;
    Ref<TextField> _txtCost;

    void createPriceButton();
    void showPrice();
    void hideButtons();
    void updateAds();
    void dropAds();
    void onAdsOpenChest();
    void onAdWatched();
};
