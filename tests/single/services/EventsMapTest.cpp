/*
 * Opens the panels one after the other by name in a running game, and checks that each makes at
 * most one sound at once, is the only one open and leaves no lock behind when it is closed.
 */
#include "services/EventsMap.h"

#include "LevelPlayer.h"
#include "managers/SoundsManager.h"
#include "single/GameTest.h"
#include "time/Clock.h"
#include "ui/Panel.h"

namespace {

using EventsMapTest = GameTest;

TEST_F(EventsMapTest, every_panel_opens_with_one_sound_and_can_be_closed)
{
    run->loadPanelAssets();
    // some panels need a running level
    ASSERT_TRUE(LevelPlayer([this](double seconds) { run->play(seconds); }).openLevel(3));
    double openTime = 0;
    std::string sounds;
    // The callback refers to the local variables, so the loop selects the panel by setting
    // `openTime` and `sounds`. Each id adds one space, which is counted below.
    SoundsManager::current().onPlay = [&](const std::string& id, const auto&) {
        if (Clock::current().seconds() < openTime + 0.1)
            sounds += id + " ";
    };
    for (const std::string_view name : EventsMap::panelNames()) {
        openTime = Clock::current().seconds();
        sounds.clear();
        EXPECT_TRUE(EventsMap::current().open(name));
        run->play(0.5);
        EXPECT_LE(std::ranges::count(sounds, ' '), 1) << name << " makes several sounds at once: " << sounds;
        EXPECT_EQ(PopUpManager::current().panelsNo(), 1) << name;
        PopUpManager::current().closeAllPanels();
        run->play(0.5);
        EXPECT_EQ(PopUpManager::current().lockingPanelsNo(), 0) << name;
    }
    EXPECT_FALSE(EventsMap::current().open("no such panel"));
}

} // namespace
