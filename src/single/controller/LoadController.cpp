#include "controller/LoadController.h"

#include "app/Window.h"
#include "codec/Json.h"
#include "controller/AppleSignInManager.h"
#include "controller/AutoPopController.h"
#include "controller/Restoration.h"
#include "controller/SetupMap.h"
#include "controller/SoundsMap.h"
#include "events/GameEvent.h"
#include "events/NativeStageEvent.h"
#include "events/OpenAlertEvent.h"
#include "events/ScreenEvent.h"
#include "events/ServiceErrorEvent.h"
#include "managers/AssetsManager.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "managers/SoundsManager.h"
#include "managers/StorageManager.h"
#include "model/AssetsMap.h"
#include "model/Awards.h"
#include "model/LevelsModel.h"
#include "model/LiveOpsModel.h"
#include "model/UncheckedPurchases.h"
#include "model/UserModel.h"
#include "service/ServiceCaller.h"
#include "services/CallsMap.h"
#include "services/Context.h"
#include "services/FunnelController.h"
#include "services/ScreensMap.h"
#include "services/StatsController.h"
#include "time/Clock.h"
#include "time/Timer.h"
#include "ui/Panel.h"
#include "utils/LogUtil.h"
#include "utils/OnScreenLogger.h"
#include "utils/StringUtil.h"
#include "work/Workers.h"

namespace {

constexpr auto SERVER_TIMEOUT = 4s; // how long a start waits for the server if the player is known on the device
/// How long a start waits for the server if the device was restored from a backup, whose player record may be old.
constexpr auto SERVER_TIMEOUT_AFTER_RESTORE = 12s;
/// After an error, the progress bar is shown for so long before the server is asked again.
constexpr auto LOADING_RETRY_DELAY = 900ms;
constexpr auto SYNC_RETRY_DELAY = 15s; // time between two attempts to reach the server while the game is played
/// Milliseconds. After a shorter absence, the player record is not loaded again, since the player will not have played
/// on another device.
constexpr int64_t SHORT_ABSENCE_MS = 30'000;
/// How far the progress bar gets with the assets alone, while the server's answer or the game data is missing.
constexpr double ASSETS_SHARE_OF_PROGRESS = 0.9;

int toInt(const Value& value)
{
    return static_cast<int>(value.integer());
}

/// `record` is the player record from the server or from the device.
bool hasNoScore(const Value& record)
{
    return !UserVO::hasFirstLevelScore(record["userData"]);
}

/// What the map shows of the player's progress. Compared before and after loading to find out whether the map is
/// outdated.
struct MapProgress {
    int stars = UserModel::current().getTotalStars();
    int level = UserModel::current().maxCompletedLevel();
    int released = UserModel::lastReleasedLevel();

    bool operator==(const MapProgress&) const = default;
};

} // namespace

LoadController::LoadController(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    listen(dispatcher, ScreenEvent::NETWORK_ASSETS_ERROR, &LoadController::onErrorAssetsLoading);
    listen(StorageManager::current(), StorageManager::PlayerEvent::PLAYER_ACTIVATED,
           &LoadController::onPlayerActivated);
    listen(dispatcher, UserEvent::REQUEST_PLAYER_RECORD, &LoadController::onPlayerRecordRequested);
    listen(dispatcher, UserEvent::SYNCHRONIZE_WITH_SERVER, &LoadController::synchronizeWithServer);
    listen(dispatcher, UserEvent::PLAYER_RECORD_OUTDATED, &LoadController::onPlayerRecordOutdated);
    dispatcher.addListener<UserEvent>(UserEvent::BEFORE_PLAYER_CHANGE, *this,
                                      [](const UserEvent&) { Awards::finishPendingAwards(); });
    listen(dispatcher, ScreenEvent::NETWORK_STATUS_CHANGED, &LoadController::synchronizeWithServer);
    // the server may have signed the player in even though its answer was lost
    listen(dispatcher, UserEvent::USER_LOGIN_FAILED, &LoadController::synchronizeWithServerLater);
    listen(dispatcher, UserEvent::LOGIN_WAIT_CANCELLED, &LoadController::onLoginWaitCancelled);
    listen(dispatcher, ServiceErrorEvent::SERVICE_CALL_RETRY_FAILURE, &LoadController::onCallBatchFinished);
    listen(dispatcher, ScreenEvent::ON_SHOW, &LoadController::onScreenShown);
    listen(dispatcher, GameEvent::GAME_DEACTIVATED, &LoadController::onDeactivated);
    listen(dispatcher, GameEvent::GAME_ACTIVATED, &LoadController::onActivated);
}

