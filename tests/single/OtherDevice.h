#pragma once

#include "codec/Json.h"
#include "service/ServiceCaller.h"
#include "single/GameTest.h"

#include <httplib.h>

/// What the player does on another device meanwhile: the server hears of it, and this game does not.
struct OtherDevice {
    const GameServer& server;

    void win(int level, int score = 5000) const
    {
        report("single/saveUserData", Value::record({{"levelNo", level}, {"score", score}, {"stars", 1}}));
    }
    void spend(int coins) const { report("removeCoins", Value::record({{"amount", coins}})); }
    /// The daily pack's.
    void takeGift(int coins) const
    {
        report("subscriptionAward", Value::record({{"awards", Value::list({Value::record({{"coins", coins}})})}}));
    }
    /// The levels of an event up to this one.
    void winEvent(int event, int last) const
    {
        for (int level = 1; level <= last; ++level)
            report("LiveOpsSaveData", Value::record({{"eventId", event}, {"eventStep", level}, {"success", true}}));
    }
    /// That it has ended.
    void seeEnd(int event) const { report("LiveOpsAckEvent", Value::record({{"eventId", event}})); }

private:
    void report(const char* call, const Value& params) const
    {
        const std::string user = GameRun::user();
        const Value calls = Value::list({Value::record({{"endpoint", call}, {"params", params}})});
        const auto answer =
            httplib::Client("127.0.0.1", server.port())
                .Post("/api/processCalls", {{"USERID", user}, {"SECRET", ServiceCaller::current().secretOf(user)}},
                      httplib::Params{{"data", Json::write(calls)}});
        EXPECT_TRUE(answer && answer->status == 200) << call;
    }
};
