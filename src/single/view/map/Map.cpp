/*
 * Shows one world and keeps its nodes in step with the player's progress. The constructor builds
 * nodes, world buttons and the guide; `start` then creates the helpers for camera, rewards, flow
 * and merchant, subscribes to events and runs the first `update`. `update` reads the models again,
 * with the gates first because houses, decorations and the current level depend on them. The
 * static `savedState` outlives a single map and carries the last played level, the current gate
 * and the camera positions over to the next one. Full treasures are opened one at a time, through
 * a chain of delayed calls.
 */
#include "view/map/Map.h"

#include "controller/AutoPopController.h"
#include "controller/SetupMap.h"
#include "controller/SoundsMap.h"
#include "display/Stage.h"
#include "events/GameInit.h"
#include "events/MapInit.h"
#include "events/ScreenEvent.h"
#include "events/TutorialEvent.h"
#include "events/UserEvent.h"
#include "managers/AssetsManager.h"
#include "managers/PopUpManager.h"
#include "managers/ToolTipManager.h"
#include "model/DialoguesModel.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/LivesModel.h"
#include "model/MapMerchantModel.h"
#include "model/ProfileModel.h"
#include "model/TreasuresModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "services/ScreensMap.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "view/map/MapCamera.h"
#include "view/map/MapChest.h"
#include "view/map/MapDecor.h"
#include "view/map/MapFlow.h"
#include "view/map/MapLevel.h"
#include "view/map/MapLevelPoi.h"
#include "view/map/MapLevelsHighlighting.h"
#include "view/map/MapLock.h"
#include "view/map/MapMerchant.h"
#include "view/map/MapNextStep.h"
#include "view/map/MapRewards.h"
#include "view/map/MoreLevels.h"
#include "view/screens/MapScreen.h"

namespace {

// Seconds in which the camera moves to a full treasure before its panel opens.
constexpr double TREASURE_PANEL_DELAY = 1;
constexpr double LEVELS_HIGHLIGHT_DELAY = 0.45, CALLBACK_DELAY_AFTER_CAMERA_FOCUS = 0.4,
                 ARROW_DELAY_AFTER_HIGHLIGHT = 0.35;

/// The texture of the background; white if it could not be loaded.
Ref<Texture> backgroundTexture(int mapNo)
{
    const Ref<Texture> ground = AssetsManager::current().getTexture("map" + std::to_string(mapNo) + "-00");
    return ground ? ground : Texture::ofColor(1024, 1024, 0xffffff);
}

// Returns null for a number that this world does not have. Callers use this to tell whether a
// level is here.
template <class T>
T* findNode(const std::map<int, Ref<T>>& nodes, int number)
{
    const auto node = nodes.find(number);
    return node == nodes.end() ? nullptr : node->second.get();
}

} // namespace

void Map::forgetLastPlayedLevel()
{
    // The new value is complete before it is assigned, so the camera positions can be moved out of
    // the object that is being replaced. The fields not named here return to their defaults, among
    // them `lastShownMap` and `lockNo`.
    SavedMapState& place = savedState.change();
    place = {.isTutorialCheckDue = place.isTutorialCheckDue, .cameraPositions = std::move(place.cameraPositions)};
}

void Map::openWorld(int mapNo)
{
    if (EventsMap::isPanelOpen(OpenPanelEvent::STORY_PANEL.name)) // the map opens when the story is closed
        return;
    EventSender& dispatcher = Context::dispatcher();
    const auto open = [&dispatcher, mapNo] {
        dispatcher.send(ScreenEvent::CHANGE_SCREEN,
                        {ScreensMap::MAP_SCREEN, MapInit{.mapNo = mapNo, .isChanged = true}});
    };
    dispatcher.send(TutorialEvent::CLOSE_TUTORIAL);
    // With page 4 and a `storyNo()` of 3 the story panel comes first and opens the world through
    // its callback. With a `storyNo()` of 4 or more the world opens at once.
    const int page = LevelsModel::current().getStoryNo(mapNo, 1);
    if (page <= ProfileModel::current().storyNo())
        return open();
    LevelsModel::SELECTED_MAP = mapNo; // the story panel shows the pages of this world
    SoundsMap::current().loadStoryMusic(mapNo);
    savedState.change().isTutorialCheckDue = true;
    dispatcher.send(OpenPanelEvent::STORY_PANEL, {.initObj = {.callBack = open, .newPage = page}});
}

