/*
 * Checks that the device and the server book a reward in the same way. Each reward is given on
 * both sides, the run advances so that the call can be handled, and then short texts about the two
 * records are compared. The ad comes from a changed server table, which has to be in place before
 * the run starts.
 */
#include "model/Awards.h"

#include "model/AdMediationModel.h"
#include "services/CallsMap.h"
#include "single/GameTest.h"
#include "single/PlayerSummary.h"

namespace {

/// An ad with a reward of each kind; it is given without a video.
GameServer::Options optionsWithAd()
{
    GameServer::Options options = SERVER_OPTIONS;
    options.tableChanges = *Json::read(R"({"SERVER_ADS_PROFILE": {"placements": [{"name": "gifts", "awards": [
        {"type": "currency", "name": "coins", "amount": 30}, {"type": "helper", "name": "bomb", "amount": 2},
        {"type": "helper", "name": "life", "amount": 1}, {"type": "helper", "name": "life", "unlimitedFor": 600}]}]}})");
    return options;
}

struct AwardsTest : GameTest {
    AwardsTest() : GameTest(optionsWithAd()) {}

    // Both sides go through this function, so a difference in the texts comes from the records.
    // Unlimited lives appear only as yes or no, without their duration.
    static std::string belongings(const std::string& summary, const Value& lives)
    {
        return summary + "unlimited lives: " + (lives["freeLives"] ? "yes" : "no");
    }
    std::string deviceBelongings() const
    {
        return belongings(deviceSummary(), StorageManager::current().getUserData()["lives"]);
    }
    std::string serverBelongings() const
    {
        const Value record = storedRecord();
        return belongings(summarize(record), record["lives"]);
    }
};

/// The server adds rewards to its record by itself, so it has to understand each form of them as the device does.
TEST_F(AwardsTest, the_server_adds_the_same_rewards_as_the_device)
{
    std::string before = deviceBelongings();
    const auto expectSameReward = [&](const std::string& name) {
        run->play(1);
        // Without this check, a reward that both sides ignored would pass as equal.
        EXPECT_NE(deviceBelongings(), before) << name << " was not given";
        EXPECT_EQ(deviceBelongings(), serverBelongings()) << name;
        before = deviceBelongings();
    };
    // The forms vary on purpose: amounts as text or number, "helper" or "name" as the key, and
    // lives as a helper, a count or a plain number.
    for (const char* text :
         {R"({"coins": "30", "helpers": [{"helper": "bomb", "amount": 2}, {"name": "lamp", "amount": 1}]})",
          R"({"lives": {"type": "count", "amount": 2}})", R"({"helpers": [{"helper": "life", "amount": 2}]})",
          R"({"lives": 900})"}) {
        const Value reward = *Json::read(text);
        // The first call informs the server and the second one changes the device, so both are
        // needed for equal records.
        CallsMap::current().universalAward(reward);
        Awards::giveReward(RewardVO::read(reward));
        expectSameReward(text);
    }
    // The test sends no award to the server here, so showing the ad has to cause the booking on
    // both sides.
    AdMediationModel::current().showAdsAndGetAward("gifts");
    expectSameReward("the reward for the ad");
}

} // namespace
