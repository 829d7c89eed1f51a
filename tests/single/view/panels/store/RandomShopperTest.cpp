/*
 * Sends the running game through up to 400 random steps and then checks that it comes to rest with
 * nothing lost. Taps, panels, purchases, commands and waiting times are all drawn from one
 * generator, so the order of the draws is part of what a seed stands for: one more draw shifts all
 * later choices. After the steps, fixed commands end the random phase, taps close the panels, and
 * the coins and helpers in memory are compared with the stored record.
 */
#include "PriceMonitor.h"
#include "RandomPlayer.h"
#include "events/AppUIEvent.h"
#include "events/ProductEvent.h"
#include "managers/SoundsManager.h"
#include "model/AdMediationModel.h"
#include "model/HelpersModel.h"
#include "model/ItemsModel.h"
#include "model/LivesModel.h"
#include "service/ServiceCaller.h"
#include "services/EventsMap.h"
#include "single/GameTest.h"
#include "single/Setting.h"
#include "utils/AlignUtil.h"

#include <random>

namespace {

/// Simulates a player who taps at random in all panels where lives, coins and offers can be bought. Meanwhile
/// purchases, ads and the network succeed or fail at random. Each seed gives another sequence of events;
/// `KELMARA_SEED=100` is added to all seeds.
struct RandomShopperTest : GameTest, testing::WithParamInterface<unsigned> {
    std::mt19937 random{GetParam() + static_cast<unsigned>(numberFromEnvironment("KELMARA_SEED", 0))};

    template <class List>
    const auto& randomElement(const List& list)
    {
        // An empty list would divide by zero, so it must have an element. The result refers into
        // `list`, which must outlive it.
        return list[random() % std::size(list)];
    }

