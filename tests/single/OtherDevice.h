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

    void winLevel(int level, int score = 5000) const
    {
        reportCall("single/saveUserData", Value::record({{"levelNo", level}, {"score", score}, {"stars", 1}}));
    }
    void spendCoins(int coins) const { reportCall("removeCoins", Value::record({{"amount", coins}})); }
    void setLanguage(const std::string& locale) const
    {
        reportCall("changeLocale", Value::record({{"locale", locale}}));
    }
    /// The player receives the coins that a subscription gives once a day.
    void receiveDailyGift(int coins) const
    {
        reportCall("subscriptionAward", Value::record({{"awards", Value::list({Value::record({{"coins", coins}})})}}));
    }
    void sendLife(const std::string& receiver) const
    {
        reportCall("sendGift", Value::record({{"src_user_id", userId()},
                                              {"dst_users", Json::write(Value::list({receiver}))},
                                              {"payload", R"({"gift": "life", "qty": 1})"}}));
    }
    void winEventLevels(int event, int last) const
    {
        for (int level = 1; level <= last; ++level)
            reportCall("LiveOpsSaveData", Value::record({{"eventId", event}, {"eventStep", level}, {"success", true}}));
    }
    /// Reports that the player has seen the panel about the event's end.
    void reportEventEndSeen(int event) const { reportCall("LiveOpsAckEvent", Value::record({{"eventId", event}})); }

private:
    std::string userId() const { return friendId.empty() ? GameRun::userId() : friendId; }
    void reportCall(const char* call, const Value& params) const
    {
        const Value calls = Value::list({Value::record({{"endpoint", call}, {"params", params}})});
        const auto answer = httplib::Client("127.0.0.1", server.port())
                                .Post("/api/processCalls",
                                      {{"USERID", userId()}, {"SECRET", ServiceCaller::current().secretOf(userId())}},
                                      httplib::Params{{"data", Json::write(calls)}});
        EXPECT_TRUE(answer && answer->status == 200) << call;
    }
};