void LoadController::startLoadingChain()
{
    CallsMap::current().startFacebookAPI();
    FunnelController::funnel(FunnelController::FUNNEL_INIT);
    startServerTimeout();
    timer(0ms, &LoadController::showStartScreen);
    if (Context::isUnidentified() || (Context::isRegisteredGuest() && !CallsMap::isGuestMergePending()))
        loadInitEndpoint();
    else // the social network may need a moment to restore its login
        timer(CallsMap::isFacebookAuthenticated() ? 0ms : 1500ms, &LoadController::checkAuthentication);
}

void LoadController::startServerTimeout()
{
    _serverTimeout.stop();
    _serverTimeout =
        timer(StorageManager::current().isRestoredFromBackup() ? SERVER_TIMEOUT_AFTER_RESTORE : SERVER_TIMEOUT,
              &LoadController::onServerTimeout);
}

void LoadController::checkAuthentication()
{
    if (CallsMap::isFacebookAuthenticated())
        CallsMap::current().forcedLogin();
    else
        loadInitEndpoint();
}

/// The server has not answered in time. A player who is known on this device plays on with the stored record. A new
/// player has to wait for the server, because he needs an account, but can begin with older game data.
void LoadController::onServerTimeout()
{
    if (_state == State::LOADING && !_gameData.isFound())
        return _gameData.readStoredData();
    const bool isKnown = !Context::isUnidentified() && StorageManager::current().getUserData().has("userData");
    if (_state != State::REQUESTING || !_playerRecordRequest.isPlayerWaiting || !isKnown)
        return;
    if (!Context::isRegisteredGuest() && _playerRecordRequest.number == 0)
        // the social network has signed in another player, whose record is not on this device: the game stops waiting
        // for it
        _dispatcher.send(UserEvent::LOGIN_WAIT_CANCELLED);
    ++_playerRecordRequest.number;
    onInitEndpointDisk();
}

void LoadController::onPlayerRecordRequested(const UserEvent::PlayerRecordRequest& event)
{
    if (event.answer.isNone()) {
        if (!event.onlyIfMissing || _state != State::DONE)
            loadInitEndpoint(event.clearsGameData);
        return;
    }
    if (event.clearsGameData)
        _gameData.invalidate();
    const ServiceCaller& calls = ServiceCaller::current();
    _playerRecordRequest = {_playerRecordRequest.number + 1, true, "", !calls.hasCallsInQueue(),
                            calls.serverActivityCount()};
    onInitEndpoint(event.answer);
}

void LoadController::synchronizeWithServer()
{
    _syncTimer.stop();
    if (_state != State::DONE || Context::isUnidentified() || !Context::isOnline() ||
        ScreensManager::current().currentScreenName() == ScreensMap::GAME_SCREEN)
        return;
    if (CallsMap::isGuestMergePending())
        return CallsMap::current().forcedLogin();
    if (IS_ENDPOINT_INITED) {
        showPendingLaunchOffers();
        return ServiceCaller::current().executePostCalls();
    }
    _playerRecordRequest.isPlayerWaiting = false;
    requestPlayerRecord();
}

