/*
 * Checks how the ad model offers, loads and shows ads, pays their rewards and pauses the game, in
 * a simulated run whose time the tests advance with play. A test loads a list of placements, sets
 * the behaviour of the ad kit with run->command if it needs to, asks for an ad and then checks
 * offers, coins and the pause. The model is shared through AdMediationModel::current(), so
 * placements must be loaded before an ad is requested, and a later load changes what is offered.
 */
#include "model/AdMediationModel.h"

#include "codec/Json.h"
#include "events/AdsEvent.h"
#include "events/GameEvent.h"
#include "model/attempt/GamePause.h"
#include "native/Consent.h"
#include "single/GameTest.h"
#include "touch/Touches.h"
#include "tween/Tween.h"
#include "view/panels/store/PurchasePanel.h"

namespace {

struct AdMediationModelTest : GameTest {
    static AdMediationModel& ads() { return AdMediationModel::current(); }
    // The list is wrapped in userData and ads_profile, the form in which load gets it. The text
    // must be valid JSON, since the result of read is dereferenced without a check.
    static void loadPlacements(const char* placements)
    {
        ads().load(Value::record(
            {{"userData",
              Value::record({{"ads_profile", Value::record({{"placements", *Json::read(placements)}})}})}}));
    }
};

// The amount is a text here, and it must still pay 30 coins. The duration keeps the offer away for
// 60 seconds after its ad.
constexpr const char* COINS =
    R"([{"name": "adCoins", "adshow": true, "duration": 60, "awards": [{"name": "coins", "amount": "30"}]}])";

TEST_F(AdMediationModelTest, an_ad_gives_its_reward_once_and_only_if_the_player_has_seen_it_to_its_end)
{
    // The row without commands is the one in which the ad runs to its end. Each other row sets one
    // obstacle before the ad is requested.
    const struct {
        std::vector<const char*> commands;
        int coins;
    } cases[] = {{{}, 30},         {{"ad close"}, 0},     {{"ad fail"}, 0},
                 {{"ad none"}, 0}, {{"consent fail"}, 0}, {{"network off"}, 0}};
    for (const auto& test : cases) {
        // The run starts before the coins are read and the placements are loaded, so each case has
        // its own starting values.
        start();
        const int before = UserModel::current().coins();
        const std::string name = test.commands.empty() ? "seen" : test.commands.front();
        loadPlacements(COINS);
        for (const char* command : test.commands)
            run->command(command);
        int paid = 0, ended = 0;
        const auto show = [&] {
            ads().showAdsAndGetAward(
                "adCoins", [&] { ++paid; }, [&] { ++ended; });
        };
        show();
        show(); // a second tap, which must be ignored
        run->play(45);
        EXPECT_EQ(UserModel::current().coins(), before + test.coins) << name;
        // The counter is compared with a bool, which is 1 if the row pays coins and 0 otherwise.
        // Two taps must therefore still give one reward.
        EXPECT_EQ(paid, test.coins > 0) << name;
        // The last callback reports the end of the request and not its success, so it runs once in
        // the paid case as well as after a failure.
        EXPECT_EQ(ended, 1) << name;
        EXPECT_FALSE(ads().adsShowing()) << name << ": the ad must be over";
    }
}

TEST_F(AdMediationModelTest, players_are_asked_for_consent_once_before_the_first_ad)
{
    run->loadPanelAssets();
    loadPlacements(COINS);
    run->command("consent required");
    // Both listeners append to the same text, so it records the order of the events as well as
    // their number.
    std::string events;
    Consent::current().addListener<Consent::Event>(Consent::Event::FORM_CLOSED, run->game,
                                                   [&events](const Consent::Event&) { events += "form "; });
    Ads::current().addListener<Ads::Event>(Ads::Event::AD_SHOWN, run->game,
                                           [&events](const Ads::Event&) { events += "film "; });
    const int before = UserModel::current().coins();
    for (int adCount = 0; adCount < 2; ++adCount) {
        PurchasePanel::openStore("coins");
        run->play(2);
        EXPECT_TRUE(run->tap("ads1Btn")) << adCount;
        // This also outlasts the 60 seconds in which the offer is away, so the button works again
        // in the second round.
        run->play(70); // until the next ad is loaded
        PopUpManager::current().closeAllPanels();
        run->play(1);
    }
    EXPECT_EQ(events, "form film film ");
    EXPECT_EQ(UserModel::current().coins(), before + 2 * 30);
}

TEST_F(AdMediationModelTest, an_offer_returns_after_its_cooldown_and_depends_on_the_level)
{
    loadPlacements(COINS);
    ads().showAdsAndGetAward("adCoins");
    run->play(10);
    EXPECT_FALSE(ads().getItem("adCoins"));
    // 70 seconds have passed in all, which leaves some room beyond the duration of 60.
    run->play(60);
    EXPECT_TRUE(ads().getItem("adCoins"));
    EXPECT_FALSE(ads().getItem("lamp"));

    // The player of this test is below minLevel, so getItem finds nothing although the placement
    // is in the list.
    loadPlacements(R"([{"name": "adUnlimTime", "minLevel": 1}])");
    EXPECT_FALSE(ads().getItem("adUnlimTime"));
}

TEST_F(AdMediationModelTest, an_ad_replaces_a_price_only_if_the_player_has_few_coins)
{
    run->setCoins(301);
    loadPlacements(R"([{"name": "openChest", "maxCoins": 300}, {"name": "adCoins"}])");
    // The listener is added after this step, so that updates caused by loading the list are not
    // counted.
    run->play(0.1);
    int notifications = 0;
    Context::dispatcher().addListener<AdsEvent>(AdsEvent::UPDATE_ADS_READY, run->game,
                                                [&notifications](const AdsEvent&) { ++notifications; });
    // The rows build on each other, because the counter is not reset. Going from 1000 to 300 coins
    // reaches maxCoins and sends the first update, 0 and 300 leave the offer as it is, and 301
    // withdraws it with the second update.
    const struct {
        int coins;
        bool isOffered;
        int notifications;
    } cases[] = {{1000, false, 0}, {300, true, 1}, {0, true, 1}, {300, true, 1}, {301, false, 2}};
    for (const auto& [coins, isOffered, expectedNotifications] : cases) {
        run->setCoins(coins);
        EXPECT_EQ(ads().getItem("openChest") != nullptr, isOffered) << coins;
        EXPECT_TRUE(ads().getItem("adCoins")) << "this offer doesn't depend on the coins";
        EXPECT_EQ(notifications, expectedNotifications) << "views are notified immediately, " << coins;
    }
}

TEST_F(AdMediationModelTest, ads_are_loaded_again_after_a_failure)
{
    loadPlacements(COINS);
    run->command("ad none");
    for (int times = 0; times < 2; ++times) {
        ads().showAdsAndGetAward("adCoins");
        run->play(45);
        EXPECT_FALSE(ads().isReady("adCoins"));
    }
    run->command("ad complete");
    // No new request is made here, so the model has to load an ad by itself after the two
    // failures.
    run->play(60);
    EXPECT_TRUE(ads().isReady("adCoins"));
}

TEST_F(AdMediationModelTest, an_offer_stays_available_while_its_first_ad_is_loading)
{
    loadPlacements(COINS);
    run->command("ad slow");
    ads().showAdsAndGetAward("adCoins");
    // The loop ends when the ad opens. The limit of 200 steps, or 20 seconds of game time, stops
    // the test if that never happens.
    for (int step = 0; !ads().isAdOpen(); ++step) {
        ASSERT_LT(step, 200);
        EXPECT_TRUE(ads().isReady("adCoins")) << step;
        run->play(0.1);
    }
}

/// Only if the player has waited for an ad and closed its panel, the offer disappears until an ad is loaded. Then the
/// game shows a price instead.
TEST_F(AdMediationModelTest, offers_stay_available_while_the_next_ad_is_loading)
{
    // Two placements are needed: adCoins is away for 60 seconds after its ad, so the loading of
    // the next one is observed through openChest.
    loadPlacements(R"([{"name": "adCoins", "adshow": true, "duration": 60}, {"name": "openChest", "adshow": true}])");
    ads().showAdsAndGetAward("adCoins");
    run->play(1);
    run->command("ad slow"); // loading the next ad takes some seconds
    // 80 steps of 0.1 cover 8 seconds, and the offer is checked before each step so that even a
    // short gap is noticed.
    for (int step = 0; step < 80; ++step, run->play(0.1))
        EXPECT_TRUE(ads().isReady("openChest")) << step;
    ads().showAdsAndGetAward("openChest");
    run->play(0.1);
    ads().stopWaitingForAd();
    EXPECT_FALSE(ads().isReady("openChest"));
    run->play(10);
    EXPECT_TRUE(ads().isReady("openChest"));
}

TEST_F(AdMediationModelTest, an_ad_is_not_shown_if_the_player_has_cancelled_it)
{
    loadPlacements(COINS);
    const int before = UserModel::current().coins();
    int ended = 0;
    ads().showAdsAndGetAward(
        "adCoins", [] { ADD_FAILURE() << "the ad was cancelled"; }, [&] { ++ended; });
    run->play(0.7); // the ad is loaded, but not yet shown
    ads().stopWaitingForAd();
    // No time passes between the cancellation and this check, so stopWaitingForAd must call the
    // end callback before it returns.
    EXPECT_EQ(ended, 1);
    EXPECT_FALSE(ads().adsShowing());
    // A reward that still arrived after the cancellation would show up in these 10 seconds.
    run->play(10);
    EXPECT_EQ(UserModel::current().coins(), before);
}

/// The panel that waits for an ad can close just before the ad appears: the player taps its close button, or a delayed
/// purchase closes all panels.
TEST_F(AdMediationModelTest, the_game_pauses_during_an_ad_even_if_its_panel_was_closed)
{
    loadPlacements(COINS);
    // After init and two seconds of play an ad can start soon after the request. Closing the panel
    // 0.1 seconds later then no longer cancels it.
    ads().init();
    run->play(2);
    const int before = UserModel::current().coins();
    struct Countdown : Owner {
        bool isOver = false;
        void begin()
        {
            later(1, [this] { isOver = true; });
        }
    } countdown;
    ads().showAdsAndGetAward("adCoins");
    run->play(0.1);
    ads().stopWaitingForAd();
    countdown.begin();
    run->play(0.2);
    run->command("leave"); // the player answers a phone call
    run->command("return");
    run->play(1.5);
    // The countdown needs one second and has had 0.2 + 1.5, so only the pause can have held it
    // back. Leaving and returning during the ad must not end the pause.
    EXPECT_TRUE(GamePause::isOn());
    EXPECT_FALSE(countdown.isOver);
    run->play(2);
    EXPECT_FALSE(GamePause::isOn());
    EXPECT_TRUE(countdown.isOver);
    EXPECT_EQ(UserModel::current().coins(), before + 30) << "the player has seen the ad, so he gets the reward";
}

/// The player has closed the panel that waits for the ad, and taps in the level before the ad appears.
TEST_F(AdMediationModelTest, the_game_pauses_when_an_ad_appears_late)
{
    loadPlacements(COINS);
    ads().init();
    run->play(2);
    run->command("ad late");
    const int before = UserModel::current().coins();
    ads().showAdsAndGetAward("adCoins");
    run->play(1.2);
    const auto tap = [this] {
        Touches::current().begin(1, {1, 1});
        Touches::current().end(1, {1, 1});
        run->play(0.1);
    };
    tap();
    EXPECT_TRUE(ads().adsShowing()) << "a tap doesn't cancel the ad";
    ads().stopWaitingForAd();
    tap();
    // The ad was requested 1.4 seconds ago but is not visible yet. The pause has to wait for its
    // appearance, otherwise the level would stand still with nothing to see.
    EXPECT_FALSE(GamePause::isOn());
    run->play(2);
    EXPECT_TRUE(GamePause::isOn()) << "the ad is visible now";
    run->play(2);
    EXPECT_FALSE(GamePause::isOn());
    EXPECT_EQ(UserModel::current().coins(), before + 30);
}

/// An interstitial ad appears between two levels without a panel that the player could close. If the ad kit never
/// reports its end, the next tap must resume the game.
TEST_F(AdMediationModelTest, the_game_resumes_if_the_end_of_an_ad_is_never_reported)
{
    loadPlacements(R"([{"name": "interstitial", "showPercentage": 100, "cap": 2}])");
    run->command("ad mute");
    ads().init();
    run->play(2);
    // The second round shows that the model can pause and resume again after an ad whose end was
    // not reported.
    for (int times = 0; times < 2; ++times) {
        Context::dispatcher().send(GameEvent::ADS);
        run->play(5);
        EXPECT_TRUE(GamePause::isOn()) << times;
        Touches::current().begin(1, {1, 1});
        Touches::current().end(1, {1, 1});
        run->play(1);
        EXPECT_FALSE(GamePause::isOn()) << times;
    }
}

TEST_F(AdMediationModelTest, rewards_without_an_ad_are_given_immediately)
{
    loadPlacements(R"([{"name": "doubleCoins", "duration": 600}])");
    bool isGiven = false;
    // The placement has no "adshow", and the callback must run within this call, since the test
    // does not advance the time.
    ads().showAdsAndGetAward("doubleCoins", [&] { isGiven = true; });
    EXPECT_TRUE(isGiven);
    EXPECT_FALSE(ads().adsShowing());
}

} // namespace
