#include "LevelPlayer.h"
#include "Progress.h"
#include "controller/AutoPopController.h"
#include "controller/EventsMap.h"
#include "model/GameModel.h"
#include "single/GameTest.h"
#include "view/map/Map.h"
#include "view/screens/MapScreen.h"

#include <iostream>

namespace {

struct MapFlowTest : GameTest {
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};

    std::string openPanels() const
    {
        std::string names;
        for (const std::string_view name : EventsMap::names())
            if (EventsMap::isOpen(name))
                names += std::string(name) + " ";
        return names;
    }
    void watch(double seconds)
    {
        std::string last;
        for (double t = 0; t < seconds; t += 0.1) {
            run->play(0.1);
            const Map* map = MapScreen::shownMap();
            const std::string now = openPanels() + (map ? (map->isTouchable() ? "touchable" : "locked") : "no map") +
                                    " " + std::to_string(UserModel::current().shownCoins()) + "/" +
                                    std::to_string(UserModel::current().coins()) +
                                    (AutoPopController::current().hasEvents() ? " events" : "");
            if (now != last)
                std::cout << t << ": " << now << "\n";
            last = now;
        }
    }
};

TEST_F(MapFlowTest, explore)
{
    for (const int level : {1, 2, 3}) {
        ASSERT_TRUE(player.openLevel(level));
        std::cout << "won " << player.winLevel() << "\n";
        watch(20);
    }
}

} // namespace
