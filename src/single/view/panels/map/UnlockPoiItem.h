#pragma once

#include "display/Container.h"
#include "display/Image.h"
#include "model/vos/LevelVO.h"
#include "text/TextField.h"
#include "ui/Button.h"

#include <functional>
#include <string>

/// The place of something that a point of interest needs: it is there, or so much of it is still missing.
class UnlockPoiItem : public Container {
public:
    /// What a tap on a missing one does.
    using OnFind = std::function<void(const std::string& itemName)>;

    /// So many of them belong to earlier points of interest.
    UnlockPoiItem(RequiredItem item, int itemOffset, OnFind onFind = {});

    const std::string& itemName() const { return _item.name; }
    bool solved() const { return _isSolved; }
    /// Shows what the player has by now.
    void update();

private:
    const RequiredItem _item;
    const int _itemOffset;
    bool _isSolved = false;
    Ref<Image> _support, _foundMark;
    Ref<TextField> _label;
    Ref<Button> _findButton;
};
