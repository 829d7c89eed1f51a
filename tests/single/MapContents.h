#pragma once

#include "DeviceRotation.h"
#include "MapPlayer.h"
#include "RandomPlayer.h"
#include "ScreenContents.h"
#include "controller/AutoPopController.h"
#include "events/MapInit.h"
#include "events/PanelEvent.h"
#include "events/ScreenEvent.h"
#include "single/GameTest.h"
#include "view/map/Map.h"
#include "view/screens/MapScreen.h"

/// The map waits for the player: no panel is open, and neither a panel nor another screen is about to open.
inline bool isMapWaitingForPlayer()
{
    const Map* map = MapScreen::shownMap();
    return map && GameRun::screenName() == ScreensMap::MAP_SCREEN && map->isTouchable() && map->sheet().enabled &&
           PopUpManager::current().panelsNo() == 0 && !AutoPopController::current().hasEvents();
}

/// Returns what the map shows when nothing moves any more. Before that, opens the map if the start screen is shown, and
/// does what panels that open by themselves ask for, but starts no level. `hasNews` tells whether there were any
/// panels.
inline ScreenContents::List mapContents(GameRun& run, bool* hasNews = nullptr)
{
    constexpr int QUIET_SECONDS = 4,
                  MAX_SECONDS_UNTIL_QUIET = 60; // coins begin to fly some seconds after a panel has closed
    MapPlayer player([&run](double seconds) { run.play(seconds); });
    bool hasOpened = false;
    Context::dispatcher().addListener<PanelEvent>(PanelEvent::PANEL_OPENED, player,
                                                  [&hasOpened](const PanelEvent&) { hasOpened = true; });
    const auto isBackOnMap = [] {
        if (RandomPlayer::findButton("playButton"))
            PopUpManager::current().closeAllPanels();
        return isMapWaitingForPlayer();
    };
    ScreenContents::List contents;
    int quiet = 0;
    for (int second = 0; quiet < QUIET_SECONDS && second < MAX_SECONDS_UNTIL_QUIET; ++second) {
        run.play(1);
        player.playUntil(isBackOnMap);
        const ScreenContents::List before = std::exchange(contents, ScreenContents::find());
        quiet = isMapWaitingForPlayer() && contents == before ? quiet + 1 : 0;
    }
    EXPECT_EQ(quiet, QUIET_SECONDS) << "the map does not come to rest";
    if (hasNews)
        *hasNews = hasOpened;
    return contents;
}

/// Returns what is different on the map after `leaveAndReturn`. If panels have opened meanwhile, the map may have
/// something new, such as the merchant. Then the player leaves again, and the last two visits are compared.
inline ScreenContents::List differencesAfter(const std::unique_ptr<GameRun>& run,
                                             const std::function<void()>& leaveAndReturn)
{
    constexpr int MAX_MAP_VISITS = 5;
    ScreenContents::List before, after = mapContents(*run);
    bool hasNews = true;
    for (int visits = 0; hasNews && visits < MAX_MAP_VISITS; ++visits) {
        before = after;
        leaveAndReturn();
        after = mapContents(*run, &hasNews);
    }
    return ScreenContents::compare(before, after);
}

inline void reopenMap()
{
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN,
                               {ScreensMap::MAP_SCREEN, MapInit{.mapNo = MapScreen::shownMap()->mapNo()}});
}

inline void rotateAndRotateBack(GameRun& run)
{
    using enum DeviceRotation::RotationMoment;
    for (const DeviceRotation::RotationMoment moment :
         {WHILE_GAME_IS_OPEN, BEFORE_RETURN_TO_GAME, AFTER_RETURN_TO_GAME, WHILE_GAME_IS_OPEN}) {
        DeviceRotation::rotate(moment);
        run.play(1);
    }
}
