#pragma once

#include "clip/Clip.h"
#include "view/map/NodeToolTip.h"
#include "view/map/SmallUnlockPoiItem.h"

/// The items that a house needs. A padlock is shown until the player has all of them.
class PoiToolTip : public NodeToolTip {
public:
    explicit PoiToolTip(int levelNo, const DisplayObject* node = nullptr);

    void update(bool updateItems = false) override;

    /// Whether items are still missing.
    bool checkToShowLock() const;
    void setLockVisible(bool isShown);
    /// Plays the animation of the breaking padlock. Returns its duration in seconds; 0 if there is no padlock.
    double breakLock();

    /// Returns null if the house does not need this item.
    SmallUnlockPoiItem* getItemByName(std::string_view name) const;

private:
    const int _levelNo;
    Ref<Image> _lock;
    Weak<Clip> _breakingLock;

    void fillSlotRow(Group& row) override;
};