    void tapRandomButton()
    {
        if (PopUpManager::current().panelsNo() == 0)
            return;
        const std::vector<Button*> buttons = RandomPlayer::tappableButtons();
        // Without a tappable button, the tap goes to the middle of the screen and no random number
        // is drawn.
        const Point position =
            buttons.empty() ? AlignUtil::screenCenter() : randomElement(buttons)->bounds(Context::stage()).center();
        Touches::current().begin(1, position);
        run->application.play(0.05);
        Touches::current().end(1, position);
        run->application.play(0.12);
    }
    void openRandomPanel()
    {
        static constexpr std::string_view PANEL_NAMES[] = {OpenPanelEvent::DEALS_PANEL.name,
                                                           OpenPanelEvent::SALE_PANEL.name,
                                                           OpenPanelEvent::PROGRESSIVE_SALE_PANEL.name,
                                                           OpenAlertEvent::NO_LIVES_ALERT.name,
                                                           OpenAlertEvent::NO_CURRENCY_ALERT.name,
                                                           OpenAlertEvent::NO_ENERGY_ALERT.name,
                                                           OpenPanelEvent::CROSS_PROMOTION_PANEL.name};
        if (PopUpManager::current().panelsNo() >= 3)
            return;
        // One call in three opens the purchase panel, which is sent as an event because it gets a
        // tab to start with. The other calls share the seven names evenly.
        if (random() % 3 == 0)
            Context::dispatcher().send(
                OpenPanelEvent::PURCHASE_PANEL,
                {.initObj = {.tab = random() % 2 ? UserModel::LIVES : UserModel::COINS_CURRENCY}});
        else
            EventsMap::current().open(randomElement(PANEL_NAMES));
    }
    /// Tries to buy something, usually with too few coins.
    void requestRandomPurchase()
    {
        static constexpr const char* BOOSTERS[] = {HelpersModel::REFILL_LIVES, HelpersModel::REFILL_ENERGY,
                                                   HelpersModel::EXTRA_TIME};
        if (PopUpManager::current().panelsNo() >= 3)
            return;
        // Half of the calls set the coins to 0 to 179; the others keep what the player has.
        if (random() % 2)
            GameRun::setCoins(static_cast<int>(random() % 180));
        // Gives each purchase about the same chance of one in five: 0 is time, 1 is lives, and 2
        // to 4 pick one of the three boosters.
        const unsigned choice = random() % 5;
        if (choice == 0)
            ItemsModel::current().buyItem(ItemsModel::INFINITY_TIME, "2");
        else if (choice == 1)
            // as the purchase panel does
            Context::dispatcher().send(ProductEvent::REQUEST_PRODUCT_BUY_LIVES, {.productId = "5002"});
        else
            HelpersModel::current().useHelper(randomElement(BOOSTERS));
    }
    void runRandomCommand()
    {
        // `purchase ok` is listed twice and so is drawn in 2 of 18 cases, the other commands in
        // one each.
        static constexpr const char* COMMANDS[] = {
            "purchase ok", "purchase ok",  "purchase cancel", "purchase fail", "purchase defer", "purchase none",
            "ad complete", "ad close",     "ad fail",         "ad none",       "ad mute",        "ad slow",
            "ad late",     "consent fail", "consent silent",  "consent none",  "network off",    "network on"};
        run->command(randomElement(COMMANDS));
    }
    /// Opens the panel of a level, unless one is open or a level is running.
    static void openLevel()
    {
        if (GameRun::screenName() != ScreensMap::GAME_SCREEN &&
            !EventsMap::isPanelOpen(OpenPanelEvent::LEVEL_START_PANEL.name))
            LivesModel::current().openLevelStartPanel(OpenPanelEvent::LEVEL_START_PANEL, 1);
    }
    void step()
    {
        LivesModel& lives = LivesModel::current();
        // The limits below are cumulative. A draw of 59 is not below 50 or 57 but below 62, so it
        // requests a purchase; that branch has a chance of 5 in 100. The last branch takes the 12
        // draws from 88 on.
        const unsigned choice = random() % 100;
        if (choice < 50)
            tapRandomButton();
        else if (choice < 57)
            openRandomPanel();
        else if (choice < 62)
            requestRandomPurchase();
        else if (choice < 72)
            runRandomCommand();
        else if (choice < 80)
            lives.removeLife(1, false, 0, 0);
        else if (choice < 83)
            lives.addLife();
        else if (choice < 86)
            openLevel();
        else if (choice < 88)
            Context::dispatcher().send(AppUIEvent::PRESS_BACK_BUTTON);
        else
            run->play(random() % 4 == 0 ? 40 : 0.5);
        EXPECT_GE(lives.fullLives(), 0);
        EXPECT_GE(UserModel::current().coins(), 0);
    }
    /// Taps until all panels are closed, and fails if that is impossible.
    void closePanelsByTaps()
    {
        // The limit ends the loop if a panel never closes.
        for (int taps = 0; taps < 2000 && PopUpManager::current().panelsNo() > 0; ++taps) {
            tapRandomButton();
            run->play(0.4);
        }
        std::string open;
        for (const std::string_view name : EventsMap::panelNames())
            if (PopUpManager::current().getPanel(name))
                open += std::string(name) + " ";
        EXPECT_EQ(open, "") << "these panels can't be closed";
    }
};

TEST_P(RandomShopperTest, every_purchase_is_delivered_and_all_panels_can_be_closed)
{
    run->loadPanelAssets();
    UserModel::current().setLocale("en"); // sets the language now, so that the panel for it doesn't open
    UserModel::current().user()->levels[12] = {.stars = 1, .hasResult = true};
    const PriceMonitor priceMonitor;
    // Stops at the first failure, since later steps could only report its consequences.
    for (int i = 0; i < 400 && !HasFailure(); ++i) {
        SCOPED_TRACE("step " + std::to_string(i));
        step();
        EXPECT_EQ(priceMonitor.fault(), "");
    }
    // Replaces the random settings by fixed ones. The waiting time after it lets running ads and
    // requests end before the panels are closed.
    for (const char* command : {"network on", "purchase cancel", "ad close", "consent none"})
        run->command(command);
    run->play(45);
    closePanelsByTaps();
    EXPECT_FALSE(AdMediationModel::current().adsShowing());
    run->command("purchase ok"); // confirms the purchases that waited for approval
    run->play(10);
    closePanelsByTaps();
    ServiceCaller::current().executePostCalls(); // the map does the same as soon as there is a network
    run->play(2);
    const Value record = storedRecord();
    EXPECT_EQ(UserModel::current().coins(), record["userData"]["coins"].integer());
    for (const Value& helper : record["helpers"].items())
        EXPECT_EQ(HelpersModel::current().getAmount(helper["name"].text()), helper["amount"].integer())
            << helper["name"].text();
    // Extra coins would make a purchase that is still waiting for money affordable. With 150 coins
    // before, 2150 must remain; a smaller sum means that something was bought.
    const int coins = UserModel::current().coins();
    UserModel::current().addCoins(2000);
    run->play(5);
    EXPECT_EQ(UserModel::current().coins(), coins + 2000)
        << "after all panels were closed, nothing may be bought automatically";
}

// GoogleTest names these by index, not by seed: the test that ends in `/3` uses seed 14.
INSTANTIATE_TEST_SUITE_P(Seeds, RandomShopperTest, testing::Values(1u, 6u, 12u, 14u, 27u));

} // namespace
