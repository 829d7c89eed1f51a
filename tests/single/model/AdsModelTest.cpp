/*
 * Checks which ad networks a trigger may use, given a JSON configuration. Each test builds its own
 * AdsModel on a local EventSender, loads a configuration and then queries the triggers by name and
 * parameter.
 */
#include "model/AdsModel.h"

#include "codec/Json.h"
#include "events/AdEvent.h"
#include "single/GameTest.h"

namespace {

using Networks = std::vector<std::string>;

TEST(AdsModelTest, a_trigger_has_the_networks_of_its_configuration)
{
    const ProgramRun run;
    EventSender dispatcher;
    AdsModel ads(dispatcher);
    EXPECT_FALSE(ads.isTriggerActive("MapAd"));
    ads.loadAdsConfig(*Json::read(R"({"showAds": true, "networks": ["north", "south"], "triggers": [
        {"name": "MapAd", "networks": ["south", "east"]}, {"name": "LevelAttempt", "params": [3, 6]}]})"));
    EXPECT_TRUE(ads.isTriggerActive("MapAd"));
    EXPECT_FALSE(ads.isTriggerActive("StoryExit"));
    // Only networks that are in both lists remain: "east" is missing from the general list, and
    // "north" from that of the trigger. LevelAttempt has no list of its own and gets the general
    // one.
    EXPECT_EQ(ads.networksForEvent({.trigger = "MapAd"}), Networks{"south"});
    EXPECT_EQ(ads.networksForEvent({.trigger = "LevelAttempt", .param = 3}), (Networks{"north", "south"}));
    EXPECT_EQ(ads.networksForEvent({.trigger = "LevelAttempt", .param = 4}), Networks());
    EXPECT_EQ(ads.networksForEvent({.trigger = "LevelAttempt", .param = "3"}), Networks()) << "a text is not a number";
    EXPECT_EQ(ads.networksForEvent({.trigger = "MapAd", .param = 1}), Networks()) << "this trigger has no parameters";
    ads.loadAdsConfig({});
    EXPECT_TRUE(ads.isTriggerActive("MapAd")) << "the configuration is only loaded once in each run";
}

TEST(AdsModelTest, without_a_configuration_there_are_no_ads)
{
    const ProgramRun run;
    // The configurations lack everything, the triggers, or the "showAds" flag together with the
    // networks.
    for (const char* config : {"null", R"({"showAds": true})", R"({"triggers": [{"name": "MapAd"}]})"}) {
        EventSender dispatcher;
        AdsModel ads(dispatcher);
        ads.loadAdsConfig(*Json::read(config));
        EXPECT_FALSE(ads.isTriggerActive("MapAd")) << config;
        // Nothing is checked afterwards; the call only has to cope with a model that has no usable
        // configuration.
        ads.tryAppLaunchTrigger();
    }
}

} // namespace
