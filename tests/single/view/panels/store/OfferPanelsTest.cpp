#include "controller/EventsMap.h"
#include "events/AppUIEvent.h"
#include "events/UserEvent.h"
#include "managers/StorageManager.h"
#include "model/DealsModel.h"
#include "model/HelpersModel.h"
#include "model/ProductsModel.h"
#include "model/ProfileModel.h"
#include "model/SubscriptionModel.h"
#include "single/GameTest.h"

namespace {

struct Offer {
    std::string_view panel;
    int coins; // that it brings
};
const Offer OFFERS[] = {{OpenPanelEvent::DEALS_PANEL.name, 1600},
                        {OpenPanelEvent::PROGRESSIVE_SALE_PANEL.name, 1500},
                        {OpenPanelEvent::SALE_PANEL.name, 1200},
                        {OpenPanelEvent::DEAL_SUBSCRIPTION_PANEL.name, 500}};

struct OfferPanelsTest : GameTest {
    void open(const Offer& offer)
    {
        start();
        run->loadPanels();
        EXPECT_TRUE(EventsMap::current().open(offer.panel)) << offer.panel;
        run->play(1);
        EXPECT_TRUE(isOpen(offer)) << offer.panel;
    }
    static bool isOpen(const Offer& offer) { return PopUpManager::current().getPanel(offer.panel); }
    /// Without a subscriber's daily gift, which has still to fall onto the map.
    static int coins() { return UserModel::current().coins() - UserModel::current().coinsToLand(); }
    /// Without end of lives.
    static int64_t hours()
    {
        return std::lround(StorageManager::current().getUserData()["lives"]["freeLives"].number() / 3600);
    }
};

TEST_F(OfferPanelsTest, a_payment_that_fails_can_be_tried_again_and_one_that_works_counts_once)
{
    for (const Offer& offer : OFFERS) {
        open(offer);
        const int before = coins();
        for (const char* outcome : {"purchase cancel", "purchase fail"}) {
            run->command(outcome);
            EXPECT_TRUE(run->tap("buyButton")) << offer.panel << outcome;
            run->play(4);
            EventsMap::close(OpenAlertEvent::SERVER_ERROR_ALERT.name);
            run->play(1);
            EXPECT_TRUE(isOpen(offer)) << offer.panel << outcome;
        }
        run->command("network off");
        run->tap("buyButton");
        run->play(1);
        EXPECT_TRUE(PopUpManager::current().getPanel(OpenAlertEvent::SERVER_ERROR_ALERT.name)) << offer.panel;
        EventsMap::close(OpenAlertEvent::SERVER_ERROR_ALERT.name);
        run->command("network on");
        run->command("purchase ok");
        run->play(1);
        EXPECT_EQ(coins(), before) << offer.panel;
        EXPECT_TRUE(run->tap("buyButton")) << offer.panel;
        run->tap("buyButton");
        run->play(5);
        EXPECT_EQ(coins(), before + offer.coins) << offer.panel;
        EXPECT_FALSE(isOpen(offer)) << offer.panel;
    }
}

TEST_F(OfferPanelsTest, who_leaves_while_he_pays_gets_all_the_same)
{
    for (const Offer& offer : OFFERS) {
        open(offer);
        const int before = coins(), bombs = HelpersModel::current().getAmount(HelpersModel::BOMB);
        run->command("purchase defer"); // somebody else has to agree
        run->tap("buyButton");
        PopUpManager::current().closeAllPanels();
        run->play(2);
        EXPECT_EQ(coins(), before) << offer.panel;
        run->command("purchase ok");
        run->play(5);
        EXPECT_EQ(coins(), before + offer.coins) << offer.panel;
        const bool hasBoosters = offer.panel == OpenPanelEvent::PROGRESSIVE_SALE_PANEL.name;
        EXPECT_EQ(HelpersModel::current().getAmount(HelpersModel::BOMB), bombs + (hasBoosters ? 3 : 0));
        EXPECT_EQ(SubscriptionModel::current().isActive(), offer.panel == OpenPanelEvent::DEAL_SUBSCRIPTION_PANEL.name);
    }
}

/// It may come by itself, where the finger has just pressed something else.
TEST_F(OfferPanelsTest, quick_taps_buy_nothing_that_has_only_just_come)
{
    for (const Offer& offer : OFFERS) {
        start();
        run->loadPanels();
        EventsMap::current().open(offer.panel);
        for (int taps = 0; taps < 3; ++taps) {
            run->play(0.16); // and as long for the tap
            run->tapAtOnce("buyButton");
        }
        run->play(5);
        EXPECT_TRUE(isOpen(offer)) << offer.panel;
        EXPECT_TRUE(run->tap("buyButton"));
        run->play(5);
        EXPECT_FALSE(isOpen(offer)) << offer.panel;
    }
}

TEST_F(OfferPanelsTest, an_offer_ends_with_its_time)
{
    for (const Offer& offer : {OFFERS[0], OFFERS[1]}) {
        open(offer);
        const auto time = [&offer] {
            const ProfileModel& profile = ProfileModel::current();
            return (offer.panel == OFFERS[0].panel ? profile.specialSale() : profile.progressiveSale())->secondsLeft();
        };
        run->play(time() - 1);
        EXPECT_TRUE(isOpen(offer)) << offer.panel;
        run->play(3);
        EXPECT_FALSE(isOpen(offer)) << offer.panel;
    }
}

TEST_F(OfferPanelsTest, an_offer_that_was_bought_is_over)
{
    open(OFFERS[0]);
    EXPECT_TRUE(ProfileModel::current().isDeal());
    run->tap("buyButton");
    run->play(5);
    EXPECT_FALSE(ProfileModel::current().isDeal());
    open(OFFERS[1]);
    EXPECT_NE(DealsModel::current().progressiveSaleId(), "");
    run->tap("buyButton");
    run->play(5);
    EXPECT_EQ(DealsModel::current().progressiveSaleId(), "");
}

/// The player gets his button back after eight seconds.
TEST_F(OfferPanelsTest, an_offer_whose_payment_takes_long_is_sold_once)
{
    for (const Offer& offer : {OFFERS[0], OFFERS[1]})
        for (const bool isOpenedAnew : {false, true}) {
            SCOPED_TRACE(std::string(offer.panel) + (isOpenedAnew ? ", opened anew" : ""));
            open(offer);
            const int before = coins();
            run->command("network silent");
            run->tap("buyButton");
            run->play(9);
            EventsMap::close(OpenAlertEvent::SERVER_ERROR_ALERT.name);
            run->play(1);
            ASSERT_TRUE(isOpen(offer));
            if (isOpenedAnew) {
                PopUpManager::current().closeAllPanels();
                run->play(1);
                EXPECT_TRUE(EventsMap::current().open(offer.panel));
                run->play(1);
            }
            run->command("network on");
            for (int second = 0; second < 60; ++second) {
                run->tap("buyButton");
                run->play(1);
            }
            EXPECT_EQ(coins(), before + offer.coins);
            EXPECT_FALSE(isOpen(offer));
            EXPECT_FALSE(ProfileModel::current().isDealActive());
        }
}

TEST_F(OfferPanelsTest, an_offer_has_its_price_once_the_store_tells_it)
{
    run.reset();
    run = std::make_unique<GameRun>(server.address(), folder);
    while (!Context::exists() || !ProductsModel::current().paymentsServiceReady())
        run->play(0.05);
    run->command("store off"); // it has opened, and tells no prices
    run->play(6);
    run->loadPanels();
    EventsMap::current().open(OFFERS[0].panel);
    run->play(2);
    run->command("store on");
    run->play(6);
    const int before = coins();
    EXPECT_TRUE(run->tap("buyButton"));
    run->play(5);
    EXPECT_EQ(coins(), before + OFFERS[0].coins);
}

/// Nobody stands before a grey button: his lives are there with the coins.
TEST_F(OfferPanelsTest, an_offer_that_is_paid_closes_though_the_network_goes_as_the_coins_arrive)
{
    std::string next; // of the network, once
    for (const Offer& offer : {OFFERS[0], OFFERS[1]})
        for (const char* network : {"network off", "network deaf", "network silent"}) {
            SCOPED_TRACE(std::string(offer.panel) + ", " + network);
            open(offer);
            const int before = coins(), money = UserModel::current().coins();
            const int64_t had = hours();
            next = network;
            Context::dispatcher().addListener<UserEvent>(UserEvent::USER_DATA_CHANGE, UserModel::current(),
                                                         [&, money](const UserEvent&) {
                                                             if (UserModel::current().coins() > money)
                                                                 run->command(std::exchange(next, ""));
                                                         });
            EXPECT_TRUE(run->tap("buyButton"));
            run->play(12);
            EXPECT_FALSE(isOpen(offer));
            EXPECT_GT(hours(), had);
            run->command("network on");
            run->play(20);
            EXPECT_EQ(coins(), before + offer.coins);
            EXPECT_GT(hours(), had);
            EXPECT_EQ(hours(), std::lround(stored()["lives"]["freeLives"].number() / 3600));
        }
}

/// The catalogue comes from the server: perhaps it has none of them.
TEST_F(OfferPanelsTest, a_panel_without_a_product_sells_nothing)
{
    const Value none = Value::record({{"packages", Value::list()}});
    server.announce(Value::record(
        {{"products",
          Value::record(
              {{"dealsPanel", none}, {"progressivePanel", none}, {"specialOffer", none}, {"subscription", none}})}}));
    for (const Offer& offer : OFFERS) {
        open(offer);
        const int before = coins();
        run->tap("buyButton");
        run->play(3);
        EXPECT_EQ(coins(), before);
        EXPECT_TRUE(isOpen(offer));
        Context::dispatcher().send(AppUIEvent::PRESS_BACK_BUTTON);
        run->play(1);
        EXPECT_FALSE(isOpen(offer));
    }
}

} // namespace
