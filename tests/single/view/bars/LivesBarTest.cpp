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
        run->loadPanels();
        bar = Context::stage().addChild(make<LivesBar>());
    }
    void TearDown() override { bar = nullptr; }

    /// All texts that can be seen.
    static std::string read(const DisplayObject& view)
    {
        if (!view.isVisible())
            return "";
        if (const auto* text = dynamic_cast<const TextField*>(&view))
            return text->text() + " ";
        std::string all;
        if (const auto* container = dynamic_cast<const Container*>(&view))
            for (const Ref<DisplayObject>& child : container->children())
                all += read(*child);
        return all;
    }
    /// The panel that a tap opens.
    std::string tapped()
    {
        run->tap("addLivesButton");
        run->play(1);
        std::string opened;
        for (const auto name : {OpenPanelEvent::PURCHASE_PANEL.name, OpenPanelEvent::CONFIRM_BUY_HELPER_PANEL.name})
            if (PopUpManager::current().getPanel(name))
                opened += name;
        PopUpManager::current().closeAllPanels();
        run->play(1);
        return opened;
    }
};

TEST_F(LivesBarTest, tells_how_many_there_are_and_leads_to_more)
{
    const struct {
        const char *record, *online, *offline, *text;
    } cases[] = {
        {R"({"lives": 3.4, "lifeSlots": 5})", "purchasePanel", "confirmBuyHelperPanel", "3 12:00 "},
        {R"({"lives": 5, "lifeSlots": 5})", "purchasePanel", "", "5 --:-- "},
        {R"({"lives": 0, "lifeSlots": 5, "freeLives": 7200})", "", "", "2:00:00 "},
    };
    for (const auto& each : cases) {
        run->command("network on");
        LivesModel::current().loadLives(*Json::read(each.record));
        EXPECT_EQ(read(*bar), each.text) << each.record;
        EXPECT_EQ(tapped(), each.online) << each.record;
        run->command("network off");
        EXPECT_EQ(tapped(), each.offline) << each.record << " offline";
    }
}

TEST_F(LivesBarTest, takes_a_tap_also_while_a_second_passes)
{
    LivesModel::current().loadLives(Value::record({{"lives", 3}, {"lifeSlots", 5}}));
    for (const std::string before = read(*bar); read(*bar) == before;)
        run->play(0.02);
    run->play(0.9);
    const std::string before = read(*bar);
    Touches::current().begin(1, LivesBar::place());
    run->play(0.14);
    Touches::current().end(1, LivesBar::place());
    run->play(1);
    EXPECT_NE(read(*bar), before);
    EXPECT_TRUE(PopUpManager::current().getPanel(OpenPanelEvent::PURCHASE_PANEL.name));
}

TEST_F(LivesBarTest, says_so_when_there_is_room_for_no_more)
{
    const auto toolTipOf = [](const DisplayObject& view, const char* name) {
        auto& toolTip = dynamic_cast<ToolTip&>(*ToolTipManager::current().getToolTip(*GameRun::find(view, name)));
        toolTip.update();
        return read(toolTip);
    };
    run->command("network off");
    for (const int count : {0, 3, 5}) {
        LivesModel::current().loadLives(Value::record({{"lives", count}, {"lifeSlots", 5}}));
        EnergyModel::current().loadEnergy(7, Value::list({count, 5, 0, 0}));
        const auto energyBar = Context::stage().addChild(make<EnergyBar>());
        const std::string full = "You have no room for more of these. ";
        EXPECT_EQ(toolTipOf(*bar, "addLivesButton"), count == 5 ? full : "Get more lives ");
        EXPECT_EQ(toolTipOf(*energyBar, "addEnergyButton"), count == 5 ? full : "Get more energy ");
        energyBar->dispose();
    }
}

TEST_F(LivesBarTest, leads_to_the_store_as_soon_as_there_is_one)
{
    bar = nullptr;
    run.reset();
    run = std::make_unique<GameRun>(server.address(), folder);
    run->command("network off");
    run->play(6);
    run->loadPanels();
    bar = Context::stage().addChild(make<LivesBar>());
    EXPECT_EQ(tapped(), "");
    run->command("network on");
    LoadController::current().loadInitEndpoint();
    run->play(3);
    EXPECT_EQ(tapped(), "purchasePanel");
}

} // namespace
