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

/// The map of a live event: a background, the levels of the current stage, and a guide who moves from one level to the
/// next. It also runs everything that follows a level: the guide celebrates or is sad, coins fly, a chest opens, the
/// guide moves on or back, the next stage begins or the event ends. Derived classes have other levels and guides.
class LiveOpMap : public Container {
public:
    LiveOpMap();

    /// Builds the event's current stage, unless it is shown already, and shows the player's progress.
    void setMap(int eventId);
    /// Shows progress that the player has made on another device.
    void updateProgress();
    /// Called when the screen is left. Rewards that are still flying are counted at once.
    virtual void hide();
    /// Called when the display stage has changed its size. Animations of the guide continue.
    virtual void onResize();
    /// Whether the map is larger than the screen, so that the player can scroll it.
    virtual bool isScrollable() const { return true; }

    /// The bounds of the background alone, so that nothing else makes the map larger.
    Rect transformedBounds(const Matrix& space) const override;
    void dispose() override;

protected:
    EventSender& dispatcher;
    Ref<Container> content; // the parent of everything on the map
    Ref<Image> ground;
    Ref<Container> levelsLayer;
    std::map<int, Ref<LiveOpsMapLevel>> mapLevels; // by the level's number in the event
    std::unique_ptr<LiveOpMapCharacter> character;
    int currentLevelNo = 0; // the level whose panel was opened last

    /// The event; null if it no longer exists.
    const LiveOpVO* liveOp() const;
    LiveOpsMapLevel* levelButton(int id) const;

    virtual Ref<LiveOpsMapLevel> createLevel(const LiveOpVO& op, const LiveOpLevelVO& level, int stagePlace) = 0;
    virtual std::unique_ptr<LiveOpMapCharacter> createCharacter(const LiveOpVO& op) = 0;
    virtual void createChildren(const LiveOpVO& op);
    virtual void update(bool makeZoom, bool tweenedZoom);
    /// Brings `place` into the middle after the delay. The map takes no touches until it has stopped. A negative
    /// duration stands for the default one.
    virtual void zoomMap(Point place, bool tweened, double delay = 0, double duration = -1);
    virtual void moveGuideToNextLevel(const LiveOpsMapLevel& next);
    virtual void moveToNextStage();
    void openNextStage();

private:
    int _eventId = 0; // 0 if the map has to be built again
    std::unique_ptr<WonCoins> _coins = std::make_unique<WonCoins>();
    Point _lastCameraTarget; // the point that the camera was last told to show

    void buildStage(const LiveOpVO& op);
    Rect levelsBounds() const;
    double findBestCameraY(Point place, const Rect& window) const;
    double cameraPenaltyAt(Point place, const Rect& window, const std::vector<Rect>& covers) const;
    void moveCamera(Point place, bool tweened, double duration);
    void enableTouch();
    MapCharacter::SpeechBubbleObstacles findSpeechBubbleObstacles() const;

    void onLevelPanelOpened(const OpenPanel<LevelInit>& event);
    void onCharacterEvent(const MapCharacterInit& init);
    void onCharacterEmotionEnd(bool isWon);
    void openChest();
    void onRewardsClaimed(double flight);
    void checkToFinal();
    void returnGuideToFirstLevel();
};
