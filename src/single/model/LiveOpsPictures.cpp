#include "model/LiveOpsPictures.h"

#include "controller/Context.h"
#include "events/LiveOpsEvent.h"
#include "events/ScreenEvent.h"
#include "managers/AssetsManager.h"

#include <algorithm>

namespace {

constexpr auto NEXT_TRY = 30s;

AssetsMap::LiveOpArt artOf(const LiveOpVO& event)
{
    return {.artName = event.artName(),
            .category = event.category,
            .bgArt = event.bgArt(),
            .isCart = event.isCart(),
            .isCave = event.isCave(),
            .hasCharacter = event.hasCharacter(),
            .maxPlatformNo = event.maxPlatformNo()};
}

AssetsMap::Paths ofWorldMap(const LiveOpVO& event)
{
    return AssetsMap::getLiveOpBaseAtlases(event.artName(), event.panelArt());
}

bool areOnDevice(const AssetsMap::Paths& paths)
{
    return std::ranges::all_of(paths,
                               [](const std::string& path) { return AssetsManager::current().hasCashedFile(path); });
}

} // namespace

LiveOpsPictures::LiveOpsPictures(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    listen(dispatcher, ScreenEvent::NETWORK_STATUS_CHANGED, &LiveOpsPictures::onNetworkChanged);
}

std::string LiveOpsPictures::ground(const LiveOpVO& event)
{
    return AssetsMap::getLiveOpGround(artOf(event), event.getCurrentStageNo());
}

AssetsMap::Paths LiveOpsPictures::ofMap(const LiveOpVO& event)
{
    return AssetsMap::getLiveOpMapExternal(artOf(event), event.getCurrentStageNo());
}

AssetsMap::Paths LiveOpsPictures::ofChest(const std::string& bundle)
{
    const AssetsMap::Paths packaged = AssetsMap::getLiveOpMapAtlases(true), own = AssetsMap::getLiveOpBundle(bundle);
    return areOnDevice(own) ? own : packaged;
}

bool LiveOpsPictures::areLoaded(const LiveOpVO& event)
{
    // The merchant's pictures are part of the game.
    return event.isCounter() || AssetsManager::current().areLoaded(ofWorldMap(event));
}

bool LiveOpsPictures::hasMap(const LiveOpVO& event)
{
    return event.isCounter() || areOnDevice(ofMap(event));
}

void LiveOpsPictures::load(const std::vector<Ref<LiveOpVO>>& events)
{
    _onWorldMap.clear();
    _all.clear();
    for (const Ref<LiveOpVO>& event : events) {
        if (event->isCounter())
            continue;
        _onWorldMap.push_back(ofWorldMap(*event));
        for (const AssetsMap::Paths& some : {_onWorldMap.back(), ofMap(*event)})
            _all.insert(_all.end(), some.begin(), some.end());
    }
    show();
    fetch();
}

/// Downloads all files that are missing. Earlier revisions stay on the device until all files of the new one are there.
void LiveOpsPictures::fetch()
{
    _nextTry.stop();
    _download = std::make_unique<Owner>(); // cancels an earlier download
    AssetsManager::current().fetch(*_download, _all, [this](bool areAllHere) {
        show();
        if (areAllHere)
            AssetsManager::current().removeOldCopies();
        else
            _nextTry = timer(NEXT_TRY, &LiveOpsPictures::fetch);
    });
}

/// Loads the pictures of every event that are complete on the device, without waiting for other events.
void LiveOpsPictures::show()
{
    AssetsMap::Paths ready;
    for (const AssetsMap::Paths& paths : _onWorldMap)
        if (areOnDevice(paths) && !AssetsManager::current().areLoaded(paths))
            ready.insert(ready.end(), paths.begin(), paths.end());
    if (ready.empty())
        return _dispatcher.send(LiveOpsEvent::PICTURES_LOADED);
    AssetsManager::current().loadAssets(*this, ready, [this] { _dispatcher.send(LiveOpsEvent::PICTURES_LOADED); });
}

void LiveOpsPictures::onNetworkChanged()
{
    if (_nextTry.isRunning() && Context::isOnline())
        fetch();
}
