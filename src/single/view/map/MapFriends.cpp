#include "view/map/MapFriends.h"

#include "managers/ToolTipManager.h"
#include "model/FriendsModel.h"
#include "tween/Tween.h"
#include "utils/ArrayUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "view/map/OccupiedAreas.h"

#include <limits>

namespace {

constexpr double FRIEND_SPACING = 5; // how far each friend is visible behind the one in front of him
constexpr double FRIENDS_SPREAD_TIME = 0.7;

} // namespace

MapFriends::MapFriends()
{
    const auto onTap = [this](Point) { toggleFriendsSpread(); };
    DisplayUtil::addTouchAction(*this, {.onRelease = onTap, .onReleaseOutSide = onTap});
}

int MapFriends::show(int levelNo, int most, bool isCurrent, OccupiedAreas& areas)
{
    for (const Ref<MapFriend>& one : std::exchange(_friends, {}))
        one->dispose();
    _isAtCurrentLevel = isCurrent;
    _areFriendsSpread = false;
    if (most <= 0)
        return 0;
    std::vector<const FriendVO*> friends = ArrayUtil::shuffle(FriendsModel::current().getLevelFriends(levelNo));
    friends.resize(std::min({friends.size(), MAX_LEVEL_FRIENDS, static_cast<size_t>(most)}));
    const Point place = friends.empty() ? Point() : findFreePosition(areas);
    for (const FriendVO* one : friends) {
        const Ref<MapFriend> avatar = addChildAt(make<MapFriend>(one), 0);
        avatar->targetPos = place + Point{FRIEND_SPACING * static_cast<double>(_friends.size()), 0};
        avatar->setPosition(avatar->targetPos);
        _friends.push_back(avatar);
    }
    updateFrontFriends();
    return static_cast<int>(_friends.size());
}

/// Returns the default position, or another one where the friend covers less. No other level may lie below the tip of
/// his picture, so that it is clear to which level he belongs.
Point MapFriends::findFreePosition(OccupiedAreas& areas) const
{
    constexpr Rect FRIEND_PICTURE_AREA{4, 4, 112, 76};     // the picture of a friend, with the heart at its right side
    constexpr Rect FRIEND_PICTURE_TIP_AREA{1, 51, 90, 90}; // the area around the tip of the picture
    constexpr double DISTANCE_PENALTY = 0.004, MIN_Y = -144, MAX_Y = 36, Y_STEP = 18, X_STEP = 41;
    const Point beside = LayoutManager::askPoint("MapLevel.friend"),
                usual = _isAtCurrentLevel ? beside : LayoutManager::askPoint("MapLevel.myself");
    const Matrix toMap = parent()->matrix();
    const auto roomAt = [&toMap](const Rect& part, Point corner) {
        return toMap.boundsOf({corner.x + part.x, corner.y + part.y, part.width, part.height});
    };
    std::vector<Point> corners{usual};
    for (double y = MIN_Y; y <= MAX_Y; y += Y_STEP)
        for (double x = beside.x; x >= -FRIEND_PICTURE_AREA.right() - beside.x; x -= X_STEP)
            corners.push_back({x, y});
    Point place;
    double least = std::numeric_limits<double>::max();
    for (const Point corner : corners) {
        const double odd = DISTANCE_PENALTY * (corner + FRIEND_PICTURE_TIP_AREA.center()).length();
        if (odd >= least)
            continue;
        const double all = odd + areas.overlapPenaltyAt(roomAt(FRIEND_PICTURE_AREA, corner)) +
                           areas.overlapPenaltyAt(roomAt(FRIEND_PICTURE_TIP_AREA, corner), parent());
        if (all < least) {
            least = all;
            place = corner;
        }
    }
    areas.add(roomAt(FRIEND_PICTURE_AREA, place));
    return place;
}

void MapFriends::updateFrontFriends()
{
    for (const Ref<MapFriend>& one : _friends)
        one->setInFront(_areFriendsSpread || one == _friends.front());
}

void MapFriends::toggleFriendsSpread()
{
    if (_friends.empty())
        return;
    ToolTipManager::current().closeAllToolTips();
    _areFriendsSpread = !_areFriendsSpread;
    if (Container& level = *parent(); _areFriendsSpread)
        level.parent()->moveToTop(level); // otherwise its neighbours would cover the friends
    updateFrontFriends();
    const double shift = _areFriendsSpread ? LayoutManager::ask("MapFriend.shift").number() : 0;
    int step = _isAtCurrentLevel ? 1 : 0;
    for (const Ref<MapFriend>& one : _friends)
        tween(*one, FRIENDS_SPREAD_TIME, {.x = one->targetPos.x + shift * step++}, Ease::cubicIn);
}