void LoadController::onCallBatchFinished(const ServiceErrorEvent& event)
{
    if (!event.callBack)
        return;
    if (event.isUnknownPlayer)
        IS_ENDPOINT_INITED = false; // the server's next answer tells who the player is now
    synchronizeWithServerLater();
}

/// The server may have merged the guest into an account before the player cancelled.
void LoadController::onLoginWaitCancelled()
{
    if (Context::isRegisteredGuest())
        onPlayerRecordOutdated();
}

void LoadController::onPlayerRecordOutdated()
{
    IS_ENDPOINT_INITED = false;
    if (_state == State::LOADING && _initData.isRecord()) // the answer that waits for game data is outdated, too
        return requestPlayerRecord();
    timer(0ms, &LoadController::synchronizeWithServer);
}

void LoadController::onDeactivated()
{
    _deactivationTime = Clock::current().now();
}

/// The player may have played on another device during a long absence, so the player record is loaded again. After
/// `MAX_APP_SUSPENDED_TIME`, the game behaves as after a new start: it loads new game data and shows its offers.
void LoadController::onActivated()
{
    const int64_t away = Clock::current().now() - _deactivationTime;
    if (away < SHORT_ABSENCE_MS)
        return;
    onPlayerRecordOutdated();
    if (_state == State::REQUESTING)
        requestPlayerRecord(); // the running request would bring an outdated record
    if (away < SetupMap::MAX_APP_SUSPENDED_TIME * int64_t{1000})
        return;
    // A new phone may have been set up from a backup of this one in the meantime. It sends the same batch of calls,
    // which the server counts only once. Calls that were added to this batch now would be lost.
    ServiceCaller::current().closeBatch();
    _areLaunchOffersPending = true;
    StatsController::current().clearReportedArrival();
    if (UserModel::current().maxCompletedLevel() > 0)
        // a player who has never left the game since his first start can join live events now
        LiveOpsModel::current().onMapReached();
    if (ScreensManager::current().currentScreenName() != ScreensMap::MAP_SCREEN)
        return;
    if (Context::isOnline())
        startServerTimeout();
    AutoPopController::current().repeatLaunchOffers();
}

/// Called when the server has answered. Some offers depend on its answer, so the map shows them only now.
void LoadController::showPendingLaunchOffers()
{
    if (ScreensManager::current().currentScreenName() == ScreensMap::MAP_SCREEN &&
        std::exchange(_areLaunchOffersPending, false))
        AutoPopController::current().repeatLaunchOffers();
}

/// Tries to reach the server again after a delay. If a level is being played by then, `synchronizeWithServer` sends
/// nothing and runs again when the map is shown.
void LoadController::synchronizeWithServerLater()
{
    _syncTimer.stop();
    _syncTimer = timer(SYNC_RETRY_DELAY, &LoadController::synchronizeWithServer);
}

void LoadController::loadInitEndpoint(bool clearGameData)
{
    if (clearGameData)
        _gameData.invalidate();
    _playerRecordRequest.isPlayerWaiting = !isPlaying();
    requestPlayerRecord();
}

void LoadController::requestPlayerRecord()
{
    if (_playerRecordRequest.isPlayerWaiting && !_serverTimeout.isRunning())
        startServerTimeout();
    const int requestNumber = ++_playerRecordRequest.number;
    _initData = {};
    _state = State::REQUESTING;
    FunnelController::funnel(FunnelController::FUNNEL_INIT_SERVICE_START);
    if (Context::isUnidentified())
        return sendPlayerRecordRequest(requestNumber);
    ServiceCaller::current().executePostsFromDisk(
        *this, [this, requestNumber](const Value&) { sendPlayerRecordRequest(requestNumber); },
        [this, requestNumber] { sendPlayerRecordRequest(requestNumber); });
}

