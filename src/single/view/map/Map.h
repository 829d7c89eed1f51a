#pragma once

#include "base/Static.h"
#include "display/Image.h"
#include "events/MapEvent.h"
#include "events/OpenPanelEvent.h"
#include "ui/Button.h"
#include "ui/TouchSheet.h"
#include "view/map/MapCharacter.h"

#include <map>
#include <memory>

class MapCamera;
class MapChest;
class MapDecor;
class MapFlow;
class MapLevel;
class MapLevelPoi;
class MapLevelsHighlighting;
class MapLock;
class MapMerchant;
class MapRewards;
class OccupiedAreas;
class MoreLevels;
struct ScreenEvent;

/// What is remembered of the player's place on the map while other screens are shown.
struct SavedMapState {
    int lastShownMap = 0;    // the number of the world that was shown last; 0 at first
    int lastPlayedLevel = 0; // 0 for none
    int maxLevel = 0;        // the highest level that was visible when `lastPlayedLevel` was played
    int lastPlayedPoi = 0;   // the house that was played last; 0 for none
    int lockNo = 0;          // number of the next gate to open; 0 if there is none
    /// `MapFlow::checkFirstTimeTutorial` has not run since the launch, or since a new world was opened.
    bool isTutorialCheckDue = true;
    std::map<int, TouchSheet::MapPos> cameraPositions = {}; // by the number of the world
};

/// The map of one world: the background and everything that stands on it. It lies in a `TouchSheet`, which moves and
/// zooms it. `MapCamera` decides what is visible, `MapRewards` flies rewards, and `MapFlow` decides what happens when
/// the player returns to the map.
class Map : public Container {
public:
    inline static Static<SavedMapState> savedState;
    /// Forgets what was played last, so that the next map shows the place that follows from the player record.
    static void forgetLastPlayedLevel();
    /// Opens the map of another world. On the player's first visit, the first page of its story is shown before.
    static void openWorld(int mapNo);

    explicit Map(int mapNo);
    ~Map() override;
    void dispose() override;

    /// Creates the camera, rewards and so on, places the guide and shows the player's progress. Called as soon as the
    /// sheet is on the display stage.
    void start(TouchSheet& sheet);
    /// Updates all levels, houses, gates and treasures from the player record. `makeZoom` also moves the camera to
    /// where the player can go on.
    void update(bool makeZoom = true, bool tweenedZoom = true);
    void hide();
    /// Called when the display stage has changed its size. Moves arrows, speech bubble and highlight to where they are
    /// visible.
    void onResize();

    int mapNo() const { return _mapNo; }
    TouchSheet& sheet() const { return *_touchSheet; }
    /// The layer of all levels, houses, gates and so on. Rewards fly in it, too.
    Container& layer() const { return *_nodesLayer; }
    MapCamera& camera() const { return *_camera; }
    MapCharacter& character() const { return *_character; }
    MapFlow& flow() const { return *_flow; }

    /// The areas that were occupied when the map was last updated.
    const OccupiedAreas& occupiedAreas() const { return *_occupiedAreas; }

    // ---- levels, houses, treasures and gates: null if they stand on the map of another world

    /// Returns a level, or a house by the level number of its first stage.
    IMapControl* node(int levelNo) const;
    MapLevelPoi* poi(int levelNo) const;
    MapChest* chest(int zone) const;
    MapLock* lock(int lockNo) const;
    /// The zone of a treasure that is full and was not opened yet, in this world or another one; 0 for none.
    int fullTreasureZone() const;
    const std::map<int, Ref<MapLevel>>& levels() const { return _levels; }
    const std::map<int, Ref<MapLevelPoi>>& pois() const { return _pois; }
    /// The next level, or an older one that the player has just played again.
    MapLevel* currentLevel() const { return _currentLevel; }
    MapLock* currentLock() const { return _currentLock; }
    int lastLevelNo() const; // the last level on the map of this world
    /// The sign that announces more levels; null as long as there are levels left to win.
    MoreLevels* moreLevelsSign() const;

    void updatePois();
    void placeParcelsAndFriends();

    /// The panel of a full treasure is about to open. The map takes no taps until then.
    bool isTreasureOpening() const { return _isTreasureOpening; }

    /// Some levels are highlighted while the rest of the screen is dark, now or in a moment.
    bool isHighlightingLevels() const { return _levelsHighlighting || isCallScheduled(&Map::showHighlighting); }

    /// The bounds of the background alone, so that nothing else makes the map larger.
    Rect transformedBounds(const Matrix& space) const override
    {
        return _backgroundPicture->transformedBounds(space * _backgroundPicture->matrix());
    }

private:
    const int _mapNo;
    TouchSheet* _touchSheet = nullptr;
    const Ref<Image> _backgroundPicture;
    const Ref<Container> _contentLayer, _nodesLayer;
    std::map<int, Ref<MapLevel>> _levels;
    std::map<int, Ref<MapLevelPoi>> _pois;
    std::map<int, Ref<MapLock>> _locks;
    std::map<int, Ref<MapChest>> _chests; // by the number of the zone
    std::vector<Ref<MapDecor>> _decorations;
    Ref<MoreLevels> _moreLevelsSign;
    MapLevel* _currentLevel = nullptr;
    MapLock* _currentLock = nullptr;
    bool _isTreasureOpening = false;   // the camera moves to a full treasure, or waits there until its panel can open
    bool _isTreasurePanelOpen = false; // the panel is open, or the next chest is still replacing the opened one

    std::unique_ptr<MapCharacter> _character;
    std::unique_ptr<MapCamera> _camera;
    std::unique_ptr<MapRewards> _rewards;
    std::unique_ptr<MapFlow> _flow;
    std::unique_ptr<MapMerchant> _merchant;
    std::unique_ptr<OccupiedAreas> _occupiedAreas;
    Ref<MapLevelsHighlighting> _levelsHighlighting;
    std::vector<int> _highlightedLevels; // the levels that should be lit; some may not fit on the screen

    void createNodes();
    void createWorldButtons();
    void addWorldButton(const std::string& name, const std::string& texture, int mapNo);
    void updateGates();
    bool areAllLevelsWon() const;
    int highestVisibleLevel() const;
    void chooseCurrentLevel();
    void placeCharacter();

    void onLevelPanelOpened();
    void onScreenChange(const ScreenEvent& event);
    void closeToolTips();
    void onCheckAvailable();
    void onFocusRequest(const MapEvent::Focus& event);
    void onHighlightRequest(const MapEvent::Highlight& event);
    bool canCharacterSpeak() const;
    void showHighlighting(const std::vector<int>& levelNos);
    void removeHighlighting();
    void openFullTreasureIfAny();
    void openTreasure();
};
