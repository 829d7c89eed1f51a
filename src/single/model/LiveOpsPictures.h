#pragma once

#include "base/Owner.h"
#include "controller/AssetsMap.h"
#include "model/vos/LiveOpVO.h"
#include "time/Timer.h"

#include <memory>
#include <string>
#include <vector>

/// The pictures of live events, which only the server has. They come while the game goes on, and nobody waits for them:
/// an event whose pictures are not here is not shown, and joins the others once they are ("liveOpsPicturesLoaded").
class LiveOpsPictures : public Owner {
public:
    explicit LiveOpsPictures(EventSender& dispatcher);

    /// All that these events need from now on. What can't be had is tried again.
    void load(const std::vector<Ref<LiveOpVO>>& events);

    /// The event's button on the world map and its panels can be shown.
    static bool areLoaded(const LiveOpVO& event);
    /// All that its own map shows is on the device.
    static bool hasMap(const LiveOpVO& event);
    /// All that the event's own map shows at its present stage.
    static AssetsMap::Paths ofMap(const LiveOpVO& event);
    /// A chest that is opened elsewhere, as far as it is on the device.
    static AssetsMap::Paths ofChest(const std::string& bundle);
    /// The picture below that map.
    static std::string ground(const LiveOpVO& event);

private:
    EventSender& _dispatcher;
    std::vector<AssetsMap::Paths> _onWorldMap; // of each event
    AssetsMap::Paths _all;
    std::unique_ptr<Owner> _download;
    Timer _nextTry;

    void fetch();
    void show();
    void onNetworkChanged();
};