void LoadController::sendPlayerRecordRequest(int requestNumber)
{
    if (requestNumber != _playerRecordRequest.number)
        return;
    const ServiceCaller& calls = ServiceCaller::current();
    // waits for all other answers: one of them could contain a reward that the player record contains as well, and the
    // reward would be counted twice
    if (calls.hasRequestsOfOtherOwners(*this)) {
        timer(100ms, &LoadController::sendPlayerRecordRequest, requestNumber);
        return;
    }
    _playerRecordRequest.wasCallQueueEmpty =
        !calls.hasCallsInQueue(); // otherwise the device knows more than the server
    const std::string user = _playerRecordRequest.playerId = UserModel::current().userId();
    CallsMap::current().initGame(
        *this,
        [this, requestNumber, user, secret = calls.secretOf(user)](const Value& answer) {
            const std::string named = answer["userData"]["userId"].text();
            const bool isOther = !user.empty() && answer["wasGuest"] == user;
            if (isOther) // the guest was merged into an account on another device
                CallsMap::movePlayerData(user, named);
            const bool hasNewSecret = secret != ServiceCaller::current().secretOf(user);
            const bool isAnew = answer["isDeleted"] && (hasNewSecret || named != user);
            if (isAnew)
                CallsMap::deletePlayerData(user);
            _wasPlayerDeleted = _wasPlayerDeleted || isAnew;
            if (requestNumber != _playerRecordRequest.number)
                return;
            _playerRecordRequest.wasCallQueueEmpty |= isAnew; // `deletePlayerData` has deleted the call queue
            if (_playerRecordRequest.wasCallQueueEmpty)
                onInitEndpoint(answer);
            else if (isOther || hasNewSecret)
                requestPlayerRecord(); // with the new user id and secret, the server accepts the calls that are still
                                       // queued
            else if (!isAnswerForCurrentPlayer(answer))
                onInitEndpoint(answer);
            else
                onInitEndpointDisk();
        },
        [this, requestNumber, asked = Clock::current().now()] {
            if (requestNumber == _playerRecordRequest.number && _deactivationTime > asked)
                requestPlayerRecord(); // the game was in the background, where requests can fail
            else if (requestNumber == _playerRecordRequest.number)
                onInitEndpointDisk();
        });
    _playerRecordRequest.expectedActivityCount = calls.serverActivityCount() + 1; // this request itself counts as well
}

/// Whether the answer is about the player on this device and not about a new account.
bool LoadController::isAnswerForCurrentPlayer(const Value& answer)
{
    return answer["userData"]["userId"] == UserModel::current().userId();
}

void LoadController::onInitEndpoint(const Value& answer)
{
    const Value revisions = answer["revisions"], config = answer["config"];
    if (answer["userData"]["userId"].text().empty() || !revisions.isRecord() || !config.isRecord())
        return onInitEndpointDisk();
    const int experiment = toInt(revisions["dataRevExperiment"]);
    AssetsManager::DATA_REV = experiment != 0 ? experiment : toInt(revisions["dataRev"]);
    AssetsManager::EXPERIMENT_DATA_REV = experiment;
    AssetsManager::GRAPHICS_REV = toInt(revisions["graphicsRev"]);
    SoundsManager::SOUNDS_REV = toInt(revisions["soundsRev"]);
    CallsMap::THIRD_PARTY_LOGIN = config["third_party_login"];
    SetupMap::EXPERIMENT_ID = answer["experimentId"].text();

    const std::string assets = answer["assetsPath"].text();
    SetupMap::REMOTE_BASE_PATH = assets == "." ? assets : assets + StringUtil::getMajorVersion(SetupMap::VERSION);
    AssetsManager::BASE_PATH = ".";
    AssetsManager::REMOTE_BASE_PATH = *SetupMap::REMOTE_BASE_PATH;
    AssetsManager::EXTERNAL_PATH = *SetupMap::REMOTE_BASE_PATH;
    LogUtil::REMOTE_LOGGING_ENDPOINT = config["loggingEndpoint"].text();
    SetupMap::DEBUG = static_cast<bool>(answer["debug"]);
    SetupMap::FIRST_RUN = hasNoScore(answer);
    LogUtil::isFirstRun = *SetupMap::FIRST_RUN;

    _initData = answer;
    _state = State::LOADING;
    _gameData.find(true, _serverTimeout.isRunning());
    FunnelController::funnel(FunnelController::FUNNEL_INIT_GAME_RECEIVED);
    FunnelController::funnel(FunnelController::FUNNEL_INIT_SERVICE_COMPLETE);
    FunnelController::funnel(FunnelController::FUNNEL_LOADING_START);
}

