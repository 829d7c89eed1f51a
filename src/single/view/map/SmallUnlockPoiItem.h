#pragma once

#include "display/Container.h"
#include "display/Image.h"
#include "model/vos/LevelVO.h"
#include "text/TextField.h"

/// An item in a house's tooltip: shows how many the player has and needs, or a check mark if that is enough.
class SmallUnlockPoiItem : public Container {
public:
    /// `itemOffset` is how many of these items earlier houses need.
    SmallUnlockPoiItem(RequiredItem item, int itemOffset);

    const std::string& itemName() const { return _item.name; }
    const Ref<Image>& icon() const { return _icon; }
    bool solved() const { return _hasEnoughItems; }

    /// Added to the number of items that the player has. Negative while items are still flying here.
    int fixRequiredValue() const { return _fixRequiredValue; }
    void setFixRequiredValue(int value);

private:
    const RequiredItem _item;
    const int _itemOffset;
    int _fixRequiredValue = 0;
    bool _hasEnoughItems = false;
    Ref<Image> _icon, _checkMark;
    Ref<TextField> _label;

    int owned() const;
    void updateCount();
    void animateCheckMark();
};
