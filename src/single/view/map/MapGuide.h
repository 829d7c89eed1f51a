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

/// Leads the player on when he comes back to the map: moves the character, points at what comes next, begins the map's
/// tutorials.
class MapGuide : public Owner {
public:
    explicit MapGuide(Map& map);

    /// Another world is shown than before.
    void onNewMap();
    void checkFirstTimeTutorial(double delay = 0.01);
    void cancelFirstTimeTutorial();

    /// The level or house that the player is shown the way to; 0 when there is none.
    int nextStep() const { return _arrow.isShown() ? _arrow.levelNo() : MapNextStep::wayOn(); }
    /// Where the arrow would hop that points there; empty where none does.
    Rect arrowRoomAt(const IMapControl& node) const { return _arrow.roomAt(node); }
    /// Something is open, or opens by itself soon.
    static bool isMoreComing();
    bool isBusy() const;
    /// Where the character stands, or flies to.
    const IMapControl* getNextLevelForCharacter() const;

    // After the last level of a world.

    void checkMoveToNextMap();
    void onTreasuresOpened();

    /// Whoever turns back from where a tutorial has led him still sees the way.
    void keepArrow();
    void hideArrow() { _arrow.hide(); }
    void hideEglArrow();
    /// The camera goes back to what is next, if that or the arrow is out of sight; with other parts of the map, if
    /// there is room for both.
    void lookAtWayOn(std::vector<Rect> rooms = {});
    void onResize();

private:
    Map& _map;
    MapArrow _arrow;
    Ref<Image> _eglArrow;    // on the screen
    bool _isMoveDue = false; // to the next world, once the treasures of this one are open

    void onMapStable(const MapEvent::Level& event);
    void onMapCharacter(const MapCharacterInit& event);
    void waitForFlight();
    void onCheckTutorial(const MapEvent::Level& event);

    void runLesson();
    void runLevelStartLesson();
    void onPanelClosed(const PanelEvent& event);
    /// Goes on when the lesson ends. False when there is none.
    bool teach(const char* trigger, void (MapGuide::*next)());
    /// Then it goes on at once.
    void teachOrGoOn(const char* trigger, void (MapGuide::*next)());
    /// One shows, or is to come before the player goes on.
    static bool isLessonDue();

    bool takeNextStep(int levelNo);
    void checkChooseMap();
    void checkCompletedMaxLevel();
    void checkEndGameLoop();
    void pointOn();

    void showArrow(int levelNo, bool check = true);
    std::vector<Rect> nextStepRooms() const;
    void showEglArrow();
    void showAllPoiPassedArrow();
};
