#pragma once

#include "display/Container.h"
#include "display/Image.h"
#include "text/TextField.h"

#include <string>

/// Something to collect on a level, in the tooltip of its node.
class SmallPossibleItem : public Container {
public:
    SmallPossibleItem(std::string itemName, int needed, int levelNo);

    /// For good: the picture alone stays.
    void hideAmount();
    /// With the filter, what was not got on the level is grey.
    void update(bool useFilter = false);

private:
    const std::string _itemName;
    const int _needed, _levelNo;
    Ref<Image> _mark;
    Ref<TextField> _txtAmount;
};
