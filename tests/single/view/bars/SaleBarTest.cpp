/*
 * Checks that the sale button is visible exactly while a sale is enabled, and that a tap opens an
 * error alert without a network and the deals panel with one.
 */
#include "events/OpenAlertEvent.h"
#include "model/ProfileModel.h"
#include "single/GameTest.h"
#include "view/bars/SpecialSaleBar.h"

namespace {

struct SaleBarTest : GameTest {};

TEST_F(SaleBarTest, is_visible_while_its_sale_is_running)
{
    run->loadPanelAssets();
    // The expected total of 2 fits one call when the bar appears and one when it disappears, so
    // the taps and network changes in between must add none.
    int changes = 0;
    const Ref<SpecialSaleBar> bar = Context::stage().addChild(make<SpecialSaleBar>([&changes] { ++changes; }));
    EXPECT_FALSE(bar->isVisible());
    ProfileModel::current().enableSpecialSale("8002");
    EXPECT_TRUE(bar->isVisible());

    run->command("network off");
    EXPECT_TRUE(run->tap("saleButton"));
    run->play(1);
    EXPECT_TRUE(PopUpManager::current().getPanel(OpenAlertEvent::SERVER_ERROR_ALERT.name))
        << "nothing can be bought without a network";
    PopUpManager::current().closeAllPanels();
    run->command("network on");
    run->play(1);
    EXPECT_TRUE(run->tap("saleButton"));
    run->play(1);
    EXPECT_TRUE(PopUpManager::current().getPanel(OpenPanelEvent::DEALS_PANEL.name));

    ProfileModel::current().resetSpecialSale();
    EXPECT_FALSE(bar->isVisible());
    EXPECT_EQ(changes, 2) << "the owner is notified so that it can rearrange the other buttons";
}

} // namespace
