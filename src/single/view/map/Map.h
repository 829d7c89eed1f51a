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
class MapGuide;
class MapLevel;
class MapLevelPoi;
class MapLevelsHighlighting;
class MapLock;
class MapMerchant;
class MapRewards;
class MapRooms;
class MoreLevels;
struct ScreenEvent;

/// Where the player was on the map; it outlives the map.
struct MapMemory {
    int shownMap = 0;
    int levelNo = 0;  // that was played last from here
    int maxLevel = 0; // the highest one that was shown then
    int poiNo = 0;    // the house that was played last
    int lockNo = 0;   // the next gate to open
    bool isFirstTimeStart = true;
    std::map<int, TouchSheet::MapPos> cameras = {}; // of the worlds
};

/// One world: its ground and all that stands on it. It lies in the sheet that moves and zooms it. What belongs together
/// has a class of its own: where the camera looks (`MapCamera`), how rewards fly (`MapRewards`), what comes next
/// (`MapGuide`).
class Map : public Container {
public:
    inline static Static<MapMemory> memory;
    /// The next map begins where the player's record says.
    static void forgetPlace();
    /// To the map of another world. Whoever comes there for the first time reads its first page before.
    static void openWorld(int mapNo);

    explicit Map(int mapNo);
    ~Map() override;
    void dispose() override;

    /// Once the sheet is on the stage.
    void start(TouchSheet& sheet);
    /// All is as the player's record has it now.
    void update(bool makeZoom = true, bool tweenedZoom = true);
    void hide();
    /// The device was turned: what lies over the map follows it.
    void onResize();

    int mapNo() const { return _mapNo; }
    TouchSheet& sheet() const { return *_sheet; }
    /// In which all stands, and things fly.
    Container& layer() const { return *_layer; }
    MapCamera& camera() const { return *_camera; }
    MapCharacter& character() const { return *_character; }
    MapGuide& guide() const { return *_guide; }

    /// What stood on it when it was last updated.
    const MapRooms& rooms() const { return *_rooms; }

    // Who stands here; none when it is on another world.

    /// A level, or a house by its first stage.
    IMapControl* node(int levelNo) const;
    MapLevelPoi* poi(int levelNo) const;
    MapChest* chest(int zone) const;
    MapLock* lock(int lockNo) const;
    /// The zone of a treasure that is full and was not opened yet, here or in another world; 0 for none.
    int fullTreasure() const;
    const std::map<int, Ref<MapLevel>>& levels() const { return _levels; }
    const std::map<int, Ref<MapLevelPoi>>& pois() const { return _pois; }
    /// The level that is played next, or that was just played again.
    MapLevel* currentLevel() const { return _currentLevel; }
    MapLock* currentLock() const { return _currentLock; }
    int lastLevel() const; // of this world
    /// The sign that more levels will come; none as long as there are some to win.
    MoreLevels* moreLevels() const;

    void updatePois();
    void placeTimesAndFriends();

    /// A full treasure opens in a moment. The map takes no taps until then.
    bool isAwardComing() const { return _isAwardComing; }

    /// But for the levels that the player is shown, now or in a moment.
    bool isDark() const { return _highlighting || isLater(&Map::showHighlighting); }

    /// The ground's, so that nothing else widens the map.
    Rect measure(const Matrix& space) const override { return _ground->measure(space * _ground->matrix()); }

private:
    const int _mapNo;
    TouchSheet* _sheet = nullptr;
    const Ref<Image> _ground;
    const Ref<Container> _container, _layer;
    std::map<int, Ref<MapLevel>> _levels;
    std::map<int, Ref<MapLevelPoi>> _pois;
    std::map<int, Ref<MapLock>> _locks;
    std::map<int, Ref<MapChest>> _chests; // by their zones
    std::vector<Ref<MapDecor>> _decorations;
    Ref<MoreLevels> _moreLevels;
    MapLevel* _currentLevel = nullptr;
    MapLock* _currentLock = nullptr;
    bool _isAwardComing = false; // the camera is on its way to a full treasure, or waits there until it can open
    bool _isAwardOpen = false;   // and looks at it, until its chest has made room for the next one

    std::unique_ptr<MapCharacter> _character;
    std::unique_ptr<MapCamera> _camera;
    std::unique_ptr<MapRewards> _rewards;
    std::unique_ptr<MapGuide> _guide;
    std::unique_ptr<MapMerchant> _merchant;
    std::unique_ptr<MapRooms> _rooms;
    Ref<MapLevelsHighlighting> _highlighting;
    std::vector<int> _highlighted; // its levels, if there is room for all

    void createNodes();
    void createWorldButtons();
    void addWorldButton(const std::string& name, const std::string& texture, int mapNo);
    void updateLocks();
    bool isEndOfAll() const;
    int highestLevel() const; // that is shown
    void chooseCurrentLevel();
    void placeCharacter();

    void onLevelPanel();
    void onLeave(const ScreenEvent& event);
    void closeToolTips();
    void onCheckAvailable();
    void onFocus(const MapEvent::Focus& event);
    void onHighlight(const MapEvent::Highlight& event);
    bool canCharacterSpeak() const;
    void showHighlighting(const std::vector<int>& levelNos);
    void removeHighlighting();
    void onCheckAwardChest();
    void openAward();
};
