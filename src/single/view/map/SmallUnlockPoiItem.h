#pragma once

#include "display/Container.h"
#include "display/Image.h"
#include "model/vos/LevelVO.h"
#include "text/TextField.h"

/// Something that a point of interest needs, in the tooltip of its node: how much of it there is, or that all is there.
class SmallUnlockPoiItem : public Container {
public:
    /// So many of them belong to earlier points of interest.
    SmallUnlockPoiItem(RequiredItem item, int itemOffset);

    const std::string& itemName() const { return _item.name; }
    const Ref<Image>& icon() const { return _icon; }
    bool solved() const { return _isSolved; }

    /// Added to what the player has: below 0 for what is still in the air.
    int fixRequiredValue() const { return _fixRequiredValue; }
    void setFixRequiredValue(int value);

private:
    const RequiredItem _item;
    const int _itemOffset;
    int _fixRequiredValue = 0;
    bool _isSolved = false;
    Ref<Image> _icon, _mark;
    Ref<TextField> _label;

    int owned() const;
    void count();
    void popMark();
};
