#pragma once

#include "display/Container.h"
#include "display/Image.h"
#include "model/vos/LevelVO.h"
#include "text/TextField.h"

#include <string>
#include <vector>

/// An item in a row of items: its picture, how many of it the player has, and how many are needed. Items that were just
/// found fly into it.
class PossibleItem : public Container {
public:
    /// An item that was just found, with its pictures on the display stage.
    struct FoundItem {
        std::string name;
        int amount = 0;
        std::vector<Ref<Image>> icons;
    };

    /// Creates one view for each item of the level. Items that the player has not found in this level are grey.
    /// `itemToFlyIn` was just found and still has to fly in, so it is grey, too.
    static std::vector<Ref<PossibleItem>> createForLevel(const LevelVO& level, bool showLabel = true,
                                                         const std::string& itemToFlyIn = "");

    explicit PossibleItem(std::string itemName, int needed = 0, bool showLabel = true);

    const std::string& itemName() const { return _itemName; }
    /// The player has as many of this item as needed.
    bool isFound() const { return _isFound; }

    /// Makes the item grey until one flies in.
    void disable();
    /// Never shows the tick that normally marks an item of which the player has enough.
    void hideMark();
    void hideQuantities() { _txtAmount->setVisible(false); }

    /// If the found item is of this kind, keeps its pictures for `startToFly` and shows the amount without it.
    bool checkToShowNewItem(const FoundItem& item);
    /// If the found item is of this kind, shows the player's amount without it. Returns false if it is a different
    /// item.
    bool checkAmountNewItem(const std::string& name, int amount);
    /// Starts the flight of the kept pictures. `cnt` is the number of items before this one, which fly first. Returns
    /// false if there are no pictures.
    bool startToFly(int cnt, double duration = 1, double delay = 0);

private:
    const std::string _itemName;
    const int _neededCount;
    const bool _showLabel;
    bool _isFound;
    bool _isGrey = false; // the player has not found the item in this level
    bool _isCompletedMarkHidden = false;
    int _shownAmount = 0;
    Ref<Container> _picture;
    Ref<Image> _background, _icon, _completedMark;
    Ref<TextField> _txtAmount;
    std::vector<Ref<Image>> _iconsToFly;

    void updateLabel();
    void onIconLanded(const Ref<Image>& icon);
};
