#include "view/map/MapMerchant.h"

#include "controller/AutoPopController.h"
#include "events/LiveOpsEvent.h"
#include "events/MerchantEvent.h"
#include "model/MapMerchantModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "tween/Tween.h"
#include "view/components/MerchantGift.h"
#include "view/map/Map.h"
#include "view/map/MapCamera.h"
#include "view/map/MapFlow.h"
#include "view/map/MapLevel.h"
#include "view/map/MapLevelPoi.h"
#include "view/map/OccupiedAreas.h"

namespace {

constexpr double PARCEL_SCALE = 0.8;
constexpr double PARCEL_FADE_IN_TIME = 0.3;

/// Converts from a parcel's coordinates to those of the map. `place` is relative to the level.
Matrix parcelMatrixAt(const MapLevel& level, Point place)
{
    return level.matrix() * Matrix{.a = PARCEL_SCALE, .d = PARCEL_SCALE, .tx = place.x, .ty = place.y};
}

} // namespace

MapMerchant::MapMerchant(Map& map) : _map(map)
{
    EventSender& dispatcher = Context::dispatcher();
    listen(dispatcher, MerchantEvent::ACCEPT_MERCHANT, &MapMerchant::onMerchantAccepted);
    listen(dispatcher, MerchantEvent::FAIL_MERCHANT, &MapMerchant::updateMap);
    listen(dispatcher, MerchantEvent::REWARD_ANIMATION, &MapMerchant::onRewardAnimation);
    listen(dispatcher, LiveOpsEvent::UPDATE_TIME, &MapMerchant::onTimerUpdate);
}

MapMerchant::~MapMerchant() = default;

/// The number of the parcel that is shown at the level, or 0. Parcels appear after the merchant has introduced himself.
/// A parcel that was won stays until it is opened.
int MapMerchant::parcelNumber(int levelNo) const
{
    const MapMerchantModel& merchant = MapMerchantModel::current();
    if (MapMerchantModel::checkTestLevel(levelNo))
        return 1;
    const bool isAhead = levelNo >= UserModel::current().nextLevel();
    if ((levelNo == merchant.unopenedParcelLevel() && levelNo != _openingParcelLevelNo) ||
        (isAhead && !merchant.willStartMerchantPanel() && merchant.canShowTime() &&
         merchant.shouldShowDisabled(levelNo)))
        return merchant.isLevelHasReward(levelNo);
    return 0;
}

void MapMerchant::update()
{
    for (const auto& [number, level] : _map.levels()) {
        const int parcel = parcelNumber(number);
        if (parcel == 0)
            removeParcel(number);
        else
            addParcel(*level, parcel);
    }
    _wasMapUpdated = true;
}

void MapMerchant::placeParcels(OccupiedAreas& areas)
{
    for (const auto& [levelNo, gift] : _parcels)
        if (!_parcelPositions.contains(levelNo)) {
            _parcelPositions[levelNo] = findParcelPosition(levelNo, areas);
            gift->setOffsetFromLevel(_parcelPositions[levelNo]);
        }
    for (const auto& [levelNo, gift] : _parcels)
        areas.add(parcelMatrix(levelNo).boundsOf(gift->boxBounds()), 1, gift.get());
}

/// Returns the default position, because that is always on solid ground, unless the parcel would cover too much there
/// or its level would cover too much of it. Then it looks nearby for a better position that is still closest to the
/// parcel's own level, and not where the guide will stand.
Point MapMerchant::findParcelPosition(int levelNo, OccupiedAreas areas) const
{
    constexpr double MAX_OVERLAP_WITH_OBJECTS = 0.2, MAX_OVERLAP_WITH_OWN_LEVEL = 0.4, PARCEL_SEARCH_STEP = 8,
                     MAX_DISTANCE = 64, DISTANCE_DIVISOR = 120, MARGIN = 12;
    const MapLevel& level = *_map.levels().at(levelNo);
    const Point usual = level.prizePos();
    const auto roomAt = [&, box = _parcels.at(levelNo)->boxBounds()](Point place) {
        return parcelMatrixAt(level, place).boundsOf(box);
    };
    const auto isBeside = [&](const Rect& area) {
        const Rect near{area.x - MARGIN, area.y - MARGIN, area.width + 2 * MARGIN, area.height + 2 * MARGIN};
        const double away = (area.center() - level.position()).length();
        return std::ranges::none_of(_map.levels(), [&](const auto& other) {
            const Point middle = other.second->position();
            return other.second.get() != &level && other.second->isVisible() &&
                   (near.contains(middle) || (area.center() - middle).length() <= away);
        });
    };
    const Rect own = roomAt(usual);
    if (areas.overlapPenaltyAt(own, &level) <= MAX_OVERLAP_WITH_OBJECTS &&
        intersect(own, level.visibleBounds()).area() <= MAX_OVERLAP_WITH_OWN_LEVEL * own.area())
        return usual;
    for (const int near : {levelNo - 1, levelNo})
        if (const IMapControl* place = _map.node(near))
            areas.add(_map.character().occupiedAreaAt(*place), OccupiedAreas::TEXT_OVERLAP_WEIGHT);
    Point best = usual;
    double least = areas.overlapPenaltyAt(roomAt(usual));
    for (double x = -MAX_DISTANCE; x <= MAX_DISTANCE; x += PARCEL_SEARCH_STEP)
        for (double y = -MAX_DISTANCE; y <= MAX_DISTANCE; y += PARCEL_SEARCH_STEP) {
            const Rect area = roomAt(usual + Point{x, y});
            const double all = areas.overlapPenaltyAt(area) + Point{x, y}.length() / DISTANCE_DIVISOR;
            if (all >= least || !isBeside(area))
                continue;
            least = all;
            best = usual + Point{x, y};
        }
    return best;
}

