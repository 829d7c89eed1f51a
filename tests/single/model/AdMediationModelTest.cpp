#include "model/AdMediationModel.h"

#include "codec/Json.h"
#include "events/AdsEvent.h"
#include "events/GameEvent.h"
#include "native/Consent.h"
#include "single/GameTest.h"
#include "systems/attempt/GamePause.h"
#include "touch/Touches.h"
#include "tween/Tween.h"
#include "view/panels/store/PurchasePanel.h"

namespace {

struct AdMediationModelTest : GameTest {
    static AdMediationModel& ads() { return AdMediationModel::current(); }
    static void offer(const char* placements)
    {
        ads().load(Value::record(
            {{"userData",
              Value::record({{"ads_profile", Value::record({{"placements", *Json::read(placements)}})}})}}));
    }
};

constexpr const char* COINS =
    R"([{"name": "adCoins", "adshow": true, "duration": 60, "awards": [{"name": "coins", "amount": "30"}]}])";

TEST_F(AdMediationModelTest, a_film_pays_once_when_it_was_seen_to_its_end)
{
    const struct {
        std::vector<const char*> commands;
        int coins;
    } cases[] = {{{}, 30},         {{"ad close"}, 0},     {{"ad fail"}, 0},
                 {{"ad none"}, 0}, {{"consent fail"}, 0}, {{"network off"}, 0}};
    for (const auto& each : cases) {
        start();
        const int before = UserModel::current().coins();
        const std::string name = each.commands.empty() ? "seen" : each.commands.front();
        offer(COINS);
        for (const char* command : each.commands)
            run->command(command);
        int paid = 0, ended = 0;
        const auto show = [&] {
            ads().showAdsAndGetAward(
                "adCoins", [&] { ++paid; }, [&] { ++ended; });
        };
        show();
        show(); // a second finger
        run->play(45);
        EXPECT_EQ(UserModel::current().coins(), before + each.coins) << name;
        EXPECT_EQ(paid, each.coins > 0) << name;
        EXPECT_EQ(ended, 1) << name;
        EXPECT_FALSE(ads().adsShowing()) << name << ": nothing may stay locked";
    }
}

TEST_F(AdMediationModelTest, whoever_has_to_be_asked_is_asked_once_before_the_first_film)
{
    run->loadPanels();
    offer(COINS);
    run->command("consent required");
    std::string seen;
    Consent::current().addListener<Consent::Event>(Consent::Event::FORM_CLOSED, run->game,
                                                   [&seen](const Consent::Event&) { seen += "form "; });
    Ads::current().addListener<Ads::Event>(Ads::Event::SHOWN, run->game,
                                           [&seen](const Ads::Event&) { seen += "film "; });
    const int before = UserModel::current().coins();
    for (int films = 0; films < 2; ++films) {
        PurchasePanel::offer("coins");
        run->play(2);
        EXPECT_TRUE(run->tap("ads1Btn")) << films;
        run->play(70); // until there is another one
        PopUpManager::current().closeAllPanels();
        run->play(1);
    }
    EXPECT_EQ(seen, "form film film ");
    EXPECT_EQ(UserModel::current().coins(), before + 2 * 30);
}

TEST_F(AdMediationModelTest, an_offer_comes_back_after_its_time_and_waits_for_its_level)
{
    offer(COINS);
    ads().showAdsAndGetAward("adCoins");
    run->play(10);
    EXPECT_FALSE(ads().getItem("adCoins"));
    run->play(60);
    EXPECT_TRUE(ads().getItem("adCoins"));
    EXPECT_FALSE(ads().getItem("lamp"));

    offer(R"([{"name": "adUnlimTime", "minLevel": 1}])");
    EXPECT_FALSE(ads().getItem("adUnlimTime"));
}

TEST_F(AdMediationModelTest, a_film_stands_for_a_price_only_while_there_are_few_coins)
{
    run->setCoins(301);
    offer(R"([{"name": "openChest", "maxCoins": 300}, {"name": "adCoins"}])");
    run->play(0.1);
    int told = 0;
    Context::dispatcher().addListener<AdsEvent>(AdsEvent::UPDATE_ADS_READY, run->game,
                                                [&told](const AdsEvent&) { ++told; });
    const struct {
        int coins;
        bool isOffered;
        int told;
    } cases[] = {{1000, false, 0}, {300, true, 1}, {0, true, 1}, {300, true, 1}, {301, false, 2}};
    for (const auto& [coins, isOffered, times] : cases) {
        run->setCoins(coins);
        EXPECT_EQ(ads().getItem("openChest") != nullptr, isOffered) << coins;
        EXPECT_TRUE(ads().getItem("adCoins")) << "it has no price";
        EXPECT_EQ(told, times) << "views hear of it at once, " << coins;
    }
}

TEST_F(AdMediationModelTest, films_come_back_by_themselves)
{
    offer(COINS);
    run->command("ad none");
    for (int times = 0; times < 2; ++times) {
        ads().showAdsAndGetAward("adCoins");
        run->play(45);
        EXPECT_FALSE(ads().isReady("adCoins"));
    }
    run->command("ad complete");
    run->play(60);
    EXPECT_TRUE(ads().isReady("adCoins"));
}

TEST_F(AdMediationModelTest, an_offer_stays_while_its_first_film_is_on_its_way)
{
    offer(COINS);
    run->command("ad slow");
    ads().showAdsAndGetAward("adCoins");
    for (int step = 0; !ads().isFilmRunning(); ++step) {
        ASSERT_LT(step, 200);
        EXPECT_TRUE(ads().isReady("adCoins")) << step;
        run->play(0.1);
    }
}

/// And so do all others after a film. Whoever waits in vain is told a price until there is one.
TEST_F(AdMediationModelTest, an_offer_stays_while_the_next_film_is_on_its_way)
{
    offer(R"([{"name": "adCoins", "adshow": true, "duration": 60}, {"name": "openChest", "adshow": true}])");
    ads().showAdsAndGetAward("adCoins");
    run->play(1);
    run->command("ad slow"); // the next one
    for (int step = 0; step < 80; ++step, run->play(0.1))
        EXPECT_TRUE(ads().isReady("openChest")) << step;
    ads().showAdsAndGetAward("openChest");
    run->play(0.1);
    ads().leaveFilm();
    EXPECT_FALSE(ads().isReady("openChest"));
    run->play(10);
    EXPECT_TRUE(ads().isReady("openChest"));
}

TEST_F(AdMediationModelTest, a_film_that_nobody_wants_any_more_does_not_come)
{
    offer(COINS);
    const int before = UserModel::current().coins();
    int ended = 0;
    ads().showAdsAndGetAward(
        "adCoins", [] { ADD_FAILURE() << "it was never seen"; }, [&] { ++ended; });
    run->play(0.7); // it is there, and comes in a moment
    ads().leaveFilm();
    EXPECT_EQ(ended, 1);
    EXPECT_FALSE(ads().adsShowing());
    run->play(10);
    EXPECT_EQ(UserModel::current().coins(), before);
}

/// A payment that comes late closes what the player has opened, or he has tapped the cross just before.
TEST_F(AdMediationModelTest, the_game_stands_still_until_a_film_ends_whoever_has_left_it)
{
    offer(COINS);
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
    ads().leaveFilm();
    countdown.begin();
    run->play(0.2);
    run->command("leave"); // for a call
    run->command("return");
    run->play(1.5);
    EXPECT_TRUE(GamePause::isOn());
    EXPECT_FALSE(countdown.isOver);
    run->play(2);
    EXPECT_FALSE(GamePause::isOn());
    EXPECT_TRUE(countdown.isOver);
    EXPECT_EQ(UserModel::current().coins(), before + 30) << "he has seen it";
}

/// He has gone back to his level, and taps there.
TEST_F(AdMediationModelTest, the_game_stands_still_below_a_film_whose_first_picture_comes_late)
{
    offer(COINS);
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
    EXPECT_TRUE(ads().adsShowing()) << "he still waits";
    ads().leaveFilm();
    tap();
    EXPECT_FALSE(GamePause::isOn());
    run->play(2);
    EXPECT_TRUE(GamePause::isOn()) << "now it is here";
    run->play(2);
    EXPECT_FALSE(GamePause::isOn());
    EXPECT_EQ(UserModel::current().coins(), before + 30);
}

/// It comes between two levels, and has no panel that could be left.
TEST_F(AdMediationModelTest, a_film_whose_end_is_never_told_does_not_stop_the_game_for_ever)
{
    offer(R"([{"name": "interstitial", "showPercentage": 100, "cap": 2}])");
    run->command("ad mute");
    ads().init();
    run->play(2);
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

TEST_F(AdMediationModelTest, what_needs_no_film_is_given_at_once)
{
    offer(R"([{"name": "doubleCoins", "duration": 600}])");
    bool isGiven = false;
    ads().showAdsAndGetAward("doubleCoins", [&] { isGiven = true; });
    EXPECT_TRUE(isGiven);
    EXPECT_FALSE(ads().adsShowing());
}

} // namespace