void LoadController::onInitEndpointDisk()
{
    synchronizeWithServerLater();
    if (!_playerRecordRequest.isPlayerWaiting) {
        _serverTimeout.stop();
        _state = State::DONE;
        return;
    }
    AssetsManager::BASE_PATH = ".";
    SetupMap::REMOTE_BASE_PATH = ".";
    _state = State::LOADING;
    const StorageManager& storage = StorageManager::current();
    if (storage.gameDataRev() != 0) {
        AssetsManager::DATA_REV = storage.gameDataRev();
        AssetsManager::GRAPHICS_REV = storage.graphicsRev();
        AssetsManager::EXPERIMENT_DATA_REV = storage.experimentRev();
        AssetsManager::EXTERNAL_PATH = storage.externalPath();
        SetupMap::EXPERIMENT_ID = storage.experimentId();
    }
    _gameData.find(false, _serverTimeout.isRunning());
}

/// Runs while the server is asked. Until it answers, the device's record decides whether this is the player's first
/// run.
void LoadController::showStartScreen()
{
    if (!_initData.isRecord())
        SetupMap::FIRST_RUN = hasNoScore(StorageManager::current().getUserData());
    ScreensMap::createScreens();
    for (const AssetsMap::Paths& soon : {AssetsMap::getStartAssets(), AssetsMap::getCommonAssets()})
        AssetsManager::current().loadAssets(*this, soon); // begins now, before the start screen itself is loaded
    listen(_dispatcher, ScreenEvent::ON_SHOW, &LoadController::onStartScreenShown);
    _dispatcher.send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::START_SCREEN});
}

void LoadController::onStartScreenShown()
{
    unlisten(_dispatcher, ScreenEvent::ON_SHOW, &LoadController::onStartScreenShown);
    Window::current().send(NativeStageEvent::START_APP);
    AssetsMap::Paths paths = AssetsMap::getCommonAssets();
    if (SetupMap::FIRST_RUN)
        for (const AssetsMap::Paths& more : {AssetsMap::getStoryAssets(1, 1), AssetsMap::getGameBackground("back1")})
            paths.insert(paths.begin(), more.begin(), more.end());
    AssetsManager::current().loadAssets(
        *this, paths,
        [this] {
            ASSETS_LOADED = true;
            finishLoading();
        },
        [this](double part) {
            if (part > 0.5)
                FunnelController::funnel(FunnelController::FUNNEL_LOADING_HALF);
            const bool isServerDue = _state == State::REQUESTING || !_gameData.isFound() ||
                                     (_initData.isNone() && Context::isUnidentified());
            _startView->updateProgress(isServerDue ? part * ASSETS_SHARE_OF_PROGRESS : part);
        });
}

/// Decodes the levels of the player record on another thread, because it can take longer than a frame.
void LoadController::decodePlayerLevels()
{
    const Value record = _initData["userData"];
    UserVO::packLevelsInRecord(record);
    Workers::current().run(
        *this, [packed = std::string(UserVO::packedLevels(record))] { return UserVO::readLevels(packed); },
        [this, record](UserVO::Levels&& levels) {
            if (_state != State::LOADING || _initData["userData"] != record)
                return; // a newer answer is being loaded
            UserModel::current().setDecodedLevels(record, std::move(levels));
            timer(0ms, &LoadController::finishLoading); // spreads the work over two frames
        });
}