// Builds what needs no touch sheet. The background lies lowest; the world buttons join the content
// layer after the layer of the nodes and therefore lie above it. The helpers stay null until
// `start`.
Map::Map(int mapNo)
    : _mapNo(mapNo),
      _backgroundPicture(addChild(make<Image>(backgroundTexture(mapNo)))),
      _contentLayer(addChild(make<Container>())),
      _nodesLayer(_contentLayer->addChild(make<Container>()))
{
    TutorialsModel::registerOrigin("map", *this);
    createNodes();
    createWorldButtons();
    _character = std::make_unique<MapCharacter>(*_contentLayer, mapNo);
}

// Defined here, where the types of the helpers are complete, as `std::unique_ptr` needs for
// deleting them.
Map::~Map() = default;

void Map::dispose()
{
    // The helpers work on this map and its layers, so they must go before the children do. The
    // order is the reverse of their creation.
    _merchant.reset();
    _flow.reset();
    _rewards.reset();
    _camera.reset();
    _character.reset();
    Container::dispose();
}

void Map::createNodes()
{
    const LevelsModel& levels = LevelsModel::current();
    // Index 0 puts the gates behind all other nodes, which are appended at the end.
    for (const auto& [number, lock] : levels.locks())
        if (lock.map == _mapNo)
            _locks[number] = _nodesLayer->addChildAt(make<MapLock>(lock), 0);
    // A house entry with another `order` gets no node, so `node` and `poi` return null for its
    // number.
    for (const LevelVO* house : levels.pois())
        if (house->map == _mapNo && house->order == 1)
            _pois[house->number] = _nodesLayer->addChild(make<MapLevelPoi>(*house));
    for (const DecorVO& decor : levels.decorations()) {
        if (decor.map != _mapNo)
            continue;
        // An entry with zone 0 is no decoration but marks the place of the sign for more levels,
        // and only the first one counts. The sign stays hidden until `update` finds all levels
        // won.
        if (decor.zone != 0) {
            _decorations.push_back(_nodesLayer->addChild(make<MapDecor>(decor)));
        } else if (!_moreLevelsSign) {
            _moreLevelsSign = _contentLayer->addChild(make<MoreLevels>());
            _moreLevelsSign->setPosition(decor.pos);
            _moreLevelsSign->setVisible(false);
        }
    }
    for (const auto& [number, level] : levels.levels())
        if (level.map == _mapNo && level.mode == LevelVO::NORMAL_LEVEL)
            _levels[number] = _nodesLayer->addChild(make<MapLevel>(level));
    // Keyed by the number of the chest, which `update` and `chest` treat as the zone.
    for (const ChestVO& chest : levels.chests())
        if (chest.map == _mapNo)
            _chests[chest.chestNo] = _nodesLayer->addChild(make<MapChest>(chest));
}

void Map::createWorldButtons()
{
    if (_mapNo > 1)
        addWorldButton("previousMapButton", "changeMapButton", _mapNo - 1);
    if (_mapNo < UserModel::current().maxMap())
        addWorldButton("nextMapButton", "nextMapArrow", _mapNo + 1);
}

void Map::addWorldButton(const std::string& name, const std::string& texture, int mapNo)
{
    const Ref<Button> button =
        _contentLayer->addChild(Button::createButton(AssetsManager::current().getTexture(texture), [mapNo] {
            forgetLastPlayedLevel();
            openWorld(mapNo);
        }));
    button->name = name;
    LayoutManager::apply(button.get(), "MapScreen." + name + ".map" + std::to_string(_mapNo));
}

