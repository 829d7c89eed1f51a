#pragma once

#include "base/Current.h"
#include "codec/Value.h"
#include "event/EventSender.h"

#include <optional>
#include <string>
#include <vector>

/// Login to the social network that provides the player's friends. The login stays valid when the game is restarted.
class SocialLogin : public EventSender, public Current<SocialLogin> {
public:
    struct Token {
        std::string text;
        std::string userId;
        int64_t expires = 0; // milliseconds since 1970
    };
    struct Profile {
        std::string id; // "" if the player is not logged in
        std::string name;
    };

    struct Event {
        static constexpr EventType<Event> LOGIN{"login"};
        static constexpr EventType<Event> LOGIN_CANCELLED{"loginCancelled"};
        static constexpr EventType<Event> LOGIN_FAILED{"loginFailed"};
        static constexpr EventType<Event> TOKEN_CHANGED{"tokenChanged"};
        static constexpr EventType<Event> PROFILE_CHANGED{"profileChanged"};
        static constexpr EventType<Event> REQUEST_SENT{"requestSent"}; // the player has sent a request in the dialog
        static constexpr EventType<Event> REQUEST_CANCELLED{"requestCancelled"};
        static constexpr EventType<Event> REQUEST_FAILED{"requestFailed"};
        static constexpr EventType<Event> GRAPH_RESPONSE{"graphAnswer"};
        static constexpr EventType<Event> GRAPH_FAILED{"graphFailed"};

        Profile profile = {};
        Profile oldProfile = {};
        std::string requestId = {};
        std::string path = {}; // the path that `requestGraph` was called with
        Value response = {};
        std::string errorText = {};
    };

    struct GameRequest {
        std::string title;
        std::string message;
        std::string data;
        std::vector<std::string> recipients;
    };

    virtual bool isSupported() const = 0;
    virtual void startSdk() = 0;
    /// Tokens of the current login. A limited login only has an authentication token.
    virtual std::optional<Token> accessToken() const = 0;
    virtual std::optional<Token> authenticationToken() const = 0;
    virtual Profile profile() const = 0;

    virtual void logIn(const std::vector<std::string>& permissions) = 0;
    /// When this is done, `PROFILE_CHANGED` is sent with a profile without an id.
    virtual void logOut() = 0;
    /// Opens the network's dialog, in which the player sends a request to friends.
    virtual void showRequestDialog(const GameRequest& request) = 0;
    /// Requests data from the social network, such as the player's permissions. The answer is `GRAPH_RESPONSE` or
    /// `GRAPH_FAILED`.
    virtual void requestGraph(const std::string& path, const Value& fields) = 0;
};