void LoadController::finishLoading()
{
    if (_state != State::LOADING || !ASSETS_LOADED || !(_gameData.isFound() || _gameData.isMissing()))
        return;
    // While the game data was loading, the player has changed something that the answer does not contain. Usually the
    // server is asked again. But a player who has just signed in sees the progress of his account at once, and the
    // record is updated afterwards. If the server has deleted the player, nothing is kept.
    const bool isLate = !_wasPlayerDeleted && isAnswerForCurrentPlayer(_initData) &&
                        (!_playerRecordRequest.wasCallQueueEmpty ||
                         _playerRecordRequest.expectedActivityCount != ServiceCaller::current().serverActivityCount());
    if (isLate && !_playerRecordRequest.playerId.empty())
        return requestPlayerRecord();
    const UserVO::Levels* told = UserModel::current().decodedLevels(_initData["userData"]);
    if (!told && _initData.isRecord())
        return decodePlayerLevels();
    if (!_hasRestoredServerRecord && !_gameData.isMissing() && told &&
        _playerRecordRequest.playerId == UserModel::current().userId() &&
        Restoration::isRestorationNeeded(_initData, *told)) {
        _hasRestoredServerRecord = true;
        Restoration::restoreServerRecord(_initData, _gameData.data());
        return requestPlayerRecord();
    }
    _state = State::DONE; // later results are ignored
    if (_gameData.isMissing())
        return onLoadingFailed();
    FunnelController::funnel(FunnelController::FUNNEL_LOADING_COMPLETE);
    if (FunnelController::hasSentFunnel(FunnelController::FUNNEL_MERGED_GUEST_TO_FB))
        FunnelController::funnel(FunnelController::FUNNEL_LOADED_FB_USER_DATA);
    FunnelController::funnel(FunnelController::FUNNEL_BIN_PROCESSING_START);
    const MapProgress before;
    const std::string player = UserModel::userId();
    activatePlayer();
    FunnelController::funnel(FunnelController::FUNNEL_BIN_PROCESSING_END);
    if (Context::isUnidentified())
        return onLoadingFailed();

    _startView->updateProgress(1);
    AppleSignInManager::current().startAppleAPI();
    SoundsMap::current().loadSounds();
    SoundsMap::current().initMusic(UserModel::current().maxMap());
    continueGame(std::exchange(_wasPlayerDeleted, false) || UserModel::userId() != player, MapProgress() != before);
    if (isLate)
        onPlayerRecordOutdated();
}

/// Activates the player in the storage, which makes all models read the new record before this method returns.
void LoadController::activatePlayer()
{
    const std::string player = UserModel::userId(), named = _initData["userData"]["userId"].text();
    // the server has given the same person a new guest account
    if (_playerRecordRequest.playerId == player && _initData.isRecord() && named != player)
        UncheckedPurchases::reassignPurchases(player, named);
    if (_initData.isRecord())
        StorageManager::current().ensureDeviceId();
    const std::string next = named.empty() ? player : named;
    if (_wasPlayerDeleted || next != player)
        Awards::finishPendingAwards();
    StorageManager::current().setActiveUser(next, _initData);
}

/// The player has passed the start screen.
bool LoadController::isPlaying()
{
    return SetupMap::DATA_LOADED && ScreensManager::current().currentScreenName() != ScreensMap::START_SCREEN;
}

