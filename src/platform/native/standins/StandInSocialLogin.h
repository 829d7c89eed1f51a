#pragma once

#include "base/Owner.h"
#include "files/Files.h"
#include "native/DebugCommands.h"
#include "native/SocialLogin.h"
#include "time/Clock.h"
#include "time/Timer.h"

#include <sstream>

/// A network on which Mara signs in, or after `login as kim` the member of that id. `login cancel` and `login fail`
/// tell how the next dialogs end, `login ok` that they go well again; `login lost` ends the login from outside, `login
/// known` has one from before. After `login limited` there is only the second token. Like a real one it knows from run
/// to run who is signed in, and renews the login of whoever comes again within sixty days. Later, or after `login
/// revoked`, it tells of the old one, which the game server refuses. Who their friends are is told by the game server.
class StandInSocialLogin final : public SocialLogin, public Owner {
public:
    StandInSocialLogin()
    {
        DebugCommands::current().add(*this, "login", "ok|cancel|fail|lost|known|limited|revoked|as ID",
                                     [this](std::string_view outcome) {
                                         if (outcome.starts_with("as "))
                                             _member = outcome.substr(3);
                                         else if (outcome == "lost")
                                             logOut();
                                         else if (outcome == "known")
                                             signIn(now());
                                         else if (outcome == "limited")
                                             _isLimited = true;
                                         else if (outcome == "revoked") {
                                             signIn(0);
                                             keep();
                                         } else
                                             _outcome = outcome;
                                     });
    }

    bool isSupported() const override { return true; }
    void start() override
    {
        const auto kept = Files::current().own.read(LOGIN_FILE);
        if (!kept)
            return;
        std::istringstream login(*kept);
        int64_t since = now();
        login >> _member >> since; // earlier versions have kept the member alone
        signIn(since + SIXTY_DAYS > now() ? now() : since);
        keep();
    }
    std::optional<Token> accessToken() const override { return _isLimited ? std::nullopt : _token; }
    std::optional<Token> authenticationToken() const override { return _isLimited ? _token : std::nullopt; }
    Profile profile() const override { return _profile; }

    void logIn(const std::vector<std::string>&) override
    {
        const std::string outcome = _outcome;
        timer(std::chrono::milliseconds(500), [this, outcome] {
            if (outcome != "ok")
                return send(outcome == "fail" ? Event::LOGIN_FAILED : Event::LOGIN_CANCELLED, {.errorText = outcome});
            const Profile old = _profile;
            signIn(now());
            keep();
            send(Event::TOKEN_CHANGED);
            send(Event::PROFILE_CHANGED, {.profile = _profile, .oldProfile = old});
            send(Event::LOGIN, {.profile = _profile});
        });
    }
    void logOut() override
    {
        timer(std::chrono::milliseconds(200), [this] {
            Files::current().own.remove(LOGIN_FILE);
            _token.reset();
            const Profile old = std::exchange(_profile, {});
            send(Event::PROFILE_CHANGED, {.oldProfile = old});
        });
    }
    void showRequestDialog(const GameRequest&) override
    {
        if (_outcome == "ok")
            answer(Event::REQUEST_SENT, {.requestId = "stand-in"});
        else
            answer(_outcome == "fail" ? Event::REQUEST_FAILED : Event::REQUEST_CANCELLED, {.errorText = _outcome});
    }
    void requestGraph(const std::string& path, const Value&) override
    {
        if (_outcome == "fail")
            answer(Event::GRAPH_FAILED, {.path = path, .errorText = _outcome});
        else
            answer(Event::GRAPH_ANSWER, {.path = path, .answer = Value::record({{"success", true}})});
    }

private:
    static constexpr int64_t SIXTY_DAYS = 60 * 24 * 3'600'000LL;
    static constexpr const char *LOGIN_FILE = "standInMember", *MARA = "100200300";

    std::string _member = MARA;
    std::string _outcome = "ok";
    std::optional<Token> _token;
    bool _isLimited = false;
    int64_t _since = 0; // milliseconds since 1970
    Profile _profile;

    static int64_t now() { return Clock::current().unixTime(); }
    /// The token names the login, so that the server can tell how old it is. One since 1970 has been revoked.
    void signIn(int64_t since)
    {
        const bool isMara = _member == MARA;
        const std::string name = isMara ? "stand-in" : "stand-in-" + _member;
        _since = since;
        _token = Token{name + ":" + std::to_string(since), _member, since + SIXTY_DAYS};
        _profile = {_member, isMara ? "Mara" : _member};
    }
    void keep() const { (void)Files::current().own.write(LOGIN_FILE, _member + " " + std::to_string(_since)); }
    void answer(EventType<Event> type, Event event)
    {
        timer(std::chrono::milliseconds(500), [this, type, event] { send(type, event); });
    }
};
