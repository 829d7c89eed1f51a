#include "view/liveops/LiveOpsMapLevelCart.h"

#include "tween/Tween.h"
#include "utils/AlignUtil.h"

#include <algorithm>

namespace {

constexpr int CHEST_FRAME_ON_CART = 3; // the frame of the chest's clip that fits on the cart

/// Where a level's cart stands, in pixels of the map's background. Carts that are farther away are smaller.
struct RailPosition {
    double x, y, scale;
};
// The first position is in front, where the next level stands.
constexpr RailPosition LEVEL_POSITIONS_ON_RAIL[] = {{560, 1580, 1}, {740, 1490, 0.35}, {835, 1450, 0.12}};
constexpr RailPosition WAITING_LEVEL_POSITION{850, 1400, 0.2}, PASSED_LEVEL_POSITION{249, 2190, 1.5};
constexpr double LEVEL_MOVE_TIME = 0.4;

} // namespace

LiveOpsMapLevelCart::LiveOpsMapLevelCart(const LiveOpLevelVO& level, int stagePlace, const std::string& category,
                                         bool isMirrored)
    : LiveOpsMapLevel(level, stagePlace, category,
                      {.layout = "LiveOpsMapLevelCart",
                       .textures = {category + "LevelButtonPassedCart", category + "LevelButtonCurrentCart",
                                    category + "LevelButtonCurrentCart"},
                       .scale = 1,
                       .chestScale = 1,
                       .hitAreaName = "liveOpsMapLevelCart",
                       .hitAreaScale = 0,
                       .isGreyWhenClosed = false}),
      _isMirrored(isMirrored)
{
    if (chest)
        chest->jumpAndStop(CHEST_FRAME_ON_CART);
    movePos(stagePlace, true);
    LiveOpsMapLevelCart::setState(CLOSED);
}

void LiveOpsMapLevelCart::setState(State state)
{
    LiveOpsMapLevel::setState(state);
    if (!_isMirrored)
        return;
    const double right = number->x() + number->width();
    number->setScaleX(-1);
    number->setX(right);
}

void LiveOpsMapLevelCart::movePos(int slot, bool immediately)
{
    const bool isWaiting = slot > static_cast<int>(std::size(LEVEL_POSITIONS_ON_RAIL)), isGone = slot < 0;
    const RailPosition& to = isWaiting  ? WAITING_LEVEL_POSITION
                             : slot < 1 ? PASSED_LEVEL_POSITION
                                        : LEVEL_POSITIONS_ON_RAIL[slot - 1];
    setTouchable(!isWaiting && !isGone);
    tween(*this, immediately || isWaiting ? 0 : LEVEL_MOVE_TIME,
          {.x = to.x, .y = to.y, .scale = to.scale, .alpha = isWaiting || isGone ? 0.0 : 1.0});
}

/// Converts a position from the layer of the levels to the map's content, in which rewards fly.
Point LiveOpsMapLevelCart::toMapPosition(Point place) const
{
    return parent() && parent()->parent() ? AlignUtil::localToLocal(parent(), parent()->parent(), place) : place;
}

Point LiveOpsMapLevelCart::fixedPos() const
{
    return toMapPosition(bounds().center());
}

/// Rewards land in front of the cart, but above the display of the remaining time.
Point LiveOpsMapLevelCart::flyingItemDestination(double) const
{
    constexpr double TIME_DISPLAY_HEIGHT = 125;
    const Point lowest = matrix() * fromGlobal({0, AlignUtil::STAGE_HEIGHT - TIME_DISPLAY_HEIGHT});
    return toMapPosition({x(), std::min(y() + button->height() * scaleY() / 2, lowest.y)});
}
