#pragma once

#include "base/Owner.h"
#include "files/Files.h"
#include "native/DebugCommands.h"
#include "native/SocialLogin.h"
#include "time/Clock.h"
#include "time/Timer.h"

#include <sstream>

/// Simulates a social network. The member who logs in is called Mara, or has the id "kim" after the command `login as
/// kim`. The game server provides the member's friends. The login is stored and is renewed at each start. After 60 days
/// without a start it has expired, and the game server refuses it. Further commands:
///   login ok       the next dialogs succeed
///   login cancel   the player cancels them
///   login fail     they fail
///   login lost     logs out, as if the network had ended the login
///   login known    logs in without a dialog, as if that had happened earlier
///   login limited  a limited login, which only has an authentication token
///   login revoked  the game server refuses the current login
class StandInSocialLogin final : public SocialLogin, public Owner {
public:
    StandInSocialLogin()
    {
        DebugCommands::current().add(*this, "login", "ok|cancel|fail|lost|known|limited|revoked|as ID",
                                     [this](std::string_view outcome) {
                                         if (outcome.starts_with("as "))
                                             _memberId = outcome.substr(3);
                                         else if (outcome == "lost")
                                             logOut();
                                         else if (outcome == "known")
                                             signIn(now());
                                         else if (outcome == "limited")
                                             _isLimitedLogin = true;
                                         else if (outcome == "revoked") {
                                             signIn(0);
                                             saveLogin();
                                         } else
                                             _outcome = outcome;
                                     });
    }

    bool isSupported() const override { return true; }
    void startSdk() override
    {
        const auto savedLogin = Files::current().writableFolder.read(LOGIN_FILE);
        if (!savedLogin)
            return;
        std::istringstream loginStream(*savedLogin);
        int64_t loginTime = now();
        loginStream >> _memberId >> loginTime; // earlier versions stored no time
        signIn(loginTime + TOKEN_LIFETIME_MS > now() ? now() : loginTime);
        saveLogin();
    }
    std::optional<Token> accessToken() const override { return _isLimitedLogin ? std::nullopt : _token; }
    std::optional<Token> authenticationToken() const override { return _isLimitedLogin ? _token : std::nullopt; }
    Profile profile() const override { return _profile; }

    void logIn(const std::vector<std::string>&) override
    {
        const std::string outcome = _outcome;
        timer(std::chrono::milliseconds(500), [this, outcome] {
            if (outcome != "ok")
                return send(outcome == "fail" ? Event::LOGIN_FAILED : Event::LOGIN_CANCELLED, {.errorText = outcome});
            const Profile previousProfile = _profile;
            signIn(now());
            saveLogin();
            send(Event::TOKEN_CHANGED);
            send(Event::PROFILE_CHANGED, {.profile = _profile, .oldProfile = previousProfile});
            send(Event::LOGIN, {.profile = _profile});
        });
    }
    void logOut() override
    {
        timer(std::chrono::milliseconds(200), [this] {
            Files::current().writableFolder.remove(LOGIN_FILE);
            _token.reset();
            const Profile previousProfile = std::exchange(_profile, {});
            send(Event::PROFILE_CHANGED, {.oldProfile = previousProfile});
        });
    }
    void showRequestDialog(const GameRequest&) override
    {
        if (_outcome == "ok")
            respond(Event::REQUEST_SENT, {.requestId = "stand-in"});
        else
            respond(_outcome == "fail" ? Event::REQUEST_FAILED : Event::REQUEST_CANCELLED, {.errorText = _outcome});
    }
    void requestGraph(const std::string& path, const Value&) override
    {
        if (_outcome == "fail")
            respond(Event::GRAPH_FAILED, {.path = path, .errorText = _outcome});
        else
            respond(Event::GRAPH_RESPONSE, {.path = path, .response = Value::record({{"success", true}})});
    }

private:
    static constexpr int64_t TOKEN_LIFETIME_MS = 60 * 24 * 3'600'000LL;
    static constexpr const char *LOGIN_FILE = "standInMember", *DEFAULT_MEMBER = "100200300";

    std::string _memberId = DEFAULT_MEMBER;
    std::string _outcome = "ok";
    std::optional<Token> _token;
    bool _isLimitedLogin = false;
    int64_t _loginTime = 0; // time of the login, in milliseconds since 1970
    Profile _profile;

    static int64_t now() { return Clock::current().unixTime(); }
    /// Creates a token that contains the time of the login, so that the game server can refuse expired ones. A time of
    /// 0 means that the login was revoked.
    void signIn(int64_t since)
    {
        const bool isDefaultMember = _memberId == DEFAULT_MEMBER;
        const std::string name = isDefaultMember ? "stand-in" : "stand-in-" + _memberId;
        _loginTime = since;
        _token = Token{name + ":" + std::to_string(since), _memberId, since + TOKEN_LIFETIME_MS};
        _profile = {_memberId, isDefaultMember ? "Mara" : _memberId};
    }
    void saveLogin() const
    {
        (void)Files::current().writableFolder.write(LOGIN_FILE, _memberId + " " + std::to_string(_loginTime));
    }
    void respond(EventType<Event> type, Event event)
    {
        timer(std::chrono::milliseconds(500), [this, type, event] { send(type, event); });
    }
};
