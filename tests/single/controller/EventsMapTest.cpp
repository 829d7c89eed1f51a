#include "controller/EventsMap.h"

#include "LevelPlayer.h"
#include "single/GameTest.h"
#include "ui/Panel.h"

namespace {

using EventsMapTest = GameTest;

TEST_F(EventsMapTest, every_name_opens_something_that_can_be_closed)
{
    run->loadPanels();
    ASSERT_TRUE(LevelPlayer([this](double seconds) { run->play(seconds); }).openLevel(3)); // some belong to a level
    for (const std::string_view name : EventsMap::names()) {
        EXPECT_TRUE(EventsMap::current().open(name));
        run->play(0.5);
        EXPECT_EQ(PopUpManager::current().panelsNo(), 1) << name;
        PopUpManager::current().closeAllPanels();
        run->play(0.5);
        EXPECT_EQ(PopUpManager::current().lockingPanelsNo(), 0) << name;
    }
    EXPECT_FALSE(EventsMap::current().open("no such panel"));
}

} // namespace