void MapMerchant::placeTimeLabels(OccupiedAreas& areas) const
{
    for (const auto& [levelNo, gift] : _parcels)
        gift->positionTimeLabel(areas, parcelMatrix(levelNo));
}

/// Where the parcel stands on the map, or will stand if it is still falling.
Matrix MapMerchant::parcelMatrix(int levelNo) const
{
    return parcelMatrixAt(*_map.levels().at(levelNo), _parcelPositions.at(levelNo));
}

void MapMerchant::addParcel(MapLevel& level, int parcel)
{
    const int levelNo = level.levelNo(), next = UserModel::current().nextLevel();
    const bool canBePlayed = levelNo <= next && level.isVisible(); // false for a level that is hidden behind a gate
    if (!canBePlayed) {
        level.setVisibleIfReleased(true);
        level.disableLevel();
        level.enableForCharacter = false;
    }
    Ref<MerchantGift>& gift = _parcels[levelNo];
    if (!gift) {
        gift = level.addChildAt(make<MerchantGift>(parcel, levelNo), 0);
        gift->setScale(PARCEL_SCALE);
        if (_wasMapUpdated)
            tweenFrom(*gift, PARCEL_FADE_IN_TIME, {.alpha = 0});
    }
    gift->setOpensPanelOnLevelTap(!canBePlayed);
    if (!MapMerchantModel::current().canShowTime())
        gift->removeTimer();
}

void MapMerchant::removeParcel(int levelNo)
{
    if (const auto gift = _parcels.extract(levelNo))
        gift.mapped()->dispose();
    _parcelPositions.erase(levelNo);
}

/// Updates the whole map, because levels that were grey and visible for their parcels may look different now.
void MapMerchant::updateMap()
{
    _map.update(false);
}

/// Shows where the first parcel falls, and then the next level, unless the player has moved the map by then. A low
/// screen may have no room for both the parcel and the level.
void MapMerchant::onMerchantAccepted()
{
    updateMap();
    for (const auto& [levelNo, gift] : _parcels)
        gift->setVisible(false); // shown again when the parcel begins to fall
    const auto first = [this] {
        return _parcels.empty() ? std::vector<Rect>() : std::vector{_parcels.begin()->second->bounds(_map.layer())};
    };
    _map.camera().moveIntoView(first());
    const auto middle = [this] { return _map.sheet().getMapPos().center; };
    AutoPopController::current().delayIdleQueue(MapMerchantModel::PARCELS_FALL_SECONDS);
    later(MapMerchantModel::PARCELS_FALL_SECONDS, [this, first, middle, before = middle()] {
        if (!_map.sheet().wasMovedByPlayer() || middle() == before)
            _map.flow().focusNextLevel(first());
    });
}

void MapMerchant::onTimerUpdate()
{
    for (const auto& [levelNo, gift] : _parcels)
        if (parcelNumber(levelNo) == 0)
            return updateMap();
}

void MapMerchant::onRewardAnimation(const MerchantEvent& event)
{
    if (_parcels.contains(event.levelNo))
        later(Context::config()["MERCHANT_REWARD_BOX_TO_FLY_DELAY"].number(), &MapMerchant::moveParcelToPanel,
              event.levelNo);
}

void MapMerchant::moveParcelToPanel(int levelNo)
{
    const auto gift = _parcels.find(levelNo);
    if (gift == _parcels.end())
        return;
    const auto corner = gift->second->getGlobalPos(), farCorner = gift->second->getGlobalSize();
    const int index = gift->second->index();
    _openingParcelLevelNo = levelNo;
    removeParcel(levelNo);
    if (corner && farCorner)
        Context::dispatcher().send(MerchantEvent::REWARD_ANIMATION_POS,
                                   {.pos = *corner, .size = *farCorner, .index = index});
}
