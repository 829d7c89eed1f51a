#pragma once

#include "codec/Value.h"
#include "event/EventSender.h"

#include <string>
#include <vector>

struct UserVO;

struct UserEvent {
    static constexpr EventType<UserEvent> USER_DATA_CHANGE{"userData"}; // `user` is the player record after the change
    static constexpr EventType<UserEvent> USER_LOADED{"userLoaded"};
    static constexpr EventType<UserEvent> USER_LOGIN{"userLogin"};
    static constexpr EventType<UserEvent> USER_LOGIN_FAILED{"userLoginFailed"};
    static constexpr EventType<UserEvent> LOGIN_DIALOG_CANCELLED{"loginCancelled"};
    static constexpr EventType<UserEvent> LOGIN_WAIT_CANCELLED{
        "loginLeft"}; // the player no longer waits for the sign-in
    static constexpr EventType<UserEvent> USER_LOGOUT{"userLogout"};
    /// The social network no longer knows the player. Also sent if the player has not chosen to sign out.
    static constexpr EventType<UserEvent> LOGIN_ENDED{"loginEnded"};
    /// Another player is about to be activated. Sent while the previous player's record can still be changed.
    static constexpr EventType<UserEvent> BEFORE_PLAYER_CHANGE{"playerLeaves"};
    static constexpr EventType<UserEvent> XP_LEVEL_REACHED{"xpLevelReached"};
    static constexpr EventType<UserEvent> USER_LOCK_REMOVED{"userLockRemoved"};
    static constexpr EventType<UserEvent> LOCALE_CHANGE{"localeChange"};
    static constexpr EventType<UserEvent> FRIENDS_CHANGE{"friendsChange"};
    static constexpr EventType<UserEvent> FRIENDS_LIVES_SENT{"friendsLivesSent"};
    static constexpr EventType<UserEvent> ACTIVE_TIME_TICK{"activeTimeTick"};
    static constexpr EventType<UserEvent> ACTIVE_TIME_AWARD{"activeTimeAward"};

    const UserVO* user = nullptr;

    struct Gift {
        std::string name = {}; // a booster or "life"; empty for an invitation to the game
        std::vector<std::string> friends = {};
    };
    /// The social network has told these friends of the player's gift or invitation.
    static constexpr EventType<Gift> GIFT_SENT{"giftSent"};

    /// Sent when a map opens, when the network is back, and when the store can't be used. If the game was started
    /// without the server, the player record is loaded now, while the player plays on. Otherwise only the call queue is
    /// sent.
    static constexpr EventType<UserEvent> SYNCHRONIZE_WITH_SERVER{"catchUp"};

    /// Sent when the player record may differ from the server's, for instance because an answer was lost. The record is
    /// loaded again as soon as possible.
    static constexpr EventType<UserEvent> PLAYER_RECORD_OUTDATED{"outOfDate"};

    /// Requests the player record from the server.
    struct PlayerRecordRequest {
        bool clearsGameData = false;
        bool onlyIfMissing = false; // does nothing if a record has been loaded already
        Value answer = {};          // the server's answer, if it has been received already
    };
    static constexpr EventType<PlayerRecordRequest> REQUEST_PLAYER_RECORD{"askPlayer"};
};
