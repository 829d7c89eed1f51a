#pragma once

#include "codec/Json.h"
#include "service/ServiceCaller.h"
#include "single/GameTest.h"

#include <httplib.h>

/// Tells the server what the player does on another device, or what a friend does. The game that is tested does not
/// know of it.
struct OtherDevice {
    const GameServer& server;
    const std::string friendId = {}; // user id of the friend; "" for the player

    void win(int level, int score = 5000) const
    {
        report("single/saveUserData", Value::record({{"levelNo", level}, {"score", score}, {"stars", 1}}));
    }
    void spend(int coins) const { report("removeCoins", Value::record({{"amount", coins}})); }
    void speak(const std::string& locale) const { report("changeLocale", Value::record({{"locale", locale}})); }
    /// The daily gift of a subscription.
    void takeGift(int coins) const
    {
        report("subscriptionAward", Value::record({{"awards", Value::list({Value::record({{"coins", coins}})})}}));
    }
    void sendLife(const std::string& receiver) const
    {
        report("sendGift", Value::record({{"src_user_id", user()},
                                          {"dst_users", Json::write(Value::list({receiver}))},
                                          {"payload", R"({"gift": "life", "qty": 1})"}}));
    }
    /// Wins the event's levels from the first one to `last`.
    void winEvent(int event, int last) const
    {
        for (int level = 1; level <= last; ++level)
            report("LiveOpsSaveData", Value::record({{"eventId", event}, {"eventStep", level}, {"success", true}}));
    }
    /// Reports that the player has seen the panel about the event's end.
    void seeEnd(int event) const { report("LiveOpsAckEvent", Value::record({{"eventId", event}})); }

private:
    std::string user() const { return friendId.empty() ? GameRun::user() : friendId; }
    void report(const char* call, const Value& params) const
    {
        const Value calls = Value::list({Value::record({{"endpoint", call}, {"params", params}})});
        const auto answer =
            httplib::Client("127.0.0.1", server.port())
                .Post("/api/processCalls", {{"USERID", user()}, {"SECRET", ServiceCaller::current().secretOf(user())}},
                      httplib::Params{{"data", Json::write(calls)}});
        EXPECT_TRUE(answer && answer->status == 200) << call;
    }
};
