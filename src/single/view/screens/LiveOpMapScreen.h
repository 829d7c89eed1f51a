#pragma once

#include "ui/Group.h"
#include "ui/Screen.h"
#include "ui/TouchSheet.h"
#include "view/bars/CoinsBar.h"
#include "view/bars/SettingsBar.h"
#include "view/liveops/LiveOpMap.h"

#include <string>

/// The screen of a live event: its map, and bars for the coins, the lives or energy and the remaining time.
/// The map is kept while a level of the event is played. When any other screen opens, the player leaves the event.
class LiveOpMapScreen : public Screen {
public:
    void show(const InitObject& init) override;
    void hide() override;
    void dispose() override;
    std::vector<std::string> getRequiredAssets(const InitObject& init) override;
    std::vector<std::string> getAssetsToUnload() override;

    /// Returns to the world map.
    void onClose();
    /// The areas on the display stage where bars and buttons cover the map.
    static std::vector<Rect> coveredMapAreas();

private:
    int _eventId = 0;
    Ref<LiveOpMap> _map;
    Ref<TouchSheet> _touchSheet; // null for a map that can't be scrolled
    Ref<Container> _bars;
    Ref<TextField> _txtTimeLeft;
    Ref<SettingsBar> _settingsBar;
    std::vector<std::string> _assetsToUnload; // unloaded with this screen; includes all stages that were shown

    const LiveOpVO* liveOp() const;
    static Ref<LiveOpMap> createMap(const LiveOpVO& op);
    void disposeMap();
    void createBars();
    void createTimeLeftText(const std::string& layout);
    void updateTimeLeft();
    void onBackKey();
    void onLoadingHided();
    void onCheckAvailable();
    void onEventsLoaded();
    void closeToolTips();
    void onResize();
};
