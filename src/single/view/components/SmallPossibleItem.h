#pragma once

#include "display/Container.h"
#include "display/Image.h"
#include "text/TextField.h"

#include <string>

/// An item that can be found in a level, shown in the level's tooltip.
class SmallPossibleItem : public Container {
public:
    SmallPossibleItem(std::string itemName, int needed, int levelNo);

    /// Leaves only the picture.
    void hideAmount();
    /// With `useFilter`, the item is grey if the player has not found it in this level.
    void update(bool useFilter = false);

private:
    const std::string _itemName;
    const int _needed, _levelNo;
    Ref<Image> _completedMark;
    Ref<TextField> _txtAmount;
};