IMapControl* Map::node(int levelNo) const
{
    if (LevelsModel::isPoi(levelNo))
        return findNode(_pois, levelNo);
    return findNode(_levels, levelNo);
}

MapLevelPoi* Map::poi(int levelNo) const
{
    return findNode(_pois, levelNo);
}

MapChest* Map::chest(int zone) const
{
    return findNode(_chests, zone);
}

MapLock* Map::lock(int lockNo) const
{
    return findNode(_locks, lockNo);
}

MoreLevels* Map::moreLevelsSign() const
{
    return _moreLevelsSign && _moreLevelsSign->isVisible() ? _moreLevelsSign.get() : nullptr;
}

int Map::lastLevelNo() const
{
    return LevelsModel::current().getMaxLevelForMap(_mapNo);
}

// Must run before `update` and the event handlers, which use the helpers without checking for
// null. The zoom is left out of the first `update`, because the guide is placed from the updated
// state and the camera follows after that.
void Map::start(TouchSheet& sheet)
{
    _touchSheet = &sheet;
    _camera = std::make_unique<MapCamera>(*this);
    _rewards = std::make_unique<MapRewards>(*this);
    _flow = std::make_unique<MapFlow>(*this);
    _merchant = std::make_unique<MapMerchant>(*this);
    _character->isSpeechBlocked = [this] { return !canCharacterSpeak(); };
    listen(sheet, TouchSheet::Event::CHANGE, &Map::closeToolTips);
    EventSender& dispatcher = Context::dispatcher();
    listen(dispatcher, OpenPanelEvent::LEVEL_START_PANEL, &Map::onLevelPanelOpened);
    listen(dispatcher, OpenPanelEvent::POI_START_PANEL, &Map::onLevelPanelOpened);
    listen(dispatcher, OpenPanelEvent::POI_UNLOCK_PANEL, &Map::onLevelPanelOpened);
    listen(dispatcher, OpenPanelEvent::POI_COMPLETE_PANEL, &Map::onLevelPanelOpened);
    listen(dispatcher, ScreenEvent::CHANGE_SCREEN, &Map::onScreenChange);
    listen(dispatcher, UserEvent::FRIENDS_CHANGE, &Map::placeParcelsAndFriends);
    listen(dispatcher, MapEvent::CHECK_MAP_AVAILABLE, &Map::onCheckAvailable);
    listen(dispatcher, MapEvent::SET_FOCUS_AND_RUN_FUNCTION, &Map::onFocusRequest);
    listen(dispatcher, MapEvent::SET_FOCUS_AND_HIGHLIGHT, &Map::onHighlightRequest);
    listen(dispatcher, MapEvent::CHECK_AWARD_CHEST, &Map::openFullTreasureIfAny);

    // Compares and overwrites in one step: when world 2 follows world 1, `exchange` returns 1 and
    // stores 2, so `isNew` is true. Showing world 2 again gives false, unless
    // `forgetLastPlayedLevel` has reset the field in between.
    const bool isNew = std::exchange(savedState.change().lastShownMap, _mapNo) != _mapNo;
    update(false);
    placeCharacter();
    _camera->updateZoom();
    if (isNew)
        _flow->onWorldChanged();
}

void Map::closeToolTips()
{
    ToolTipManager::current().closeAllToolTips();
}

void Map::hide()
{
    _camera->savePosition();
    _rewards->landFlyingCoins();
    _character->clear();
    DialoguesModel::current().discardDialogue();
}

void Map::onResize()
{
    // `_flow` is null until `start`, while the guide exists from the constructor on.
    if (_flow)
        _flow->onResize();
    _character->onMapMoved();
    if (!isHighlightingLevels())
        return;
    // The highlight is made again for the new size. A pending one is cancelled, a shown one is
    // disposed without fading, and the new one appears at once, even if the first was still
    // waiting for its delay.
    cancelLater(&Map::showHighlighting);
    if (_levelsHighlighting)
        _levelsHighlighting->dispose();
    std::vector<int> lit = _highlightedLevels;
    _camera->focus(lit, false);
    showHighlighting(lit);
}

