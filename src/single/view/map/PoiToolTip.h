#pragma once

#include "clip/Clip.h"
#include "view/map/NodeToolTip.h"
#include "view/map/SmallUnlockPoiItem.h"

/// What a point of interest needs. A padlock hangs on it until all is there.
class PoiToolTip : public NodeToolTip {
public:
    explicit PoiToolTip(int levelNo, const DisplayObject* node = nullptr);

    void update(bool updateItems = false) override;

    /// Something is still missing.
    bool checkToShowLock() const;
    void setShowLock(bool isShown);
    /// Answers with the seconds that this takes; 0 when there is nothing to break.
    double breakLock();

    /// None when it is not needed here.
    SmallUnlockPoiItem* getItemByName(std::string_view name) const;

private:
    const int _levelNo;
    Ref<Image> _lock;
    Weak<Clip> _breakingLock;

    void fill(Group& row) override;
};
