#pragma once

#include "base/Static.h"
#include "display/Image.h"
#include "events/MapCharacterInit.h"
#include "events/OpenPanelEvent.h"
#include "view/liveops/LiveOpMapCharacter.h"
#include "view/liveops/LiveOpsMapLevel.h"
#include "view/map/WonCoins.h"

#include <map>
#include <memory>

class TouchSheet;

/// The picture of a live event: its ground, the levels of the present stage, and who walks from one to the next. What
/// happens after a level happens here: joy or grief, coins, a chest, the way on or back, the next stage, the end.
///
/// The kinds of maps differ in what stands on them and who walks there.
class LiveOpMap : public Container {
public:
    LiveOpMap();

    /// Builds the event's present stage, unless that is there already, and shows how far the player has come.
    void setMap(int eventId);
    /// Goes on to where the player has come on another device.
    void catchUp();
    /// The screen goes. Nothing that was won is left behind.
    virtual void hide();
    /// Whoever flies, cheers or waits on the map goes on.
    virtual void onResize();
    /// The camera can move.
    virtual bool isLarge() const { return true; }

    /// The ground's, so that nothing else widens the map.
    Rect measure(const Matrix& space) const override;
    void dispose() override;

protected:
    EventSender& dispatcher;
    Ref<Container> content; // all of it
    Ref<Image> ground;
    Ref<Container> levelsLayer;
    std::map<int, Ref<LiveOpsMapLevel>> mapLevels; // by their numbers in the event
    std::unique_ptr<LiveOpMapCharacter> character;
    int currentLevelNo = 0; // whose panel was opened last

    /// None when the event has gone.
    const LiveOpVO* op() const;
    LiveOpsMapLevel* levelButton(int id) const;

    virtual Ref<LiveOpsMapLevel> createLevel(const LiveOpVO& op, const LiveOpLevelVO& level, int stagePlace) = 0;
    virtual std::unique_ptr<LiveOpMapCharacter> createCharacter(const LiveOpVO& op) = 0;
    virtual void createChildren(const LiveOpVO& op);
    virtual void update(bool makeZoom, bool tweenedZoom);
    /// Moves the camera after the delay; the map takes no touches meanwhile.
    virtual void zoomMap(Point place, bool tweened, double delay = 0, double duration = -1);
    virtual void flyToNext(const LiveOpsMapLevel& next);
    virtual void moveToNextStage();
    void openNextStage();

private:
    int _eventId = 0; // 0: to be built anew
    std::unique_ptr<WonCoins> _coins = std::make_unique<WonCoins>();
    Point _seen; // in the middle of the window

    void build(const LiveOpVO& op);
    Rect seenLevels() const;
    double calmHeight(Point place, const Rect& window) const;
    double cutAt(Point place, const Rect& window, const std::vector<Rect>& covers) const;
    void look(Point place, bool tweened, double duration);
    void giveTouchBack();
    MapCharacter::Kept keptFree() const;

    void onLevelPanel(const OpenPanel<LevelInit>& event);
    void onCharacter(const MapCharacterInit& init);
    void onEmotionEnd(bool isWon);
    void openChest();
    void onClaimed(double flight);
    void checkToFinal();
    void goBack();
};
