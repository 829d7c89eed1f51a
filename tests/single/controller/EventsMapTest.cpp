/*
 * Opens each name that EventsMap knows, one after the other in a running level, and checks that it
 * gives one panel, at most one sound at the start, and no lock on the screen after closing.
 */
#include "controller/EventsMap.h"

#include "LevelPlayer.h"
#include "managers/SoundsManager.h"
#include "single/GameTest.h"
#include "time/Clock.h"
#include "ui/Panel.h"

namespace {

using EventsMapTest = GameTest;

TEST_F(EventsMapTest, every_name_opens_something_that_is_heard_once_and_can_be_closed)
{
    run->loadPanels();
    ASSERT_TRUE(LevelPlayer([this](double seconds) { run->play(seconds); }).openLevel(3)); // some belong to a level
    double opened = 0;
    std::string heard;
    // Collects only sounds from the first 0.1 seconds after opening; later ones belong to
    // animations or to closing. Each id is followed by a space, so the number of spaces is the
    // number of sounds.
    SoundsManager::current().onPlay = [&](const std::string& id, const auto&) {
        if (Clock::current().seconds() < opened + 0.1)
            heard += id + " ";
    };
    for (const std::string_view name : EventsMap::names()) {
        opened = Clock::current().seconds();
        heard.clear();
        EXPECT_TRUE(EventsMap::current().open(name));
        run->play(0.5);
        EXPECT_LE(std::ranges::count(heard, ' '), 1) << name << " makes several sounds at once: " << heard;
        EXPECT_EQ(PopUpManager::current().panelsNo(), 1) << name;
        PopUpManager::current().closeAllPanels();
        run->play(0.5);
        EXPECT_EQ(PopUpManager::current().lockingPanelsNo(), 0) << name;
    }
    EXPECT_FALSE(EventsMap::current().open("no such panel"));
}

} // namespace
