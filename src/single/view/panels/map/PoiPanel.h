#pragma once

#include "events/OpenPanelEvent.h"
#include "ui/Panel.h"
#include "view/panels/map/UnlockPoiItem.h"

#include <string>
#include <vector>

/// Base of the panels about a house. Shows the items that the house needs and the key that the player wins there.
class PoiPanel : public Panel {
public:
    using Init = LevelInit;

    int poiLevelNo() const { return _levelNo; }

protected:
    struct Appearance {
        std::string layout;
        std::string subtitle; // key of the subtitle's text
        bool isKeyWon = false;
        std::function<void()> onClose = {}; // called by the close button instead of `close`
        UnlockPoiItem::OnFind onFind = {};
    };
    /// Returns false, and closes the panel, if the house doesn't exist.
    bool createViews(const Appearance& appearance);

    /// The level is looked up each time, since a sign-in replaces all `LevelVO` objects.
    const LevelVO& poi() const;
    const std::vector<Ref<UnlockPoiItem>>& items() const { return _items; }

    /// Shows an arrow at the button, unless a tutorial is running or the player has finished the level that the
    /// configuration names under `lastLevelKey`.
    void pointAtButtonForBeginners(const DisplayObject& button, const char* lastLevelKey);

private:
    int _levelNo = 0;
    std::vector<Ref<UnlockPoiItem>> _items;
    bool _isArrowShown = false;
};
