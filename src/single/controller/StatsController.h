#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "codec/Value.h"
#include "time/Timer.h"

#include <string>

/// Reports what players do to the statistics service. Reports wait in the player's store until there is a network, and
/// are sent once: what gets lost on the way stays lost.
class StatsController : public Owner, public Current<StatsController> {
public:
    StatsController();

    /// Without an endpoint for the token it reports nothing.
    void initStats(const std::string& initEndpoint, const std::string& relayEndpoint);
    void addStatsEvent(const std::string& type, const Value& data, bool sendNow = false);
    void sendStatsEvents();

    /// Notes that the reports of a level's attempt take up later.
    void setStatsData(const std::string& key, const Value& value) { _notes.set(key, value); }
    Value getStatsData(const std::string& key, const Value& otherwise = {}) const;
    void clearStatsData() { _notes.clear(); }

    /// Ties together the reports of one attempt.
    void setRoundHash();
    void clearRoundHash() { _roundHash.clear(); }

    static std::string gameID();

    void startOnlinePinging();

    // The kinds of reports.

    void sendFunnelEvent(const std::string& event);
    void debugTrace(const Value& trace);
    void mobileMergeStat(const std::string& guestId);
    void logOnlineUsersStat(bool initialLogin = false);

private:
    std::string _initEndpoint;
    std::string _relayEndpoint;
    Value _notes = Value::record();
    std::string _roundHash;
    Timer _ping;

    static std::string platformID();
    bool isOn() const;
    std::string sessionId() const { return getStatsData("session_hash").text(); }
};