/// Continues the game with the new record. At the start or with a different player, the screen is changed. A player who
/// is in the middle of the game stays where he is and is taken to a new map only when nothing else is open.
void LoadController::continueGame(bool isOther, bool isMapOld)
{
    const ScreensManager& screens = ScreensManager::current();
    if (!isPlaying() || isOther || _serverTimeout.isRunning()) // the map is about to show its offers
        _areLaunchOffersPending = _initData.isNone();
    _serverTimeout.stop();
    _areServerNoticesPending = true;
    showServerNoticesWhenIdle();
    if (!isPlaying()) {
        if (Context::isOnline() && !Context::isFBConnected())
            _startView->showButtons();
        else if (_playerRecordRequest.isPlayerWaiting)
            _startView->setCurrentScreen();
    } else if (isOther) {
        PopUpManager::current().closeAllPanels(); // open panels may show levels that the new player does not have
        AutoPopController::current().clearGameEndData();
        _startView->setCurrentScreen();
    } else if (isMapOld && screens.currentScreenName() == ScreensMap::MAP_SCREEN && screens.currentScreen()->isShow()) {
        replaceOutdatedMapWhenIdle();
    } else {
        _isMapOutdated = _isMapOutdated || (isMapOld && screens.currentScreenName() != ScreensMap::WORLDS_SCREEN);
        showPendingLaunchOffers();
    }
}

/// Makes the models read the record of the player whom the storage has activated. Before the first record has been
/// loaded this is left to `finishLoading`. If the player's progress differs, the screen is changed, so that nobody goes
/// on in a level or on a map of another player.
void LoadController::onPlayerActivated(const StorageManager::PlayerEvent& player)
{
    if (_state != State::DONE && !SetupMap::DATA_LOADED)
        return;
    const MapProgress before;
    IS_ENDPOINT_INITED = player.serverRecord.isRecord();
    SetupMap::loadData(_gameData.data(), player.serverRecord);
    if (player.serverRecord.isNone() && MapProgress() != before &&
        ScreensManager::current().currentScreenName() != ScreensMap::START_SCREEN)
        _startView->setCurrentScreen();
}

/// Takes the player from an outdated map to the right one when nothing else is open. If the player leaves the map
/// first, this happens on the way back.
void LoadController::replaceOutdatedMapWhenIdle()
{
    _isMapOutdated = true;
    AutoPopController::current().showWhenIdle([this] {
        if (std::exchange(_isMapOutdated, false))
            _startView->setCurrentScreen();
    });
}

/// Shows messages of the server at the start or, later, on the map when nothing else is open.
void LoadController::showServerNoticesWhenIdle()
{
    const auto tell = [this] {
        if (std::exchange(_areServerNoticesPending, false))
            openServerNotices();
    };
    if (!isPlaying() && PopUpManager::current().panelsNo() == 0)
        tell();
    else if (_areServerNoticesPending && ScreensManager::current().currentScreenName() == ScreensMap::MAP_SCREEN)
        AutoPopController::current().showWhenIdle(tell);
}

/// The message that the server is under maintenance is shown only with current data from the server, since stored game
/// data may still contain an old message.
void LoadController::openServerNotices()
{
    const bool isNewest = _initData.isRecord() && _gameData.isUpToDate();
    if (isNewest && Context::isOnline() && Context::config()["INFO_PANEL_SHOW"] &&
        !(SetupMap::FIRST_RUN && Context::isFBConnected()) && _shownServerNotices.insert("info").second)
        _dispatcher.send(OpenAlertEvent::INFO_ALERT);
    openUpdateAlert();
}

/// A required update is announced each time. Other messages are shown once after each start of the game.
void LoadController::openUpdateAlert()
{
    const auto isNewer = [](const std::string& version) {
        return !version.empty() &&
               StringUtil::getVersionNumber(version) > StringUtil::getVersionNumber(SetupMap::VERSION);
    };
    UpdateAppInit init;
    if (isNewer(SetupMap::MIN_REQUIRED_VERSION))
        init.type = UpdateAppInit::FORCED_UPDATE_TYPE;
    else if (isNewer(SetupMap::RECOMMENDED_VERSION))
        init.type = UpdateAppInit::RECOMMENDED_UPDATE_TYPE;
    else if (SetupMap::NOTIFICATION->isRecord())
        init = {UpdateAppInit::NOTIFICATION_TYPE, std::exchange(SetupMap::NOTIFICATION.change(), Value())};
    else
        return;
    const bool isNew = _shownServerNotices.insert(init.type + Json::write(init.notification)).second;
    if (isNew || init.type == UpdateAppInit::FORCED_UPDATE_TYPE)
        _dispatcher.send(OpenAlertEvent::UPDATE_APP_ALERT, {.initObj = init});
}

