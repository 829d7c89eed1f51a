#pragma once

#include "base/Owner.h"
#include "display/Image.h"
#include "events/MapEvent.h"
#include "view/map/MapArrow.h"
#include "view/map/MapNextStep.h"

#include <functional>
#include <string>

class IMapControl;
class Map;
struct PanelEvent;

/// Decides what happens when the player returns to the map: moves the guide (`MapCharacter`), points at the next level
/// or house, and starts the map's tutorials.
class MapFlow : public Owner {
public:
    explicit MapFlow(Map& map);

    /// Called when a different world is shown than the last time. Starts the tutorials that are due there.
    void onWorldChanged();
    /// Starts the tutorial that is due, or shows the arrow. Does this only once after the launch and once in each new
    /// world.
    void checkFirstTimeTutorial(double delay = 0.01);
    void cancelFirstTimeTutorial();

    /// The level or house at which the arrow points, or would point; 0 for none.
    int nextLevelNo() const { return _arrow.isShown() ? _arrow.levelNo() : MapNextStep::nextLevelNo(); }
    /// The area in which the arrow would bounce if it pointed at this node; empty if arrows never do.
    Rect arrowBoundsAt(const IMapControl& node) const { return _arrow.boundsAt(node); }
    /// A screen is being opened and the loading curtain is not gone yet, or the queue of `AutoPopController` still has
    /// something to show.
    static bool isScreenOrPanelPending();
    /// Like `isScreenOrPanelPending`, but also true while a panel is open or the panel of a full treasure is about to
    /// open.
    bool isBusy() const;
    /// The level or house at which the guide should stand now.
    const IMapControl* getNextLevelForCharacter() const;

    /// Starts the tutorials that are due after the last level of a world. If a panel or a full treasure comes first,
    /// `onTreasuresOpened` starts them.
    void checkMoveToNextMap();
    void onTreasuresOpened();

    /// Shows the arrow to the next level or house if it is missing and nothing else needs the player's attention, for
    /// example after he has closed a panel to which a tutorial had led.
    void restoreArrow();
    void hideArrow() { _arrow.hide(); }
    void hideEglArrow();
    /// Moves the camera to the next level or house if it is not visible, or its arrow is not. Shows the areas in
    /// `areas` as well if everything fits on the screen.
    void focusNextLevel(std::vector<Rect> areas = {});
    void onResize();

private:
    Map& _map;
    MapArrow _arrow;
    Ref<Image> _eglArrow;               // on the screen, not on the map: points at the button of the endless levels
    bool _isWorldChangePending = false; // the player moves on to the next world when the treasures of this one are open

    void onMapStable(const MapEvent::Level& event);
    void onMapCharacter(const MapCharacterInit& event);
    void waitUntilGuideHasLanded();
    void onCheckTutorial(const MapEvent::Level& event);

    void startTutorialOrShowArrow();
    void startTutorialWhenIdle();
    void onPanelClosed(const PanelEvent& event);
    /// Starts the tutorial that waits for this trigger and calls `next` when it ends. Returns false if there is none.
    bool triggerTutorial(const char* trigger, void (MapFlow::*next)());
    /// Like `triggerTutorial`, but calls `next` at once if no tutorial waits for the trigger.
    void triggerTutorialOrContinue(const char* trigger, void (MapFlow::*next)());
    /// A tutorial is shown, or has to be shown before the player can go on.
    static bool isTutorialDue();

    bool showNextStep(int levelNo);
    void checkChooseMap();
    void checkCompletedMaxLevel();
    void checkEndGameLoop();
    void showArrowsAndTutorial();

    void showArrow(int levelNo, bool check = true);
    std::vector<Rect> areasToKeepVisible() const;
    void showEglArrow();
    void showAllPoiPassedArrow();
};
