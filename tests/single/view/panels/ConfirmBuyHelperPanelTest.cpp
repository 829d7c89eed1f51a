/*
 * Checks the panel that asks before a booster is bought, by pressing its buttons and comparing
 * coins, boosters and open panels. The fixture opens the panel with an event whose callback uses
 * the booster, so a press on the purchase button runs through HelpersModel. Each action is
 * followed by some playing time, because the panel needs it to open or close.
 */
#include "view/panels/boosters/ConfirmBuyHelperPanel.h"

#include "LevelPlayer.h"
#include "codec/Json.h"
#include "model/AdMediationModel.h"
#include "model/HelpersModel.h"
#include "single/GameTest.h"

namespace {

struct ConfirmBuyHelperPanelTest : GameTest {
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};

    static ConfirmBuyHelperPanel* panel() { return PopUpManager::current().getPanel<ConfirmBuyHelperPanel>(); }
    void open(const char* helper)
    {
        Context::dispatcher().send(
            OpenPanelEvent::CONFIRM_BUY_HELPER_PANEL,
            {.initObj = {.name = helper, .callback = [helper] { return HelpersModel::current().useHelper(helper); }}});
        run->play(1);
    }
    /// Presses a button of the panel. Button 0 is the close button.
    void press(size_t button)
    {
        // The index counts only direct children that are buttons, in their child order, so other
        // views between them do not shift it.
        std::vector<DisplayObject*> buttons;
        for (const Ref<DisplayObject>& child : panel()->children())
            if (dynamic_cast<Button*>(child.get()))
                buttons.push_back(child.get());
        ASSERT_LT(button, buttons.size());
        player.tap(*buttons[button]);
        run->play(1);
    }
    static int coins() { return UserModel::current().coins(); }
};

TEST_F(ConfirmBuyHelperPanelTest, closes_after_a_purchase_but_stays_open_without_enough_coins)
{
    open("refillLives");
    press(1);
    EXPECT_FALSE(panel());
    EXPECT_EQ(coins(), 300);

    // The first purchase took the balance from 500 to 300. Paying 200 more leaves 100, which is
    // less than the booster costs.
    UserModel::current().pay(200);
    open("refillLives");
    press(1);
    ASSERT_TRUE(panel());
    PopUpManager::current().closeAllPanels();
    run->play(1);
    HelpersModel::current().dischargeHelper();

    open("refillLives");
    press(0);
    EXPECT_FALSE(panel());
    EXPECT_EQ(coins(), 100);

    // A booster that the player already owns is used up instead of coins, so the balance stays at
    // 100.
    HelpersModel::current().addHelpers("refillLives", 1);
    open("refillLives");
    press(1);
    EXPECT_FALSE(panel());
    EXPECT_EQ(HelpersModel::current().getAmount("refillLives"), 0);
    EXPECT_EQ(coins(), 100);
}

TEST_F(ConfirmBuyHelperPanelTest, taps_while_an_ad_is_loading_cost_no_coins)
{
    AdMediationModel::current().load(
        *Json::read(R"({"userData": {"ads_profile": {"placements": [{"name": "adRefillEnergy", "adshow": true,
                        "awards": [{"name": "refillEnergy", "type": "helper", "amount": 1}]}]}}})"));
    AdMediationModel::current().init();
    run->play(2);
    open("refillEnergy");
    // The aborted ad comes first, because it leaves the panel open for the second round. The
    // completed ad then closes it.
    for (const bool isCompleted : {false, true}) {
        run->command(isCompleted ? "ad complete" : "ad close");
        EXPECT_TRUE(run->tap("adsButton"));
        run->tap("purchaseButton");
        run->play(5);
        EXPECT_EQ(panel() == nullptr, isCompleted);
        EXPECT_EQ(coins(), 500);
    }
}

TEST_F(ConfirmBuyHelperPanelTest, does_not_open_for_an_unknown_booster)
{
    open("no such booster");
    EXPECT_FALSE(panel());
    EXPECT_EQ(PopUpManager::current().panelsNo(), 0);
}

} // namespace
