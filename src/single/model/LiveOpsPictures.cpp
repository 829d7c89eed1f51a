/*
 * Fetches the pictures of live events to the device and answers which of them can be used. `load`
 * rebuilds two lists: the world map files of each event, and all files together. What is on the
 * device already is loaded at once; then the rest is downloaded, with a retry after a failure.
 * PICTURES_LOADED goes out after each pass, even if nothing new was loaded, so a listener has to
 * ask `areLoaded` about its event.
 */
#include "model/LiveOpsPictures.h"

#include "events/LiveOpsEvent.h"
#include "events/ScreenEvent.h"
#include "managers/AssetsManager.h"
#include "services/Context.h"

#include <algorithm>

namespace {

constexpr auto DOWNLOAD_RETRY_DELAY = 30s;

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

AssetsMap::Paths worldMapFiles(const LiveOpVO& event)
{
    // `load` and `areLoaded` both take this list; if they differed, an event could be loaded and
    // still not count as such.
    return AssetsMap::getLiveOpBaseAtlases(event.artName(), event.panelArt());
}

std::string boardBackgroundName(const LiveOpVO& event)
{
    return event.artName() + AssetsMap::LIVE_OP_BOARD_NAME_SUFFIX;
}

bool areOnDevice(const AssetsMap::Paths& paths)
{
    // One missing file makes the whole set count as missing, while an empty list counts as
    // present.
    return std::ranges::all_of(paths,
                               [](const std::string& path) { return AssetsManager::current().hasCashedFile(path); });
}

} // namespace

LiveOpsPictures::LiveOpsPictures(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    listen(dispatcher, ScreenEvent::NETWORK_STATUS_CHANGED, &LiveOpsPictures::onNetworkChanged);
}

std::string LiveOpsPictures::mapBackground(const LiveOpVO& event)
{
    return AssetsMap::getLiveOpBackgroundName(artOf(event), event.getCurrentStageNo());
}

std::string LiveOpsPictures::boardBackground(const LiveOpVO& event)
{
    const std::string name = boardBackgroundName(event);
    return areOnDevice(AssetsMap::getGameBackground(name)) ? name : "";
}

AssetsMap::Paths LiveOpsPictures::eventMapFiles(const LiveOpVO& event)
{
    return AssetsMap::getLiveOpMapExternal(artOf(event), event.getCurrentStageNo());
}

AssetsMap::Paths LiveOpsPictures::chestFiles(const std::string& bundle)
{
    const AssetsMap::Paths packaged = AssetsMap::getLiveOpMapAtlases(true), own = AssetsMap::getLiveOpBundle(bundle);
    return areOnDevice(own) ? own : packaged;
}

bool LiveOpsPictures::areLoaded(const LiveOpVO& event)
{
    // The merchant's pictures are part of the game.
    return event.isCounter() || AssetsManager::current().areLoaded(worldMapFiles(event));
}

bool LiveOpsPictures::isMapOnDevice(const LiveOpVO& event)
{
    // Looks only for files on the device, whereas `areLoaded` asks whether the pictures have been
    // loaded from there.
    return event.isCounter() || areOnDevice(eventMapFiles(event));
}

void LiveOpsPictures::load(const std::vector<Ref<LiveOpVO>>& events)
{
    _worldMapFiles.clear();
    _allFiles.clear();
    for (const Ref<LiveOpVO>& event : events) {
        if (event->isCounter())
            continue;
        _worldMapFiles.push_back(worldMapFiles(*event));
        // The map files are those for the stage at this moment, so those of a later stage are
        // listed only after another `load`.
        for (const AssetsMap::Paths& some :
             {_worldMapFiles.back(), eventMapFiles(*event), AssetsMap::getGameBackground(boardBackgroundName(*event))})
            _allFiles.insert(_allFiles.end(), some.begin(), some.end());
    }
    loadDownloadedPictures();
    downloadMissingFiles();
}

/// Downloads all files that are missing. Earlier revisions stay on the device until all files of the new one are there.
void LiveOpsPictures::downloadMissingFiles()
{
    // While a download runs, the timer is stopped, so `onNetworkChanged` does not restart it.
    _retryTimer.stop();
    _downloadOwner = std::make_unique<Owner>(); // cancels an earlier download
    AssetsManager::current().downloadToCache(*_downloadOwner, _allFiles, [this](bool areAllHere) {
        loadDownloadedPictures();
        if (areAllHere)
            AssetsManager::current().removeOldDownloads();
        else
            _retryTimer = timer(DOWNLOAD_RETRY_DELAY, &LiveOpsPictures::downloadMissingFiles);
    });
}

/// Loads the pictures of every event that are complete on the device, without waiting for other events.
void LiveOpsPictures::loadDownloadedPictures()
{
    // Sets are judged one by one: if event A has all its files and B lacks one, only A's are
    // loaded now. Sets loaded earlier are skipped.
    AssetsMap::Paths ready;
    for (const AssetsMap::Paths& paths : _worldMapFiles)
        if (areOnDevice(paths) && !AssetsManager::current().areLoaded(paths))
            ready.insert(ready.end(), paths.begin(), paths.end());
    if (ready.empty())
        return _dispatcher.send(LiveOpsEvent::PICTURES_LOADED);
    AssetsManager::current().loadAssets(*this, ready, [this] { _dispatcher.send(LiveOpsEvent::PICTURES_LOADED); });
}

void LiveOpsPictures::onNetworkChanged()
{
    // The timer runs only between a failed download and its next attempt, so a returning network
    // merely shortens that wait.
    if (_retryTimer.isRunning() && Context::isOnline())
        downloadMissingFiles();
}