/// After the player's very first victory the guide starts at level 1, so that the player sees him fly to the next
/// level.
void Map::placeCharacter()
{
    if (AutoPopController::current().isFirstVictoryEver())
        return _character->toControl(node(1));
    // The house is asked first because `onScreenChange` also sets `lastPlayedLevel` when a house
    // is begun. A number from another world finds no node, and the guide then goes to his next
    // level.
    const int chosen = savedState->lastPlayedPoi > 0 ? savedState->lastPlayedPoi : savedState->lastPlayedLevel;
    const IMapControl* place = node(chosen);
    _character->toControl(place ? place : _flow->getNextLevelForCharacter(), false, true);
}

void Map::update(bool makeZoom, bool tweenedZoom)
{
    // The order matters. Decorations and houses depend on the gates, `chooseCurrentLevel` adjusts
    // the highest level after the levels have updated themselves, and the placement of parcels and
    // friends counts only nodes that are visible by then.
    updateGates();
    for (const auto& [zone, chest] : _chests)
        chest->update(_rewards->chestKeysNotLandedYet(zone));
    for (const Ref<MapDecor>& decor : _decorations) {
        // A zone lies behind the gate with the number one lower, so zone 5 asks gate 4. If that
        // gate is not on this map, the user model answers instead.
        const int gateNo = decor->zone() - 1;
        const MapLock* gate = lock(gateNo); // null for the first zone of a world
        decor->update(gate ? gate->isOpened() : UserModel::current().isLockOpened(gateNo));
    }
    for (const auto& [number, level] : _levels)
        level->update();
    updatePois();
    chooseCurrentLevel();
    _merchant->update();
    placeParcelsAndFriends();
    if (_moreLevelsSign)
        _moreLevelsSign->setVisible(areAllLevelsWon());
    if (makeZoom)
        _camera->updateZoom(tweenedZoom);
}

/// Finds positions for the merchant's parcels with their timers and for friends. They should cover nothing else, nor
/// the arrow that will appear. Friends are shown to players who are signed in: each friend at his highest level, but
/// none beyond the player's next level.
void Map::placeParcelsAndFriends()
{
    // Starts empty on each call. The order below decides who gives way to whom, because each
    // placement can only consider the areas added before it.
    _occupiedAreas = std::make_unique<OccupiedAreas>(localBounds());
    for (const Ref<DisplayObject>& child : _nodesLayer->children())
        if (const auto* node = dynamic_cast<const IMapControl*>(child.get()); node && node->isVisible())
            node->addOccupiedAreas(*_occupiedAreas);
    for (const Rect& way : OccupiedAreas::worldButtonAreas(_mapNo))
        _occupiedAreas->add(way, 3 * OccupiedAreas::TEXT_OVERLAP_WEIGHT); // these buttons lie above everything else
    // The guide would hide parcels and friends behind him.
    if (const IMapControl* place = _flow->getNextLevelForCharacter())
        _occupiedAreas->add(_character->occupiedAreaAt(*place), OccupiedAreas::TEXT_OVERLAP_WEIGHT);
    _merchant->placeParcels(*_occupiedAreas);
    // Joins after the parcels are placed and before the time labels and friends, which have to
    // leave room for the arrow.
    if (const IMapControl* next = node(MapNextStep::nextLevelNo()))
        _occupiedAreas->add(_flow->arrowBoundsAt(*next), 1, next);
    _merchant->placeTimeLabels(*_occupiedAreas);
    const Value config = Context::config();
    // `area` is not a size but what remains of the limit for friends. It starts at 0 if the player
    // is not signed in or the config turns friends off.
    int area = Context::isFBConnected() && config["SHOW_MAP_FRIENDS"]
                   ? static_cast<int>(config["MOBILE_MAX_FRIENDS_SHOW"].integer())
                   : 0;
    // The levels run in ascending order and share one limit: with 5 left, a level that returns 2
    // leaves 3 for the next one. Levels beyond the player's next level are offered 0.
    for (const auto& [number, level] : _levels)
        area -= level->showFriends(number <= UserModel::current().nextLevel() ? area : 0, *_occupiedAreas);
}

