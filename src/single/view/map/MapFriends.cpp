#include "view/map/MapFriends.h"

#include "managers/ToolTipManager.h"
#include "model/FriendsModel.h"
#include "tween/Tween.h"
#include "utils/ArrayUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"

namespace {

constexpr double OVERLAP = 5; // by which the next one looks out behind the one before
constexpr double SPREAD_TIME = 0.7;

} // namespace

MapFriends::MapFriends()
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
    const Point place = LayoutManager::askPoint(isCurrent ? "MapLevel.friend" : "MapLevel.myself");
    for (const FriendVO* one : friends) {
        const Ref<MapFriend> avatar = addChildAt(make<MapFriend>(one), 0);
        avatar->targetPos = place + Point{OVERLAP * static_cast<double>(_friends.size()), 0};
        avatar->setPosition(avatar->targetPos);
        _friends.push_back(avatar);
    }
    return static_cast<int>(_friends.size());
}

void MapFriends::toggle()
{
    if (_friends.empty())
        return;
    ToolTipManager::current().closeAllToolTips();
    _areSpread = !_areSpread;
    const double shift = _areSpread ? LayoutManager::ask("MapFriend.shift").number() : 0;
    int step = _isCurrent ? 1 : 0;
    for (const Ref<MapFriend>& one : _friends)
        tween(*one, SPREAD_TIME, {.x = one->targetPos.x + shift * step++}, Ease::cubicIn);
}
