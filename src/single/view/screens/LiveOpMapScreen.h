#pragma once

#include "ui/Group.h"
#include "ui/Screen.h"
#include "ui/TouchSheet.h"
#include "view/bars/CoinsBar.h"
#include "view/bars/SettingsBar.h"
#include "view/liveops/LiveOpMap.h"

#include <string>

/// The map of a live event, and above it what the player has: coins, lives or energy, time.
///
/// While a level of the event is played the map waits as it is. Whatever else comes up, the event is left.
class LiveOpMapScreen : public Screen {
public:
    void show(const InitObject& init) override;
    void hide() override;
    void dispose() override;
    std::vector<std::string> getRequiredAssets(const InitObject& init) override;
    std::vector<std::string> getAssetsToUnload() override;

    /// Back to the world map.
    void onClose();
    /// What lies over the map, on the stage.
    static std::vector<Rect> covers();

private:
    int _eventId = 0;
    Ref<LiveOpMap> _map;
    Ref<TouchSheet> _sheet; // none for a map that does not move
    Ref<Container> _bars;
    Ref<TextField> _txtTimeLeft;
    Ref<SettingsBar> _settingsBar;
    std::vector<std::string> _ownAssets; // of all stages that were shown

    const LiveOpVO* op() const;
    static Ref<LiveOpMap> createMap(const LiveOpVO& op);
    void dropMap();
    void createBars();
    void createTimeLeft(const std::string& layout);
    void showTime();
    void onBackKey();
    void onLoadingHided();
    void onCheckAvailable();
    void onEventsLoaded();
    void closeToolTips();
    void onResize();
};