/// Shows an error; when the player closes it, the loading starts again.
void LoadController::onLoadingFailed()
{
    _startView->updateProgress(0);
    onError([this] { reloadInitEndpoint(); });
}

void LoadController::reloadInitEndpoint()
{
    _serverTimeout.stop();
    timer(300ms, [this] {
        _startView->updateProgress(ASSETS_SHARE_OF_PROGRESS);
        timer(LOADING_RETRY_DELAY, [this] { loadInitEndpoint(); });
    });
}

/// Shows an error alert. Does nothing before the first assets are loaded, since the alert needs them. If an alert is
/// open already, an error with a callback is shown after it; others are dropped.
void LoadController::onError(std::function<void()> callback, std::string key)
{
    if (!ASSETS_LOADED)
        return;
    if (key.empty())
        key = Context::isOnline() ? "alert_serverError_gameData" : "alert_serverError_offline";
    if (Panel* open = PopUpManager::current().getPanel(OpenAlertEvent::SERVER_ERROR_ALERT.name)) {
        if (callback)
            open->addListener<DisplayEvent>(DisplayEvent::REMOVED_FROM_STAGE, *this,
                                            [this, callback, key](const DisplayEvent&) { onError(callback, key); });
        return;
    }
    const char* type = callback ? ServerErrorInit::SIMPLE_ERROR : ServerErrorInit::FATAL_ERROR;
    _dispatcher.send(OpenAlertEvent::SERVER_ERROR_ALERT,
                     {.initObj = {.type = type, .error = key, .callback = std::move(callback)}});
}

void LoadController::onScreenShown()
{
    _screenWithMissingAssets.clear();
    showServerNoticesWhenIdle();
    const std::string& screen = ScreensManager::current().currentScreenName();
    if (screen == ScreensMap::WORLDS_SCREEN)
        _isMapOutdated = false; // here the player chooses the map
    if (screen != ScreensMap::MAP_SCREEN)
        return;
    if (std::exchange(_isMapOutdated, false) && LevelsModel::SELECTED_MAP != UserModel::current().maxMap())
        replaceOutdatedMapWhenIdle();
}

/// Shows the log on the screen, for testers who have no console.
void LoadController::showAssetsErrorLog(const NetworkAssetsError& report)
{
    OnScreenLogger::createDebugWindow(_dispatcher);
    OnScreenLogger::log("onErrorAssetsLoading");
    for (const AssetsManager::Asset& asset : AssetsManager::processAssetsPaths(report.requiredAssets))
        OnScreenLogger::log("path " + asset.path);
    // the most important lines come last, where they stay visible
    OnScreenLogger::log("uid " + UserModel::current().userId());
    OnScreenLogger::log("data " + report.data.address + ": " + report.data.reason);
}

/// When the assets of a screen could not be loaded twice in a row, the player returns to the map, whose assets are on
/// the device.
void LoadController::onErrorAssetsLoading(const ScreenEvent& event)
{
    auto report = event.initObj.as<NetworkAssetsError>();
    const bool isSecond = std::exchange(_screenWithMissingAssets, event.screenName) == event.screenName;
    if (isSecond && event.screenName != ScreensMap::MAP_SCREEN)
        report.callback = [this] { _dispatcher.send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN}); };
    if (SetupMap::DEBUG && Context::config()["TESTING_MODE"])
        showAssetsErrorLog(report);
    if (report.callback)
        onError(report.callback, "alert_serverError_assets");
}
