#pragma once

#include "base/Current.h"
#include "codec/Value.h"
#include "event/EventSender.h"

#include <optional>
#include <string>
#include <vector>

/// The social network on which players meet their friends. It keeps its login from run to run.
class SocialLogin : public EventSender, public Current<SocialLogin> {
public:
    struct Token {
        std::string text;
        std::string userId;
        int64_t expires = 0; // milliseconds since 1970
    };
    struct Profile {
        std::string id; // "" when nobody is signed in
        std::string name;
    };

    struct Event {
        static constexpr EventType<Event> LOGIN{"login"};
        static constexpr EventType<Event> LOGIN_CANCELLED{"loginCancelled"};
        static constexpr EventType<Event> LOGIN_FAILED{"loginFailed"};
        static constexpr EventType<Event> TOKEN_CHANGED{"tokenChanged"};
        static constexpr EventType<Event> PROFILE_CHANGED{"profileChanged"};
        static constexpr EventType<Event> REQUEST_SENT{"requestSent"}; // by the dialog
        static constexpr EventType<Event> REQUEST_CANCELLED{"requestCancelled"};
        static constexpr EventType<Event> REQUEST_FAILED{"requestFailed"};
        static constexpr EventType<Event> GRAPH_ANSWER{"graphAnswer"};
        static constexpr EventType<Event> GRAPH_FAILED{"graphFailed"};

        Profile profile = {}; // of who logged in, or the new one
        Profile oldProfile = {};
        std::string requestId = {};
        std::string path = {}; // of the graph request
        Value answer = {};
        std::string errorText = {};
    };

    struct GameRequest {
        std::string title;
        std::string message;
        std::string data;
        std::vector<std::string> recipients;
    };

    virtual bool isSupported() const = 0;
    virtual void start() = 0;
    /// Of the present login. A limited login has only the second one.
    virtual std::optional<Token> accessToken() const = 0;
    virtual std::optional<Token> authenticationToken() const = 0;
    virtual Profile profile() const = 0;

    virtual void logIn(const std::vector<std::string>& permissions) = 0;
    /// A changed profile without an id tells that it is done.
    virtual void logOut() = 0;
    /// The network's own window, in which the player sends a request to friends.
    virtual void showRequestDialog(const GameRequest& request) = 0;
    virtual void requestGraph(const std::string& path, const Value& fields) = 0;
};
