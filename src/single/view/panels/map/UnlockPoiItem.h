#pragma once

#include "display/Container.h"
#include "display/Image.h"
#include "model/vos/LevelVO.h"
#include "text/TextField.h"
#include "ui/Button.h"

#include <functional>
#include <string>

/// An item that a house needs: marked if the player has enough of it, otherwise with the amount that he has.
class UnlockPoiItem : public Container {
public:
    /// Called when the player taps an item that is missing.
    using OnFind = std::function<void(const std::string& itemName)>;

    /// `itemOffset` is the amount of the item that earlier houses of the zone need.
    UnlockPoiItem(RequiredItem item, int itemOffset, OnFind onFind = {});

    const std::string& itemName() const { return _item.name; }
    bool solved() const { return _hasEnoughItems; }
    /// Updates the amount that the player has.
    void update();

private:
    const RequiredItem _item;
    const int _itemOffset;
    bool _hasEnoughItems = false;
    Ref<Image> _background, _foundMark;
    Ref<TextField> _label;
    Ref<Button> _findButton;
};