/// Updates all gates and finds the current one, which is the next to open. A gate whose last keys are still flying
/// stays the current one until they have landed.
void Map::updateGates()
{
    // This is a reference into the saved state. The loop compares against the old number, so it
    // must not be written before the loop has ended.
    int& lockNo = savedState.change().lockNo;
    const bool hasKeysUnderWay = _rewards->hasPendingGateKey();
    bool areAllOpen = true;
    int next = 0;
    for (const auto& [number, lock] : _locks) {
        const bool isWaiting = hasKeysUnderWay && number == lockNo;
        lock->update(isWaiting);
        const bool isOpen = UserModel::current().isLockOpened(number) && !isWaiting;
        areAllOpen = areAllOpen && isOpen;
        if (next == 0 && (isWaiting || UserModel::current().isLockCurrent(number)))
            next = number;
    }
    // While the last key of gate 2 is flying, that gate is waiting, so `areAllOpen` is false and 2
    // stays current. Once the key has landed, gate 3 follows if the user model calls it current.
    // If a gate is closed but none qualifies, the old number stays. A world whose gates are all
    // open, or that has none, gets 0.
    lockNo = areAllOpen ? 0 : next != 0 ? next : lockNo;
    _currentLock = lock(lockNo);
}

void Map::updatePois()
{
    for (const auto& [number, house] : _pois)
        house->update(_currentLock ? _currentLock->levelNo() : 0, !_rewards->hasItemsToFly());
}

int Map::highestVisibleLevel() const
{
    // A world that the player has left behind stops at its own last level: a next level of 45 in a
    // world that ends at 30 gives 30.
    return std::min(UserModel::current().nextLevel(), lastLevelNo());
}

/// The current level is the highest one, or an older one that the player has played again since the highest was
/// reached. The highest level is hidden while a closed gate stands in front of it.
void Map::chooseCurrentLevel()
{
    const int highest = highestVisibleLevel();
    _currentLevel = findNode(_levels, highest);
    if (_currentLevel) {
        // Shown first and hidden again below if guarded, so that a level whose gate has opened
        // since the last update becomes visible.
        _currentLevel->setVisibleIfReleased(true);
        // In a world that the player has completed, the highest level is already finished and must
        // not be marked as the one to play.
        if (!UserModel::current().isLevelFinished(highest))
            _currentLevel->showCurrentLevel();
        const LockVO* guard = _currentLock ? LevelsModel::current().getLock(_currentLock->levelNo()) : nullptr;
        const bool isGuarded = guard && guard->maxLevel == highest;
        if (isGuarded)
            _currentLevel->setVisibleIfReleased(false);
        _currentLevel->enableForCharacter = !isGuarded;
    }
    // `onScreenChange` stored `maxLevel` when the game began. If level 12 was played while 20 was
    // the highest, and 20 still is, then 12 becomes current. If level 20 itself was won, the
    // highest is now 21, the numbers differ and 21 stays current.
    if (MapLevel* chosen = findNode(_levels, savedState->lastPlayedLevel); chosen && savedState->maxLevel == highest)
        _currentLevel = chosen;
}

/// The player has won the last released level, and it is the last one on this map.
bool Map::areAllLevelsWon() const
{
    const int completed = UserModel::current().maxCompletedLevel();
    // The second condition keeps the sign out of earlier worlds: with 60 released and completed, a
    // world that ends at 30 gives false.
    return completed >= UserModel::lastReleasedLevel() && completed == lastLevelNo();
}

void Map::onLevelPanelOpened()
{
    _flow->cancelFirstTimeTutorial();
    removeHighlighting();
}

