/*
 * Buys the four offers of the store under good and bad conditions: cancelled, failed, deferred or
 * late purchases, a broken network, missing prices and missing products. Most tests run the same
 * steps for several offers, open each one in a newly started game and compare the coins before and
 * after with the amount in the table. The central rule is that a purchase is credited exactly
 * once, whatever happens to the panel or how often the button is tapped. Commands to run change
 * the behaviour of the store and the network, and they stay in force until another command
 * replaces them.
 */
#include "events/AppUIEvent.h"
#include "events/UserEvent.h"
#include "managers/StorageManager.h"
#include "model/DealsModel.h"
#include "model/HelpersModel.h"
#include "model/ProductsModel.h"
#include "model/ProfileModel.h"
#include "model/SubscriptionModel.h"
#include "services/EventsMap.h"
#include "single/GameTest.h"

namespace {

struct Offer {
    std::string_view panel;
    int coins;
};
// Several tests pick entries 0 and 1 by their index, and one derives the matching sale of the
// profile from it, so the order of the first two must stay.
const Offer OFFERS[] = {{OpenPanelEvent::DEALS_PANEL.name, 1600},
                        {OpenPanelEvent::PROGRESSIVE_SALE_PANEL.name, 1500},
                        {OpenPanelEvent::SALE_PANEL.name, 1200},
                        {OpenPanelEvent::DEAL_SUBSCRIPTION_PANEL.name, 500}};

struct OfferPanelsTest : GameTest {
    void open(const Offer& offer)
    {
        // The game is started before each panel, so an offer bought in one round of a loop doesn't
        // affect the next.
        start();
        run->loadPanelAssets();
        EXPECT_TRUE(EventsMap::current().open(offer.panel)) << offer.panel;
        run->play(1);
        EXPECT_TRUE(isOpen(offer)) << offer.panel;
    }
    static bool isOpen(const Offer& offer) { return PopUpManager::current().getPanel(offer.panel); }
    /// Returns the player's coins without those whose animation is still pending, such as the daily gift of a
    /// subscription.
    static int coins() { return UserModel::current().coins() - UserModel::current().coinsToLand(); }
    /// Returns the hours of unlimited lives that are stored on the device.
    static int64_t unlimitedHours()
    {
        // The stored seconds are rounded to whole hours, so a few elapsed seconds don't matter:
        // 7190 / 3600 is about 1.997 and gives 2.
        return std::lround(StorageManager::current().getUserData()["lives"]["freeLives"].number() / 3600);
    }
};

TEST_F(OfferPanelsTest, a_failed_purchase_can_be_repeated_and_a_successful_one_counts_once)
{
    for (const Offer& offer : OFFERS) {
        open(offer);
        const int before = coins();
        for (const char* outcome : {"purchase cancel", "purchase fail"}) {
            run->command(outcome);
            EXPECT_TRUE(run->tap("buyButton")) << offer.panel << outcome;
            run->play(4);
            // The alert is closed by name so that it doesn't cover the buy button in the next
            // attempt.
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
        // Three attempts have failed by now: cancelled, failed and without a network. None of them
        // may have changed the coins.
        EXPECT_EQ(coins(), before) << offer.panel;
        EXPECT_TRUE(run->tap("buyButton")) << offer.panel;
        // If this second tap also bought the first offer, the player would get 3200 coins instead
        // of 1600.
        run->tap("buyButton");
        run->play(5);
        EXPECT_EQ(coins(), before + offer.coins) << offer.panel;
        EXPECT_FALSE(isOpen(offer)) << offer.panel;
    }
}

TEST_F(OfferPanelsTest, closing_the_panel_during_a_purchase_does_not_cancel_it)
{
    for (const Offer& offer : OFFERS) {
        open(offer);
        const int before = coins(), bombs = HelpersModel::current().getAmount(HelpersModel::BOMB);
        run->command("purchase defer"); // the purchase has to be approved by somebody else
        run->tap("buyButton");
        // The panel is gone before the purchase is approved, so the coins below must be credited
        // without it.
        PopUpManager::current().closeAllPanels();
        run->play(2);
        EXPECT_EQ(coins(), before) << offer.panel;
        run->command("purchase ok");
        run->play(5);
        EXPECT_EQ(coins(), before + offer.coins) << offer.panel;
        const bool hasBoosters = offer.panel == OpenPanelEvent::PROGRESSIVE_SALE_PANEL.name;
        // Just the progressive sale contains bombs, three of them; for the other offers the amount
        // must stay the same.
        EXPECT_EQ(HelpersModel::current().getAmount(HelpersModel::BOMB), bombs + (hasBoosters ? 3 : 0));
        EXPECT_EQ(SubscriptionModel::current().isActive(), offer.panel == OpenPanelEvent::DEAL_SUBSCRIPTION_PANEL.name);
    }
}

/// An offer can open by itself, just where the player has pressed another button.
TEST_F(OfferPanelsTest, quick_taps_buy_nothing_in_a_panel_that_has_just_opened)
{
    for (const Offer& offer : OFFERS) {
        // The helper open() isn't used here, because it plays a whole second and would skip the
        // very time that is tested.
        start();
        run->loadPanelAssets();
        EventsMap::current().open(offer.panel);
        for (int taps = 0; taps < 3; ++taps) {
            // Three rounds of 0.16 + 0.17 seconds make 0.99, so all taps fall into the first
            // second of the panel.
            run->play(0.16); // the tap also takes 0.17 seconds
            run->tapImmediately("buyButton");
        }
        run->play(5);
        EXPECT_TRUE(isOpen(offer)) << offer.panel;
        EXPECT_TRUE(run->tap("buyButton"));
        run->play(5);
        EXPECT_FALSE(isOpen(offer)) << offer.panel;
    }
}

TEST_F(OfferPanelsTest, the_panel_closes_when_the_offer_ends)
{
    for (const Offer& offer : {OFFERS[0], OFFERS[1]}) {
        open(offer);
        const auto secondsLeft = [&offer] {
            const ProfileModel& profile = ProfileModel::current();
            return (offer.panel == OFFERS[0].panel ? profile.specialSale() : profile.progressiveSale())->secondsLeft();
        };
        // This stops one second before the end, and the next three seconds lead two seconds past
        // it. With 100 seconds left, the panel must be open after 99 and closed after 102.
        run->play(secondsLeft() - 1);
        EXPECT_TRUE(isOpen(offer)) << offer.panel;
        run->play(3);
        EXPECT_FALSE(isOpen(offer)) << offer.panel;
    }
}

TEST_F(OfferPanelsTest, an_offer_can_be_bought_only_once)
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

/// The buy button can be pressed again after eight seconds without an answer.
TEST_F(OfferPanelsTest, an_offer_is_bought_once_even_if_the_server_answers_late)
{
    for (const Offer& offer : {OFFERS[0], OFFERS[1]})
        for (const bool isReopened : {false, true}) {
            SCOPED_TRACE(std::string(offer.panel) + (isReopened ? ", panel opened again" : ""));
            open(offer);
            const int before = coins();
            run->command("network silent");
            run->tap("buyButton");
            // Nine seconds exceed the eight after which the button is enabled again, so the taps
            // below can send further requests while the first is still unanswered.
            run->play(9);
            EventsMap::close(OpenAlertEvent::SERVER_ERROR_ALERT.name);
            run->play(1);
            ASSERT_TRUE(isOpen(offer));
            // A reopened panel is a new one that didn't send the first request, so this variant
            // checks that the single credit doesn't depend on the panel.
            if (isReopened) {
                PopUpManager::current().closeAllPanels();
                run->play(1);
                EXPECT_TRUE(EventsMap::current().open(offer.panel));
                run->play(1);
            }
            run->command("network on");
            for (int second = 0; second < 60; ++second) {
                // The result is ignored because the panel closes at some point during this minute.
                // Taps go on until then to provoke a second purchase.
                run->tap("buyButton");
                run->play(1);
            }
            EXPECT_EQ(coins(), before + offer.coins);
            EXPECT_FALSE(isOpen(offer));
            EXPECT_FALSE(ProfileModel::current().isDealActive());
        }
}

TEST_F(OfferPanelsTest, an_offer_can_be_bought_as_soon_as_the_store_sends_its_price)
{
    // The old game is destroyed first, since the assignment alone would construct the new one
    // while the old one still exists.
    run.reset();
    run = std::make_unique<GameRun>(server.address(), folder);
    // Context::exists() is tested first, as the model can't be asked before the context is there.
    // The short steps leave little time between the opening of the store and the command that
    // stops its prices.
    while (!Context::exists() || !ProductsModel::current().paymentsServiceReady())
        run->play(0.05);
    run->command("store off"); // the store was opened, but will send no prices
    run->play(6);
    run->loadPanelAssets();
    EventsMap::current().open(OFFERS[0].panel);
    run->play(2);
    run->command("store on");
    run->play(6);
    const int before = coins();
    EXPECT_TRUE(run->tap("buyButton"));
    run->play(5);
    EXPECT_EQ(coins(), before + OFFERS[0].coins);
}

/// The player has got the coins and lives, so the panel with its disabled button must not stay open.
TEST_F(OfferPanelsTest, a_paid_offer_closes_even_if_the_network_fails_when_the_coins_arrive)
{
    // The listener refers to this string, so it lives outside the loops. The number of coins
    // belongs to a single round and is therefore copied into the lambda.
    std::string nextNetwork; // state of the network after the coins have arrived
    for (const Offer& offer : {OFFERS[0], OFFERS[1]})
        for (const char* network : {"network off", "network deaf", "network silent"}) {
            SCOPED_TRACE(std::string(offer.panel) + ", " + network);
            open(offer);
            // The listener compares with all coins, including those still to land, because it has
            // to react as soon as the purchase is credited. The checks use coins() without them.
            const int before = coins(), allCoinsBefore = UserModel::current().coins();
            const int64_t hoursBefore = unlimitedHours();
            nextNetwork = network;
            Context::dispatcher().addListener<UserEvent>(UserEvent::USER_DATA_CHANGE, UserModel::current(),
                                                         [&, allCoinsBefore](const UserEvent&) {
                                                             // std::exchange empties the string while passing on
                                                             // its old value, so the network state is applied at
                                                             // the first increase and not again at later ones.
                                                             if (UserModel::current().coins() > allCoinsBefore)
                                                                 run->command(std::exchange(nextNetwork, ""));
                                                         });
            EXPECT_TRUE(run->tap("buyButton"));
            run->play(12);
            EXPECT_FALSE(isOpen(offer));
            EXPECT_GT(unlimitedHours(), hoursBefore);
            run->command("network on");
            // With the network back, there is time for pending requests to be repeated, which must
            // not credit the coins a second time.
            run->play(20);
            EXPECT_EQ(coins(), before + offer.coins);
            EXPECT_GT(unlimitedHours(), hoursBefore);
            EXPECT_EQ(unlimitedHours(), std::lround(storedRecord()["lives"]["freeLives"].number() / 3600));
        }
}

/// The server sends the list of products, which may contain none for this panel.
TEST_F(OfferPanelsTest, a_panel_without_a_product_sells_nothing)
{
    const Value noPackages = Value::record({{"packages", Value::list()}});
    // The responses have to be changed before open(), which starts the game and thereby requests
    // them.
    server.changeGameStartResponses(Value::record({{"products", Value::record({{"dealsPanel", noPackages},
                                                                               {"progressivePanel", noPackages},
                                                                               {"specialOffer", noPackages},
                                                                               {"subscription", noPackages}})}}));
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
