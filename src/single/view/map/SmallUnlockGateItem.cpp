/*
 * Chooses the key's picture by its number and puts a yellow glow around it until the key is
 * solved.
 */
#include "view/map/SmallUnlockGateItem.h"

#include "display/GlowFilter.h"

SmallUnlockGateItem::SmallUnlockGateItem(int keyNo)
    : KeyIcon("SmallUnlockGateItem.icon", "items/key" + std::to_string(keyNo)), _keyNo(keyNo)
{
}

void SmallUnlockGateItem::setSolved(bool isSolved)
{
    constexpr Color YELLOW = 0xffff11;
    setWon(isSolved);
    setFilter(isSolved ? nullptr : make<GlowFilter>(YELLOW, 1, 4, 2));
}