/// Remembers the level or house that the player begins, because the guide waits there until the player returns. Opening
/// the panel of a level is not enough. A visit to a live event resets this, so the guide moves on to the next level.
void Map::onScreenChange(const ScreenEvent& event)
{
    if (event.screenName == ScreensMap::LIVE_OP_MAP_SCREEN)
        savedState.change().lastPlayedLevel = savedState.change().lastPlayedPoi = 0;
    if (event.screenName != ScreensMap::GAME_SCREEN)
        return;
    // Read only after the check of the screen, because other screens come with other data; the map
    // screen, for example, gets a `MapInit`.
    const auto [levelNo, mode] = event.initObj.as<GameInit>();
    if (mode == GameModel::EGL_MODE || mode == GameModel::LIVE_OP_MODE)
        return;
    SavedMapState& place = savedState.change();
    const bool isHouse = LevelsModel::isPoi(levelNo);
    place.maxLevel = highestVisibleLevel();
    place.lastPlayedPoi = isHouse ? levelNo : 0;
    // After a house, `chooseCurrentLevel` thus finds the highest level as the current one, while
    // `placeCharacter` still puts the guide at the house.
    place.lastPlayedLevel = isHouse ? place.maxLevel : levelNo;
}

void Map::onCheckAvailable()
{
    const bool hasEvents = AutoPopController::current().hasEvents();
    // Worked out from all three reasons each time, so that the end of one does not unlock the map
    // while another still lasts.
    setTouchable(!hasEvents && !_isTreasureOpening && !_camera->isMoving());
    if (!hasEvents) // otherwise the guide would stand still if what he waits for was cancelled
        _character->resumeAnimation();
}

void Map::onFocusRequest(const MapEvent::Focus& event)
{
    const int completed = UserModel::current().maxCompletedLevel();
    // Takes the level after the last completed one if it is on this map. With 30 completed in a
    // world that ends at 30, `node(31)` is null and the camera goes to 30.
    const double delay = _camera->focus(node(completed + 1) ? completed + 1 : completed);
    // The callback comes after 0.4 seconds if the camera can stay where it is, otherwise after 0.4
    // + 0.45 = 0.85 seconds.
    if (event.then)
        later(delay == 0 ? CALLBACK_DELAY_AFTER_CAMERA_FOCUS
                         : CALLBACK_DELAY_AFTER_CAMERA_FOCUS + LEVELS_HIGHLIGHT_DELAY,
              event.then);
}

void Map::onHighlightRequest(const MapEvent::Highlight& event)
{
    if (event.levelNos.empty())
        return Context::dispatcher().send(TutorialEvent::TRIGGER_TUTORIAL, {.trigger = "foundAllAvailableItems"});
    std::vector<int> here;
    for (const int levelNo : event.levelNos)
        if (node(levelNo))
            here.push_back(levelNo);
    if (here.empty())
        return;
    // Must come before the touch sheet is disabled, because it enables the sheet again.
    removeHighlighting();
    _flow->hideArrow();
    _touchSheet->enabled = false;
    // Kept so that `onResize` can rebuild the highlight, also while it is still pending.
    _highlightedLevels = here;
    const double delay = _camera->focus(here);
    later(LEVELS_HIGHLIGHT_DELAY + delay, &Map::showHighlighting, here);
}

// Expects only levels of this world, because null nodes are not filtered out here;
// `onHighlightRequest` has already dropped the others.
void Map::showHighlighting(const std::vector<int>& levelNos)
{
    std::vector<IMapControl*> nodes;
    for (const int levelNo : levelNos)
        nodes.push_back(node(levelNo));
    _levelsHighlighting = make<MapLevelsHighlighting>(nodes, [this] { removeHighlighting(); });
    // Goes into the parent of the touch sheet, so it lies above the sheet and does not move or
    // scale with the map.
    _touchSheet->parent()->addChild(_levelsHighlighting);
}

