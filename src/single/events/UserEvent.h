#pragma once

#include "codec/Value.h"
#include "event/EventSender.h"

struct UserVO;

/// The player and the account.
struct UserEvent {
    static constexpr EventType<UserEvent> USER_DATA_CHANGE{"userData"}; // user
    static constexpr EventType<UserEvent> USER_LOADED{"userLoaded"};
    static constexpr EventType<UserEvent> USER_LOGIN{"userLogin"};
    static constexpr EventType<UserEvent> USER_LOGIN_FAILED{"userLoginFailed"};
    static constexpr EventType<UserEvent> LOGIN_CANCELLED{"loginCancelled"}; // in the network's own window
    static constexpr EventType<UserEvent> LOGIN_LEFT{"loginLeft"};           // the player waits no longer
    static constexpr EventType<UserEvent> USER_LOGOUT{"userLogout"};
    static constexpr EventType<UserEvent> USER_LOCK_REMOVED{"userLockRemoved"};
    static constexpr EventType<UserEvent> LOCALE_CHANGE{"localeChange"};
    static constexpr EventType<UserEvent> FRIENDS_CHANGE{"friendsChange"};
    static constexpr EventType<UserEvent> FRIENDS_LIVES_SENT{"friendsLivesSent"};
    static constexpr EventType<UserEvent> ACTIVE_TIME_TICK{"activeTimeTick"};
    static constexpr EventType<UserEvent> ACTIVE_TIME_AWARD{"activeTimeAward"};

    const UserVO* user = nullptr;

    /// What the server tells at a start is needed. Nothing happens when it has told; else it is asked again, and the
    /// game goes on until it answers.
    static constexpr EventType<UserEvent> CATCH_UP{"catchUp"};

    /// The server has changed what the game knows of the player, or perhaps has, and nobody has heard its answer. It is
    /// asked as soon as it can be.
    static constexpr EventType<UserEvent> OUT_OF_DATE{"outOfDate"};

    /// The server shall tell who the player is.
    struct Ask {
        bool clearsGameData = false;
        bool isFirst = false; // only if it has not told yet
        Value answer = {};    // that it has given already
    };
    static constexpr EventType<Ask> ASK_PLAYER{"askPlayer"};
};
