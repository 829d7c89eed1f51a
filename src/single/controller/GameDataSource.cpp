#include "controller/GameDataSource.h"

#include "codec/Amf3.h"
#include "codec/Zlib.h"
#include "controller/SetupMap.h"
#include "managers/AssetsManager.h"
#include "managers/StorageManager.h"
#include "model/AssetsMap.h"
#include "model/LevelsModel.h"
#include "services/FunnelController.h"
#include "work/Workers.h"

namespace {

/// The field of the stored copy that contains the server's compressed file.
constexpr const char* COMPRESSED_FILE_KEY = "packed";

/// Checks the tables without which the game can't start.
bool isGameData(const Value& data)
{
    return data["CONFIG"].isRecord() && data["LOCALES"].isList() && data["PREDEFINED_LEVEL_ITEMS"].isList() &&
           data["MULTIPLIERS"]["data"].isList() && !data["DIALOGUES"].isNone();
}

struct GameData {
    Value data; // none if the file is not valid game data
    DesignedLevels levels;
};

GameData readGameData(const std::string& file)
{
    const auto bytes = Zlib::decompress(file);
    const auto data = bytes ? Amf3::read(*bytes) : std::nullopt;
    return data && isGameData(*data) ? GameData{*data, DesignedLevels((*data)["LEVELS"])} : GameData();
}

} // namespace

void GameDataSource::find(bool hasServer, bool isAwaited)
{
    _isMissing = false;
    const bool isNeeded = hasServer && needsDownload();
    if (isNeeded && std::exchange(_requestedRevision, *AssetsManager::DATA_REV) != AssetsManager::DATA_REV)
        downloadGameData();
    if (isNeeded ? isAwaited : _dataRevision != StorageManager::current().gameDataRev())
        invalidate();
    if (isFound())
        return _onEnd();
    FunnelController::funnel(FunnelController::FUNNEL_BIN_DL_START);
    if (!isNeeded || !isAwaited)
        readStoredData();
}

bool GameDataSource::isUpToDate() const
{
    return _dataRevision == AssetsManager::DATA_REV;
}

bool GameDataSource::needsDownload()
{
    const StorageManager& storage = StorageManager::current();
    return storage.gameDataRev() < AssetsManager::DATA_REV || // new data, another experiment or another build
           storage.experimentRev() != AssetsManager::EXPERIMENT_DATA_REV ||
           storage.gameDataVersion() != SetupMap::VERSION;
}

void GameDataSource::downloadGameData()
{
    const int revision = AssetsManager::DATA_REV;
    const auto useCache = [this] {
        _requestedRevision = 0;
        if (!isFound())
            readStoredData();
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
            const Value kept =
                Value::record({{COMPRESSED_FILE_KEY, Value::bytes(file)}, {"experimentRev", about["experimentRev"]}});
            decodeGameData(
                std::move(file),
                [this, revision, about, kept](const Value& data) {
                    StorageManager::current().cacheGameData(kept, revision, SetupMap::VERSION, about);
                    // otherwise the server has announced newer data, which is being loaded
                    if (revision == AssetsManager::DATA_REV)
                        setGameData(data);
                },
                useCache);
        },
        useCache);
}

/// Decodes on another thread, because it takes longer than a frame.
void GameDataSource::decodeGameData(std::string file, std::function<void(const Value&)> onData,
                                    std::function<void()> onError)
{
    Workers::current().run(
        *this, [file = std::move(file)] { return readGameData(file); },
        [this, onData = std::move(onData), onError = std::move(onError)](GameData&& read) {
            if (read.data.isNone())
                return onError();
            if (!isFound()) // otherwise the data is only stored, for the next start
                LevelsModel::current().setDecodedLevels(std::move(read.levels));
            onData(read.data);
        });
}

/// Reads the device's copy. Earlier versions of the game stored it decompressed, which is still accepted.
void GameDataSource::readStoredData()
{
    const StorageManager& storage = StorageManager::current();
    const Value kept = storage.gameData();
    if (storage.gameDataVersion() != SetupMap::VERSION)
        readPackagedData();
    else if (isGameData(kept))
        setGameData(kept);
    else
        decodeGameData(
            kept[COMPRESSED_FILE_KEY].text(), [this](const Value& data) { setGameData(data); },
            [this] { readPackagedData(); });
}

void GameDataSource::readPackagedData()
{
    const auto giveUp = [this] {
        _isMissing = true;
        _onEnd();
    };
    AssetsManager::current().loadData(
        *this, std::string(".") + AssetsMap::DATA_FILE_PATH,
        [this, giveUp](std::string file) {
            decodeGameData(
                std::move(file), [this](const Value& data) { setGameData(data); }, giveUp);
        },
        giveUp);
}

/// Only the first data that arrives is used, because the download and the device's copy can both call this function.
void GameDataSource::setGameData(const Value& data)
{
    if (isFound())
        return;
    FunnelController::funnel(FunnelController::FUNNEL_BIN_DL_END);
    _isMissing = false;
    _isFound = true;
    _gameData = data;
    _dataRevision = StorageManager::current().gameDataRev();
    _onEnd();
}
