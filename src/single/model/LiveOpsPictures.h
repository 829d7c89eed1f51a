#pragma once

#include "base/Owner.h"
#include "model/AssetsMap.h"
#include "records/LiveOpVO.h"
#include "time/Timer.h"

#include <memory>
#include <string>
#include <vector>

/// Downloads the pictures of live events in the background. An event is not shown until its pictures are loaded; then
/// "liveOpsPicturesLoaded" is sent.
class LiveOpsPictures : public Owner {
public:
    explicit LiveOpsPictures(EventSender& dispatcher);

    /// Downloads all pictures of these events. Repeats that if some could not be loaded.
    void load(const std::vector<Ref<LiveOpVO>>& events);

    /// The pictures for the event's panels and its button on the world map are loaded.
    static bool areLoaded(const LiveOpVO& event);
    static bool isMapOnDevice(const LiveOpVO& event);
    /// The files for the event's own map at its current stage.
    static AssetsMap::Paths eventMapFiles(const LiveOpVO& event);
    /// The files for an event's chest that is opened on another screen. If they are not on the device, the default
    /// chest is used.
    static AssetsMap::Paths chestFiles(const std::string& bundle);
    static std::string mapBackground(const LiveOpVO& event);
    /// The picture behind the board in the event's levels. Empty if it is not on the device.
    static std::string boardBackground(const LiveOpVO& event);

private:
    EventSender& _dispatcher;
    std::vector<AssetsMap::Paths> _worldMapFiles; // for each event, what its button on the world map shows
    AssetsMap::Paths _allFiles;
    std::unique_ptr<Owner> _downloadOwner;
    Timer _retryTimer;

    void downloadMissingFiles();
    void loadDownloadedPictures();
    void onNetworkChanged();
};
