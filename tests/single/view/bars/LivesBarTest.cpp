/*
 * Checks the bar with the player's lives inside a running game: its texts for several stored
 * records, the panel that its button opens with and without a network, and its tooltip. The
 * fixture starts the game, loads the panel assets and puts a bar on the stage. The tests then
 * change the models or the network and read the outcome back from the display tree and the open
 * panels. Game time passes only when a test plays it, so each tap must be followed by some played
 * time before its panel can be expected.
 */
#include "view/bars/LivesBar.h"

#include "codec/Json.h"
#include "events/OpenPanelEvent.h"
#include "managers/ToolTipManager.h"
#include "model/EnergyModel.h"
#include "model/LivesModel.h"
#include "single/GameTest.h"
#include "view/bars/EnergyBar.h"

namespace {

struct LivesBarTest : GameTest {
    Ref<LivesBar> bar;

    void SetUp() override
    {
        start();
        run->loadPanelAssets();
        bar = Context::stage().addChild(make<LivesBar>());
    }
    void TearDown() override { bar = nullptr; }

    /// Returns all visible texts, separated by spaces.
    static std::string visibleTexts(const DisplayObject& view)
    {
        // An invisible container hides its whole subtree, so the recursion stops here even if the
        // children themselves are marked as visible.
        if (!view.isVisible())
            return "";
        if (const auto* text = dynamic_cast<const TextField*>(&view))
            return text->text() + " ";
        std::string all;
        if (const auto* container = dynamic_cast<const Container*>(&view))
            for (const Ref<DisplayObject>& child : container->children())
                all += visibleTexts(*child);
        return all;
    }
    /// Taps the button for more lives, and returns the name of the panel that opens.
    std::string panelAfterTap()
    {
        run->tap("addLivesButton");
        run->play(1);
        // If both panels were open, their names would be joined, so comparing with one name also
        // proves that the other panel is closed. An empty string means that neither has opened.
        std::string opened;
        for (const auto name : {OpenPanelEvent::PURCHASE_PANEL.name, OpenPanelEvent::CONFIRM_BUY_HELPER_PANEL.name})
            if (PopUpManager::current().getPanel(name))
                opened += name;
        PopUpManager::current().closeAllPanels();
        run->play(1);
        return opened;
    }
};

TEST_F(LivesBarTest, shows_the_lives_and_opens_a_panel_for_more)
{
    // In the first case, 0.6 of the next life is missing, which is shown as 12:00 and so fits 20
    // minutes for a whole life. With all five slots full there is no countdown. The 7200 seconds
    // of free lives appear as 2:00:00 in place of the count, and then no panel opens at all.
    const struct {
        const char *record, *online, *offline, *text;
    } cases[] = {
        {R"({"lives": 3.4, "lifeSlots": 5})", "purchasePanel", "confirmBuyHelperPanel", "3 12:00 "},
        {R"({"lives": 5, "lifeSlots": 5})", "purchasePanel", "", "5 --:-- "},
        {R"({"lives": 0, "lifeSlots": 5, "freeLives": 7200})", "", "", "2:00:00 "},
    };
    for (const auto& test : cases) {
        run->command("network on");
        LivesModel::current().loadLives(*Json::read(test.record));
        EXPECT_EQ(visibleTexts(*bar), test.text) << test.record;
        EXPECT_EQ(panelAfterTap(), test.online) << test.record;
        run->command("network off");
        EXPECT_EQ(panelAfterTap(), test.offline) << test.record << " offline";
    }
}

TEST_F(LivesBarTest, a_tap_counts_even_if_the_time_changes_meanwhile)
{
    LivesModel::current().loadLives(Value::record({{"lives", 3}, {"lifeSlots", 5}}));
    // Plays in small steps until the countdown has just changed, so that the time of the next
    // change is known. The finger goes down 0.9 seconds later and up after 1.04 seconds, so the
    // text changes while it is down.
    for (const std::string before = visibleTexts(*bar); visibleTexts(*bar) == before;)
        run->play(0.02);
    run->play(0.9);
    const std::string before = visibleTexts(*bar);
    Touches::current().begin(1, LivesBar::iconPosition());
    run->play(0.14);
    Touches::current().end(1, LivesBar::iconPosition());
    run->play(1);
    EXPECT_NE(visibleTexts(*bar), before);
    EXPECT_TRUE(PopUpManager::current().getPanel(OpenPanelEvent::PURCHASE_PANEL.name));
}

TEST_F(LivesBarTest, the_tooltip_tells_when_all_slots_are_full)
{
    const auto toolTipOf = [](const DisplayObject& view, const char* name) {
        auto& toolTip = dynamic_cast<ToolTip&>(*ToolTipManager::current().getToolTip(*GameRun::find(view, name)));
        toolTip.update();
        return visibleTexts(toolTip);
    };
    run->command("network off");
    for (const int count : {0, 3, 5}) {
        LivesModel::current().loadLives(Value::record({{"lives", count}, {"lifeSlots", 5}}));
        EnergyModel::current().loadEnergy(7, Value::list({count, 5, 0, 0}));
        const auto energyBar = Context::stage().addChild(make<EnergyBar>());
        // The space at the end comes from `visibleTexts`, which adds one after each text.
        const std::string full = "You have no room for more of these. ";
        EXPECT_EQ(toolTipOf(*bar, "addLivesButton"), count == 5 ? full : "Get more lives ");
        EXPECT_EQ(toolTipOf(*energyBar, "addEnergyButton"), count == 5 ? full : "Get more energy ");
        energyBar->dispose();
    }
}

TEST_F(LivesBarTest, the_button_opens_the_purchase_panel_as_soon_as_products_are_loaded)
{
    bar = nullptr;
    // The old game is destroyed before the new one is made. Assigning directly would construct the
    // second game while the first still exists.
    run.reset();
    run = std::make_unique<GameRun>(server.address(), folder);
    run->command("network off");
    run->play(6);
    run->loadPanelAssets();
    bar = Context::stage().addChild(make<LivesBar>());
    EXPECT_EQ(panelAfterTap(), "");
    run->command("network on");
    LoadController::current().loadInitEndpoint();
    run->play(3);
    EXPECT_EQ(panelAfterTap(), "purchasePanel");
}

} // namespace
