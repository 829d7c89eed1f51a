#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "codec/Value.h"
#include "controller/GameDataSource.h"
#include "events/UserEvent.h"
#include "managers/StorageManager.h"
#include "services/GameSettings.h"
#include "time/Timer.h"

#include <functional>
#include <set>
#include <string>

struct NetworkAssetsError;
struct ScreenEvent;
struct ServiceErrorEvent;

/// Controls the start of the game: asks the server for the player record, finds the game data and loads the first
/// assets. When all of it is there, `SetupMap::loadData` passes the data on, and the start screen lets the player in.
/// If the server can't be reached or does not answer within a few seconds, the record that is stored on the device is
/// used, and the server is asked again later on the map. After a sign-in, a sign-out or a reconnection the same steps
/// run again; assets and game data stay unless there are newer ones.
class LoadController : public Owner, public Current<LoadController> {
public:
    enum class State {
        REQUESTING, // waiting for the player record from the server
        LOADING,    // waiting for the game data and the first assets
        DONE        // the player can play or has been shown an error
    };
    State state() const { return _state; }

    /// The start screen, which shows the progress and opens the map or the level.
    struct StartView {
        virtual void updateProgress(double part) = 0; // from 0 to 1; back to 0 after an error
        virtual void showButtons() = 0;               // for signing in and playing as a guest
        virtual void setCurrentScreen() = 0;          // opens the screen on which the player continues

    protected:
        ~StartView() = default;
    };
    void setStartView(StartView& screen) { _startView = &screen; }

    /// True if the current player record came from the server. Only this class changes the value; classes that can't
    /// include this one read it in `GameSettings`.
    inline static Static<bool>& IS_ENDPOINT_INITED = GameSettings::IS_ENDPOINT_INITED;
    /// The assets that every screen needs are loaded, including those of alerts.
    inline static Static<bool> ASSETS_LOADED{false};
    inline static Static<bool> FIRST_LEVEL_ASSETS_LOADED{false};

    explicit LoadController(EventSender& dispatcher);

    void startLoadingChain();
    /// Loads the player record from the server. With `clearGameData`, the game data is searched for again, too.
    void loadInitEndpoint(bool clearGameData = false);
    /// The player is still waiting for the server's answer, which may change what is shown.
    bool isWaitingForServer() const { return _serverTimeout.isRunning(); }
    const Value& gameData() const { return _gameData.data(); }

private:
    EventSender& _dispatcher;
    /// The last request for the player record. Answers to earlier requests are ignored.
    struct PlayerRecordRequest {
        int number = 0;
        bool isPlayerWaiting = true;    // the player waits for the answer; false if the game goes on in the meantime
        std::string playerId;           // whose record was requested; empty if the answer came with a sign-in
        bool wasCallQueueEmpty = false; // the call queue was empty, so the answer contains all of the player's progress
        /// The value that `ServiceCaller::serverActivityCount` has when the answer comes, if nothing else was sent in
        /// the meantime. If the real value is higher, the answer may be outdated.
        int expectedActivityCount = 0;
    };
    PlayerRecordRequest _playerRecordRequest;
    Timer _serverTimeout;                 // after this time, the game starts with the record on the device
    Timer _syncTimer;                     // until the game tries again to reach the server, while the player plays on
    bool _wasPlayerDeleted = false;       // the server has deleted the player, who starts again from the first level
    bool _areLaunchOffersPending = false; // the map still has to show the offers that need the server's answer
    Value _initData;                      // the server's answer; none if the stored record is used
    bool _hasRestoredServerRecord = false;
    GameDataSource _gameData{[this] { finishLoading(); }};
    State _state = State::REQUESTING;
    StartView* _startView = nullptr;       // null until the screens are created
    bool _areServerNoticesPending = false; // a message of the server may have to be shown
    bool _isMapOutdated = false;           // the player's progress has changed, and the map still shows the old one
    int64_t _deactivationTime = 0;         // when the game last went to the background, in milliseconds of `Clock`
    std::string _screenWithMissingAssets;  // the screen whose assets could not be loaded
    std::set<std::string> _shownServerNotices;

    void startServerTimeout();
    void checkAuthentication();
    void onServerTimeout();
    void requestPlayerRecord();
    void sendPlayerRecordRequest(int requestNumber);
    static bool isAnswerForCurrentPlayer(const Value& answer);
    void onInitEndpoint(const Value& answer);
    void onInitEndpointDisk();

    void showStartScreen();
    void onStartScreenShown();

    void synchronizeWithServer();
    void onCallBatchFinished(const ServiceErrorEvent& event);
    void onLoginWaitCancelled();
    void onPlayerRecordOutdated();
    void synchronizeWithServerLater();
    void showPendingLaunchOffers();
    void onDeactivated();
    void onActivated();
    void decodePlayerLevels();
    void finishLoading();
    void activatePlayer();
    static bool isPlaying();
    void continueGame(bool isOther, bool isMapOld);
    void replaceOutdatedMapWhenIdle();
    void showServerNoticesWhenIdle();
    void openServerNotices();
    void openUpdateAlert();
    void onLoadingFailed();
    void reloadInitEndpoint();
    void onPlayerRecordRequested(const UserEvent::PlayerRecordRequest& event);
    void onPlayerActivated(const StorageManager::PlayerEvent& player);
    void onError(std::function<void()> callback = {}, std::string key = "");
    void showAssetsErrorLog(const NetworkAssetsError& report);
    void onErrorAssetsLoading(const ScreenEvent& event);
    void onScreenShown();
};
