/*
 * Checks the energy that an event can use in place of lives. The model gets a list with the
 * amount, the slots, a timestamp and the unlimited energy, counts with the server's clock and
 * writes changes back into the same list. If the list has no slots or is missing, the game uses
 * lives. The last two tests tap through the refill panels: a level that was asked for opens after
 * a refill, but not once the player has given it up or changed the event.
 */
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
    /// Loads the energy of event 7. Returns the list with this energy, which is part of the event's record and is
    /// changed by the model.
    static Value loadEnergy(double amount, int slots, int64_t timestamp, int unlimited)
    {
        const Value lives = Value::list({amount, slots, timestamp, unlimited});
        energy().loadEnergy(7, lives);
        return lives;
    }
    // Counts over the whole test, since the server keeps all calls it has received.
    int refillCount() const
    {
        const auto calls = server.receivedCalls();
        return static_cast<int>(std::ranges::count(calls, "LiveOpsAddLife", &GameServer::Call::endpoint));
    }
};

TEST_F(EnergyModelTest, energy_grows_with_the_servers_time_and_is_stored_in_the_event)
{
    // 2400 seconds have raised the energy from 2 to 4 full units, so they bring at least two units
    // but less than three.
    const Value lives = loadEnergy(2, 5, now() - 2400, 0);
    EXPECT_FALSE(EnergyModel::useRegularLives());
    EXPECT_EQ(energy().fullEnergy(), 4);
    energy().removeEnergy();
    run->play(1);
    EXPECT_EQ(lives[size_t{0}].integer(), 3);
    // The timestamp moves to the present along with the amount. With the old one, the same 2400
    // seconds would count a second time.
    EXPECT_NEAR(lives[2].number(), static_cast<double>(now()), 2);
    run->play(2500);
    EXPECT_EQ(energy().fullEnergy(), 5) << "waiting doesn't give more energy than there are slots";
    energy().addEnergy();
    EXPECT_EQ(energy().fullEnergy(), 6) << "a victory can give more energy than there are slots";

    loadEnergy(3, 5, now() + 1000, 0);
    EXPECT_EQ(energy().fullEnergy(), 3) << "a timestamp in the future doesn't reduce the energy";
}

TEST_F(EnergyModelTest, an_event_without_energy_uses_lives)
{
    loadEnergy(2, 5, now(), 0);
    // The event had slots a moment ago, so this also checks that the model gives up its earlier
    // state.
    const Value zeros = loadEnergy(0, 0, 0, 0);
    EXPECT_TRUE(EnergyModel::useRegularLives());
    // Without slots, neither these calls nor the time that passes may change the list, as the
    // comparison with the four zeros shows.
    energy().awardOfflineEnergy(2, 600);
    energy().removeEnergy();
    energy().addEnergy();
    run->play(100);
    EXPECT_EQ(Json::write(zeros), "[0,0,0,0]");
    energy().loadEnergy(8, {});
    run->play(2);
    EXPECT_TRUE(EnergyModel::useRegularLives());
}

TEST_F(EnergyModelTest, awards_are_limited_by_the_slots_and_unlimited_energy_begins_with_a_refill)
{
    loadEnergy(4, 5, now(), 0);
    // 4 + 3 would be 7, but an award stops at the five slots.
    energy().awardOfflineEnergy(3);
    EXPECT_EQ(energy().fullEnergy(), 5);

    loadEnergy(2, 5, now(), 0);
    // The award lasts 600 seconds, so it still runs after 300 and is over after 700. The energy
    // ends at 5 although it began at 2, because the award fills the slots and the removal in
    // between costs nothing. The server hears of one refill.
    energy().awardOfflineEnergy(0, 600);
    EXPECT_TRUE(energy().hasUnlimitedEnergy());
    run->play(300);
    energy().removeEnergy();
    EXPECT_TRUE(energy().hasUnlimitedEnergy());
    run->play(400);
    EXPECT_FALSE(energy().hasUnlimitedEnergy());
    EXPECT_EQ(energy().fullEnergy(), 5);
    EXPECT_EQ(refillCount(), 1);
}

TEST_F(EnergyModelTest, a_level_opens_after_the_player_has_refilled_the_energy)
{
    run->loadPanelAssets();
    // Half a unit isn't enough for a level, so the player has to refill first.
    loadEnergy(0.5, 5, now(), 0);
    const Owner player;
    bool isOpened = false; // without a current event, this panel doesn't open, so the test listens to the request
    Context::dispatcher().addListener<OpenPanel<LevelInit>>(
        OpenPanelEvent::LIVE_OPS_LEVEL_START_PANEL, player,
        [&isOpened](const OpenPanel<LevelInit>& event) { isOpened = event.initObj.levelNo == 3; });
    // The model has to remember level 3 through both panels. Each step of a second lets the next
    // panel open before its button is tapped.
    energy().openLevelStartPanel(3);
    run->play(1);
    EXPECT_TRUE(run->tap("addEnergyButton"));
    run->play(1);
    EXPECT_TRUE(run->tap("purchaseButton"));
    run->play(1);
    EXPECT_EQ(energy().fullEnergy(), 5);
    EXPECT_EQ(refillCount(), 1);
    EXPECT_TRUE(isOpened);
}

TEST_F(EnergyModelTest, a_level_does_not_open_later_if_the_player_closes_the_refill_panel)
{
    run->loadPanelAssets();
    const Owner player;
    // Counts across both ways of closing and the change of the event below, so it must stay 0 to
    // the end.
    int opened = 0;
    Context::dispatcher().addListener<OpenPanel<LevelInit>>(OpenPanelEvent::LIVE_OPS_LEVEL_START_PANEL, player,
                                                            [&opened](const OpenPanel<LevelInit>&) { ++opened; });
    for (const bool usesBackKey : {false, true}) {
        loadEnergy(0.5, 5, now(), 0);
        energy().openLevelStartPanel(3);
        run->play(1);
        EXPECT_TRUE(run->tap("addEnergyButton"));
        run->play(1);
        if (usesBackKey)
            Context::dispatcher().send(AppUIEvent::PRESS_BACK_BUTTON);
        else
            EXPECT_TRUE(run->tap("closeButton"));
        run->play(1);
        // The energy now suffices, first through an award and then through loading. Neither may
        // bring back the request that ended with the panel.
        energy().awardOfflineEnergy(3);
        loadEnergy(3, 5, now(), 0); // as if the player opened the map of the event again
        EXPECT_EQ(opened, 0) << usesBackKey;
    }
    loadEnergy(0.5, 5, now(), 0);
    energy().openLevelStartPanel(3);
    // Event 8 has enough energy for a level, so a request that outlived the change of the event
    // would open one here.
    energy().loadEnergy(8, Value::list({3, 5, now(), 0}));
    PopUpManager::current().closeAllPanels();
    run->play(1);
    EXPECT_EQ(opened, 0) << "level 3 of another event must not open";
}

} // namespace
