#pragma once

#include "clip/Clip.h"
#include "ui/Button.h"
#include "view/components/PossibleItem.h"

#include <functional>
#include <optional>
#include <string>

/// A chest that the player opens for free, for coins or by watching an ad. An open chest shows its item. The panel
/// decides about the price and the item.
class PrizeChest : public Container {
public:
    /// Called when the player wants to open the chest. `isPaidByAd` is true if he has watched an ad for it.
    using OnUnlock = std::function<void(int index, bool isPaidByAd)>;

    /// Called when an ad has earned the chest. The ad may still be visible, but the item belongs to the player from now
    /// on.
    using OnEarned = std::function<void()>;

    PrizeChest(int index, OnUnlock onUnlock, OnEarned onEarned = {});

    int index() const { return _index; }
    bool isOpened() const { return _isOpened; }

    /// Does the same as a tap on the chest.
    void simulateTap();

    int cost() const { return _cost; }
    /// `cost` is 0 if the chest is free.
    void setCost(int cost);
    /// The player can't open the chest any more.
    void disableOpening();
    /// From now on, the player can watch an ad instead of paying, whenever an ad is ready.
    void checkAds();

    /// Opens the chest and shows the item. `callBack` is called when the player has seen the item; `item` then returns
    /// its pictures. Does nothing if the chest is open.
    void open(const std::string& itemName, int amount, double iconScale, std::function<void(PrizeChest&)> callBack);
    /// Shows the chest open and empty, since the player opened it in an earlier attempt.
    void showAsOpened();
    /// Returns the found item and its pictures, but only once, since the pictures then move to the panel.
    std::optional<PossibleItem::FoundItem> item();

protected:
    static constexpr double LID_OPENING_DURATION = 1.7; // in seconds

    /// Returns false if the chest is open already.
    bool tryToOpenLid();
    /// An icon rises out of the chest after `delay` seconds.
    void raiseIcon(const Ref<Image>& icon, double scale, Point shift = {}, double delay = LID_OPENING_DURATION);

private:
    const int _index;
    const OnUnlock _onUnlock;
    const OnEarned _onAdRewardEarned;
    int _cost = 0;
    bool _isOpened = false;
    std::optional<PossibleItem::FoundItem> _foundItem;
    Ref<Clip> _clip;
    Ref<Button> _chest, _unlockButton, _unlockFreeButton, _adsButton;
    Ref<TextField> _txtCost;

    void createPriceButton();
    void showPrice();
    void hideButtons();
    void updateAdButton();
    void hideAdButton();
    void onAdsOpenChest();
    void onAdWatched();
};
