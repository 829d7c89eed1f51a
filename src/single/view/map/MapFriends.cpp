#include "view/map/MapFriends.h"

#include "managers/ToolTipManager.h"
#include "model/FriendsModel.h"
#include "tween/Tween.h"
#include "utils/ArrayUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "view/map/MapRooms.h"

#include <array>

namespace {

constexpr double OVERLAP = 5; // by which the next one looks out behind the one before
constexpr double SPREAD_TIME = 0.7;

} // namespace

MapFriends::MapFriends()
{
    const auto onTap = [this](Point) { toggle(); };
    DisplayUtil::addTouchAction(*this, {.onRelease = onTap, .onReleaseOutSide = onTap});
}

int MapFriends::show(int levelNo, int most, bool isCurrent, const std::vector<Taken>& taken)
{
    for (const Ref<MapFriend>& one : std::exchange(_friends, {}))
        one->dispose();
    _isCurrent = isCurrent;
    _areSpread = false;
    if (most <= 0)
        return 0;
    std::vector<const FriendVO*> friends = ArrayUtil::shuffle(FriendsModel::current().getLevelFriends(levelNo));
    friends.resize(std::min({friends.size(), MAX_LEVEL_FRIENDS, static_cast<size_t>(most)}));
    const Point place = freePlace(taken);
    for (const FriendVO* one : friends) {
        const Ref<MapFriend> avatar = addChildAt(make<MapFriend>(one), 0);
        avatar->targetPos = place + Point{OVERLAP * static_cast<double>(_friends.size()), 0};
        avatar->setPosition(avatar->targetPos);
        _friends.push_back(avatar);
    }
    takeTaps();
    return static_cast<int>(_friends.size());
}

/// At the right; above, lower or at the left if clearly more can be seen there.
Point MapFriends::freePlace(const std::vector<Taken>& taken) const
{
    constexpr Point SIZE{92, 100};
    constexpr double HIGHER = 60, HEART = 30; // which hangs at a friend's right side
    constexpr double ODD = 0.15; // so much may be hidden before he stands elsewhere, and twice that for both
    const Point above = LayoutManager::askPoint("MapLevel.myself"), beside = LayoutManager::askPoint("MapLevel.friend");
    const Point usual = _isCurrent ? beside : above;
    const auto atLeft = [](Point place) { return Point{-place.x - SIZE.x - HEART, place.y}; };
    const Point higher{0, -HIGHER};
    const std::array<std::pair<Point, double>, 9> places{{{usual, 0},
                                                          {{-SIZE.x / 2, usual.y - HIGHER}, ODD},
                                                          {atLeft(usual), ODD},
                                                          {beside, ODD},
                                                          {atLeft(beside), ODD},
                                                          {beside - higher, 2 * ODD},
                                                          {atLeft(beside) - higher, 2 * ODD},
                                                          {beside + higher, 2 * ODD},
                                                          {atLeft(beside) + higher, 2 * ODD}}};
    const auto hidden = [&](const auto& choice) {
        const Rect room{choice.first.x, choice.first.y, SIZE.x + HEART, SIZE.y};
        double sum = 0;
        for (const Taken& other : taken)
            sum += other.weight * intersect(room, other.room).area();
        return sum / room.area() + choice.second;
    };
    return std::ranges::min(places, {}, hidden).first;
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