void Map::removeHighlighting()
{
    // Has to be read before the steps below clear the pending and the shown highlight. It keeps
    // the arrow from being restored when nothing was highlighted, for example when a level panel
    // opens on a normal map.
    const bool wasDark = isHighlightingLevels();
    cancelLater(&Map::showHighlighting);
    _touchSheet->enabled = true;
    // `exchange` empties the member at once, so the old highlight no longer counts as shown while
    // it fades out.
    if (_levelsHighlighting)
        DisplayUtil::fade(*std::exchange(_levelsHighlighting, nullptr));
    if (wasDark)
        later(ARROW_DELAY_AFTER_HIGHLIGHT, [this] { _flow->restoreArrow(); });
}

int Map::fullTreasureZone() const
{
    const TreasuresModel& treasures = TreasuresModel::current();
    // For a zone with a chest on this map, the chest itself decides whether it is due; for other
    // zones the model's level of the full treasure does. The result 0 means that no treasure is
    // due, so 0 cannot be a zone.
    for (const int zone : treasures.zonesWithFullTreasure())
        if (const MapChest* own = chest(zone); own ? own->shouldBeAwarded() : treasures.fullTreasureLevel(zone) != 0)
            return zone;
    return 0;
}

/// Waits until no levels are highlighted any more. Otherwise the highlight would remain behind the treasure's panel.
void Map::openFullTreasureIfAny()
{
    // Each run handles one treasure at most. The next MapEvent::CHECK_AWARD_CHEST starts another
    // run, until none is due and the flow is told that it can go on.
    _isTreasurePanelOpen = false;
    if (isHighlightingLevels()) {
        later(TREASURE_PANEL_DELAY, &Map::openFullTreasureIfAny);
        return;
    }
    if (!MapMerchantModel::current().areParcelsFalling())
        _camera->setFocusTo(true);
    const int due = fullTreasureZone();
    if (due == 0) {
        onCheckAvailable();
        return _flow->onTreasuresOpened();
    }
    const MapChest* chest = this->chest(due);
    // Asked before `zoomMap` starts to move the camera, as the answer would change with its
    // position.
    const bool hasToMove = chest && _touchSheet->haveToMove(chest->pos());
    if (chest)
        _camera->zoomMap(chest->pos(), true);
    // Set before `onCheckAvailable`, which then blocks touches on the map until `openTreasure`
    // gets its turn.
    _isTreasureOpening = true;
    onCheckAvailable();
    later(hasToMove ? TREASURE_PANEL_DELAY : 0.01, &Map::openTreasure);
}

/// Opens the panel of the full treasure when no other panel is open or due. Does nothing if the player has left the map
/// by then.
void Map::openTreasure()
{
    AutoPopController::current().showWhenIdle([map = Weak(this)] {
        if (!map)
            return;
        map->_isTreasureOpening = false;
        map->onCheckAvailable();
        // Looked up again, because the treasure may no longer be due after the wait for other
        // panels.
        const int due = map->fullTreasureZone();
        if (due == 0)
            return;
        // Keeps the guide silent until the next `openFullTreasureIfAny` resets it.
        map->_isTreasurePanelOpen = true;
        Context::dispatcher().send(
            OpenPanelEvent::TREASURE_REWARD_PANEL,
            {.initObj = {.zone = due, .chestLevel = TreasuresModel::current().fullTreasureLevel(due)}});
    });
}

/// The guide is visible, and neither a panel nor a movement of the camera is about to hide him.
bool Map::canCharacterSpeak() const
{
    constexpr Point GUIDE_CENTER_OFFSET{0, -50};
    if (_flow->isBusy() || _camera->isMoving() || _isTreasurePanelOpen || _rewards->areCoinsFlying() ||
        isHighlightingLevels() || !_character->view())
        return false;
    const Point place = _character->view()->toGlobal(GUIDE_CENTER_OFFSET);
    // Tests a point 50 above the guide's origin. If the topmost object there does not belong to
    // this map, something such as a panel covers him. A point outside the stage gives null, so he
    // stays silent while he is out of view.
    const DisplayObject* seen = AlignUtil::stageRect().contains(place) ? Context::stage().hitTest(place) : nullptr;
    return seen && seen->isDescendantOf(*this);
}
