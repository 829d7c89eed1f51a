#include "controller/GameDataSource.h"

#include "codec/Amf3.h"
#include "codec/Zlib.h"
#include "controller/AssetsMap.h"
#include "controller/FunnelController.h"
#include "controller/SetupMap.h"
#include "managers/AssetsManager.h"
#include "managers/StorageManager.h"
#include "model/LevelsModel.h"
#include "work/Workers.h"

namespace {

constexpr const char* PACKED = "packed"; // the server's file, in the device's copy

/// What every start of the game relies on.
bool isGameData(const Value& data)
{
    return data["CONFIG"].isRecord() && data["LOCALES"].isList() && data["PREDEFINED_LEVEL_ITEMS"].isList() &&
           data["MULTIPLIERS"]["data"].isList() && !data["DIALOGUES"].isNone();
}

struct GameData {
    Value data; // none if the file is none of ours
    DesignedLevels levels;
};

GameData readGameData(const std::string& file)
{
    const auto bytes = Zlib::unpack(file);
    const auto data = bytes ? Amf3::read(*bytes) : std::nullopt;
    return data && isGameData(*data) ? GameData{*data, DesignedLevels((*data)["LEVELS"])} : GameData();
}

} // namespace

void GameDataSource::find(bool hasServer, bool isAwaited)
{
    _isMissing = false;
    const bool isNeeded = hasServer && mustDownload();
    if (isNeeded && std::exchange(_askedRevision, *AssetsManager::DATA_REV) != AssetsManager::DATA_REV)
        download();
    if (isNeeded ? isAwaited : _revision != StorageManager::current().gameDataRev())
        forget();
    if (isFound())
        return _onEnd();
    FunnelController::funnel(FunnelController::FUNNEL_BIN_DL_START);
    if (!isNeeded || !isAwaited)
        readKept();
}

bool GameDataSource::isNewest() const
{
    return _revision == AssetsManager::DATA_REV;
}

bool GameDataSource::mustDownload()
{
    const StorageManager& storage = StorageManager::current();
    return storage.gameDataRev() < AssetsManager::DATA_REV || // new data, another experiment, another build
           storage.experimentRev() != AssetsManager::EXPERIMENT_DATA_REV ||
           storage.gameDataVersion() != SetupMap::VERSION;
}

void GameDataSource::download()
{
    const int revision = AssetsManager::DATA_REV;
    const auto useCache = [this] {
        _askedRevision = 0;
        if (!isFound())
            readKept();
    };
    const Value about = Value::record({{"graphicsRev", *AssetsManager::GRAPHICS_REV},
                                       {"experimentRev", *AssetsManager::EXPERIMENT_DATA_REV},
                                       {"externalPath", *AssetsManager::EXTERNAL_PATH},
                                       {"experimentId", *SetupMap::EXPERIMENT_ID},
                                       {"isBuyer", *SetupMap::IS_BUYER}});
    AssetsManager::current().loadData(
        *this,
        AssetsManager::completePath(AssetsMap::DATA_FILE_PATH, SetupMap::REMOTE_BASE_PATH, AssetsManager::DATA_REV),
        [this, useCache, revision, about](std::string file) {
            const Value kept = Value::record({{PACKED, Value::bytes(file)}, {"experimentRev", about["experimentRev"]}});
            decode(
                std::move(file),
                [this, revision, about, kept](const Value& data) {
                    StorageManager::current().cacheGameData(kept, revision, SetupMap::VERSION, about);
                    if (revision == AssetsManager::DATA_REV) // or else newer data is under way
                        take(data);
                },
                useCache);
        },
        useCache);
}

/// Reads on another thread, so that the picture never stands still.
void GameDataSource::decode(std::string file, std::function<void(const Value&)> onData, std::function<void()> onError)
{
    Workers::current().run(
        *this, [file = std::move(file)] { return readGameData(file); },
        [this, onData = std::move(onData), onError = std::move(onError)](GameData&& read) {
            if (read.data.isNone())
                return onError();
            if (!isFound()) // else it is for the next time
                LevelsModel::current().prepareLevels(std::move(read.levels));
            onData(read.data);
        });
}

/// It is kept as it came. Earlier versions have unpacked it first.
void GameDataSource::readKept()
{
    const StorageManager& storage = StorageManager::current();
    const Value kept = storage.gameData();
    if (storage.gameDataVersion() != SetupMap::VERSION)
        readPackaged();
    else if (isGameData(kept))
        take(kept);
    else
        decode(
            kept[PACKED].text(), [this](const Value& data) { take(data); }, [this] { readPackaged(); });
}

void GameDataSource::readPackaged()
{
    const auto giveUp = [this] {
        _isMissing = true;
        _onEnd();
    };
    AssetsManager::current().loadData(
        *this, std::string(".") + AssetsMap::DATA_FILE_PATH,
        [this, giveUp](std::string file) {
            decode(
                std::move(file), [this](const Value& data) { take(data); }, giveUp);
        },
        giveUp);
}

/// The first one counts.
void GameDataSource::take(const Value& data)
{
    if (isFound())
        return;
    FunnelController::funnel(FunnelController::FUNNEL_BIN_DL_END);
    _isMissing = false;
    _isFound = true;
    _data = data;
    _revision = StorageManager::current().gameDataRev();
    _onEnd();
}
