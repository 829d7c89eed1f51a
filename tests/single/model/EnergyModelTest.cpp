#include "model/EnergyModel.h"

#include "codec/Json.h"
#include "events/AppUIEvent.h"
#include "events/OpenPanelEvent.h"
#include "model/HelpersModel.h"
#include "single/GameTest.h"
#include "ui/Panel.h"

namespace {

struct EnergyModelTest : GameTest {
    static EnergyModel& energy() { return EnergyModel::current(); }
    static int64_t now() { return ServerClock::current().now(); }
    /// The event's own list, as the player's store will have it.
    static Value open(double amount, int slots, int64_t written, int unlimited)
    {
        const Value lives = Value::list({amount, slots, written, unlimited});
        energy().loadEnergy(7, lives);
        return lives;
    }
    int refills() const
    {
        const auto calls = server.calls();
        return static_cast<int>(std::ranges::count(calls, "LiveOpsAddLife", &GameServer::Call::endpoint));
    }
};

TEST_F(EnergyModelTest, energy_grows_by_the_servers_clock_and_is_kept_in_the_event)
{
    const Value lives = open(2, 5, now() - 2400, 0);
    EXPECT_FALSE(EnergyModel::useRegularLives());
    EXPECT_EQ(energy().fullEnergy(), 4);
    energy().removeEnergy();
    run->play(1);
    EXPECT_EQ(lives[size_t{0}].whole(), 3);
    EXPECT_NEAR(lives[2].number(), static_cast<double>(now()), 2);
    run->play(2500);
    EXPECT_EQ(energy().fullEnergy(), 5) << "no more than there are slots";
    energy().addEnergy();
    EXPECT_EQ(energy().fullEnergy(), 6) << "but a victory gives it back";

    open(3, 5, now() + 1000, 0);
    EXPECT_EQ(energy().fullEnergy(), 3) << "a time that is still to come takes nothing";
}

TEST_F(EnergyModelTest, an_event_that_costs_lives_gets_no_energy_of_its_own)
{
    open(2, 5, now(), 0);
    const Value zeros = open(0, 0, 0, 0);
    EXPECT_TRUE(EnergyModel::useRegularLives());
    energy().awardOfflineEnergy(2, 600);
    energy().removeEnergy();
    energy().addEnergy();
    run->play(100);
    EXPECT_EQ(Json::write(zeros), "[0,0,0,0]");
    energy().loadEnergy(8, {});
    run->play(2);
    EXPECT_TRUE(EnergyModel::useRegularLives());
}

TEST_F(EnergyModelTest, awards_fill_the_slots_and_time_without_end_begins_with_a_refill)
{
    open(4, 5, now(), 0);
    energy().awardOfflineEnergy(3);
    EXPECT_EQ(energy().fullEnergy(), 5);

    open(2, 5, now(), 0);
    energy().awardOfflineEnergy(0, 600);
    EXPECT_TRUE(energy().hasUnlimitedEnergy());
    run->play(300);
    energy().removeEnergy();
    EXPECT_TRUE(energy().hasUnlimitedEnergy());
    run->play(400);
    EXPECT_FALSE(energy().hasUnlimitedEnergy());
    EXPECT_EQ(energy().fullEnergy(), 5);
    EXPECT_EQ(refills(), 1);
}

TEST_F(EnergyModelTest, a_level_waits_for_the_refill)
{
    run->loadPanels();
    open(0.5, 5, now(), 0);
    const Owner player;
    bool isOpened = false; // without an event the panel stays away
    Context::dispatcher().addListener<OpenPanel<LevelInit>>(
        OpenPanelEvent::LIVE_OPS_LEVEL_START_PANEL, player,
        [&isOpened](const OpenPanel<LevelInit>& event) { isOpened = event.initObj.levelNo == 3; });
    energy().openLevel(3);
    run->play(1);
    EXPECT_TRUE(run->tap("addEnergyButton"));
    run->play(1);
    EXPECT_TRUE(run->tap("purchaseButton"));
    run->play(1);
    EXPECT_EQ(energy().fullEnergy(), 5);
    EXPECT_EQ(refills(), 1);
    EXPECT_TRUE(isOpened);
}

TEST_F(EnergyModelTest, whoever_leaves_the_refill_has_forgotten_the_level)
{
    run->loadPanels();
    const Owner player;
    int opened = 0;
    Context::dispatcher().addListener<OpenPanel<LevelInit>>(OpenPanelEvent::LIVE_OPS_LEVEL_START_PANEL, player,
                                                            [&opened](const OpenPanel<LevelInit>&) { ++opened; });
    for (const bool isByKey : {false, true}) {
        open(0.5, 5, now(), 0);
        energy().openLevel(3);
        run->play(1);
        EXPECT_TRUE(run->tap("addEnergyButton"));
        run->play(1);
        if (isByKey)
            Context::dispatcher().send(AppUIEvent::PRESS_BACK_BUTTON);
        else
            EXPECT_TRUE(run->tap("closeButton"));
        run->play(1);
        energy().awardOfflineEnergy(3);
        open(3, 5, now(), 0); // the event's map is opened anew
        EXPECT_EQ(opened, 0) << isByKey;
    }
    open(0.5, 5, now(), 0);
    energy().openLevel(3);
    energy().loadEnergy(8, Value::list({3, 5, now(), 0}));
    PopUpManager::current().closeAllPanels();
    run->play(1);
    EXPECT_EQ(opened, 0) << "another event has another level 3";
}

} // namespace
