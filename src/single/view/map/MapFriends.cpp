#include "view/map/MapFriends.h"

#include "managers/ToolTipManager.h"
#include "model/FriendsModel.h"
#include "tween/Tween.h"
#include "utils/ArrayUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "view/map/MapRooms.h"

namespace {

constexpr double OVERLAP = 5; // by which the next one looks out behind the one before
constexpr double SPREAD_TIME = 0.7;

} // namespace

MapFriends::MapFriends(std::vector<Rect> taken) : _taken(std::move(taken))
{
    const auto onTap = [this](Point) { toggle(); };
    DisplayUtil::addTouchAction(*this, {.onRelease = onTap, .onReleaseOutSide = onTap});
}

int MapFriends::show(int levelNo, int most, bool isCurrent)
{
    for (const Ref<MapFriend>& one : std::exchange(_friends, {}))
        one->dispose();
    _isCurrent = isCurrent;
    _areSpread = false;
    if (most <= 0)
        return 0;
    std::vector<const FriendVO*> friends = ArrayUtil::shuffle(FriendsModel::current().getLevelFriends(levelNo));
    friends.resize(std::min({friends.size(), MAX_LEVEL_FRIENDS, static_cast<size_t>(most)}));
    const Point place = freePlace();
    for (const FriendVO* one : friends) {
        const Ref<MapFriend> avatar = addChildAt(make<MapFriend>(one), 0);
        avatar->targetPos = place + Point{OVERLAP * static_cast<double>(_friends.size()), 0};
        avatar->setPosition(avatar->targetPos);
        _friends.push_back(avatar);
    }
    takeTaps();
    return static_cast<int>(_friends.size());
}

/// At the right; above or at the left if more can be seen there.
Point MapFriends::freePlace() const
{
    constexpr Point SIZE{92, 100};
    constexpr double HIGHER = 60, HEART = 30; // which hangs at a friend's right side
    constexpr Rect ARROW{-46, -200, 92, 150}; // that points at what comes next
    const Point usual = LayoutManager::askPoint(_isCurrent ? "MapLevel.friend" : "MapLevel.myself");
    const double left = -usual.x - SIZE.x - HEART, above = usual.y - HIGHER;
    const auto hidden = [&](Point place) {
        const Rect room{place.x, place.y, SIZE.x + HEART, SIZE.y};
        return MapRooms::hiddenBy(room, _taken) + (_isCurrent ? intersect(room, ARROW).area() : 0);
    };
    return std::ranges::min(std::initializer_list<Point>{usual, {-SIZE.x / 2, above}, {left, usual.y}, {left, above}},
                            {}, hidden);
}

/// Whoever looks out behind another one is not meant.
void MapFriends::takeTaps()
{
    for (const Ref<MapFriend>& one : _friends)
        one->setTouchable(_areSpread || one == _friends.front());
}

void MapFriends::toggle()
{
    if (_friends.empty())
        return;
    ToolTipManager::current().closeAllToolTips();
    _areSpread = !_areSpread;
    takeTaps();
    const double shift = _areSpread ? LayoutManager::ask("MapFriend.shift").number() : 0;
    int step = _isCurrent ? 1 : 0;
    for (const Ref<MapFriend>& one : _friends)
        tween(*one, SPREAD_TIME, {.x = one->targetPos.x + shift * step++}, Ease::cubicIn);
}
