#pragma once

#include "events/OpenPanelEvent.h"
#include "ui/Panel.h"
#include "view/panels/map/UnlockPoiItem.h"

#include <string>
#include <vector>

/// Base of the panels that show what a point of interest needs, on a shelf, and the key that it gives for it.
class PoiPanel : public Panel {
public:
    using Init = LevelInit;

    int poiLevelNo() const { return _levelNo; }

protected:
    struct Look {
        std::string layout;
        std::string subtitle; // the key of its text
        bool isKeyWon = false;
        std::function<void()> onClose = {}; // instead of `close`
        UnlockPoiItem::OnFind onFind = {};
    };
    /// False, and the panel closes, when there is no such point of interest.
    bool build(const Look& look);

    /// Asked for anew each time: another login replaces all levels.
    const LevelVO& poi() const;
    const std::vector<Ref<UnlockPoiItem>>& items() const { return _items; }

    /// An arrow at the button, unless a tutorial shows or the player has finished the level that is configured under
    /// this key.
    void pointAt(const DisplayObject& button, const char* lastLevelKey);

private:
    int _levelNo = 0;
    std::vector<Ref<UnlockPoiItem>> _items;
    bool _hasArrow = false;
};
