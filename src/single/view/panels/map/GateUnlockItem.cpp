/*
 * Shows one key of a gate in two states, which setSolved switches between: solved with a mark, or
 * unsolved with a button. While unsolved, a touch on the background does the same as the button.
 */
#include "view/panels/map/GateUnlockItem.h"

#include "managers/AssetsManager.h"
#include "ui/LayoutParts.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"

GateUnlockItem::GateUnlockItem(int keyNo, std::function<void(int keyNo)> onFind)
{
    const auto find = [onFind = std::move(onFind), keyNo] { onFind(keyNo); };
    const LayoutParts parts(*this, "UnlockItem");
    _background = parts.image("support", "panels/itemsSupport");
    DisplayUtil::addTouchAction(*_background, {.onRelease = [find](Point) { find(); }});
    _icon = addChild(make<KeyIcon>(parts.key("icon"), "items/key" + std::to_string(keyNo)));
    _foundMark = addChild(AssetsManager::current().createClipOrEmpty("GateItemMark", "Common"));
    _foundMark->setLooping(false);
    LayoutManager::apply(_foundMark.get(), parts.key("foundMark"));
    _findButton = parts.button("findButton", "panels/poiFindButton", "", find);
    // The position of the item thus means its middle, which lets the panel move several keys to
    // one common point.
    const Point middle = _background->bounds().center();
    setPivot(middle.x, middle.y);
}

void GateUnlockItem::setSolved(bool isSolved)
{
    _isKeyWon = isSolved;
    _icon->setWon(isSolved);
    _foundMark->setVisible(isSolved);
    // The last frame holds the finished mark; chargeMark goes back to frame 1 for the animation.
    _foundMark->jumpAndStop(_foundMark->frameCount());
    _findButton->setVisible(!isSolved);
    _background->setTouchable(!isSolved);
}
