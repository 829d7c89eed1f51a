#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "codec/Value.h"
#include "controller/GameDataSource.h"
#include "events/UserEvent.h"
#include "managers/StorageManager.h"
#include "time/Timer.h"

#include <functional>
#include <set>
#include <string>

struct NetworkAssetsError;
struct ScreenEvent;
struct ServiceErrorEvent;

/// The road from the start of the program to the game: who plays, what the server says, the game data, the first
/// pictures. When all of it is here, it is handed on (`SetupMap::loadData`), and the start screen leads the player in.
/// Without a server, the state of the device serves, and so it does when the server says nothing for a few seconds:
/// what it has to say is asked for again on the map. A login, a logout or a network that comes back begin anew from the
/// server's answer; pictures stay, and so does game data until there is newer.
class LoadController : public Owner, public Current<LoadController> {
public:
    /// Where the game stands on this road.
    enum class State {
        ASKING,  // the server, who plays
        LOADING, // the game data, the first pictures
        DONE     // the player has been told in or, when something is missing, told about it
    };
    State state() const { return _state; }

    /// The screen that shows how far it is and leads the player in.
    struct WayIn {
        virtual void updateProgress(double part) = 0; // from 0 to 1; 0 again when nothing has come of it
        virtual void showButtons() = 0;               // of the ways to sign in
        virtual void setCurrentScreen() = 0;          // to where the player stands

    protected:
        ~WayIn() = default;
    };
    void setWayIn(WayIn& screen) { _wayIn = &screen; }

    inline static Static<bool> IS_ENDPOINT_INITED{false}; // what the game knows of the player, the server has told
    inline static Static<bool> ASSETS_LOADED{false};      // the first pictures are here, those of alerts among them
    inline static Static<bool> FIRST_LEVEL_ASSETS_LOADED{false};

    explicit LoadController(EventSender& dispatcher);

    void startLoadingChain();
    void loadInitEndpoint(bool clearGameData = false);
    /// The server is about to tell what the player waits for.
    bool isNewsDue() const { return _patience.isRunning(); }
    /// By which the game goes now.
    const Value& gameData() const { return _gameData.data(); }

private:
    EventSender& _dispatcher;
    /// To the server, who plays. An answer to an earlier one does nothing.
    struct Question {
        int number = 0;
        bool isAwaited = true;     // the player stands before it; or else he plays on whatever comes of it
        std::string player;        // nobody when a login has brought the answer
        bool isComplete = false;   // the server had heard all that there was to report
        int requestsUntilThen = 0; // whoever has made more since then knows better
    };
    Question _question;
    Timer _patience;             // runs while the player waits for the server, or what comes by itself does
    Timer _nextTry;              // to hear from it, while the game goes on
    bool _beginsAnew = false;    // he was deleted
    bool _isGreetingDue = false; // the map was shown without the server, which brings what it shows at first
    Value _initData;             // the server's answer; none when the device's own state serves
    bool _hasRestoredServer = false;
    GameDataSource _gameData{[this] { finishLoading(); }};
    State _state = State::ASKING;
    WayIn* _wayIn = nullptr;    // once the screens are made
    bool _isNoticeDue = false;  // the server has told something while the game went on
    bool _isWayOnDue = false;   // the same, and the map has not shown it yet
    int64_t _leftAt = 0;        // the game was put away last, by the clock
    std::string _missingScreen; // whose pictures could not be loaded
    std::set<std::string> _toldNotices;

    void beginToWait();
    void checkAuthentication();
    void onPatienceOver();
    void askServer();
    void requestInit(int question);
    static bool isOwn(const Value& answer);
    void onInitEndpoint(const Value& answer);
    void onInitEndpointDisk();

    void showStartScreen();
    void onFirstShow();

    void catchUp();
    void onCallsSent(const ServiceErrorEvent& event);
    void onLoginLeft();
    void onOutOfDate();
    void catchUpLater();
    void greetLate();
    void onLeave();
    void onReturn();
    void prepareLevels();
    void finishLoading();
    void takeRecord();
    static bool isPlaying();
    void leadOn(bool isOther, bool isMapOld);
    void showWayOn();
    void tellNotice();
    void openNotices();
    void openVersionAlert();
    void giveUp();
    void reloadInitEndpoint();
    void onAskPlayer(const UserEvent::Ask& event);
    void onPlayer(const StorageManager::Player& player);
    void onError(std::function<void()> callback = {}, std::string key = "");
    void showLog(const NetworkAssetsError& report);
    void onErrorAssetsLoading(const ScreenEvent& event);
    void onScreenShown();
};
