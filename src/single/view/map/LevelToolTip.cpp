/*
 * Builds the contents of a level's tooltip when it comes onto the stage and disposes them when it
 * leaves. `createChildren` adds the plate first, then the board, the scores and the items, so
 * later parts lie above earlier ones. The tip is aimed by a delayed call after that.
 */
#include "view/map/LevelToolTip.h"

#include "display/Stage.h"
#include "managers/AssetsManager.h"
#include "model/FriendsModel.h"
#include "model/LevelsModel.h"
#include "services/Context.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/LayoutManager.h"
#include "view/components/LevelFriend.h"
#include "view/components/SmallPossibleItem.h"
#include "view/game/LevelTooltipFrame.h"

LevelToolTip::LevelToolTip(int levelNo, const DisplayObject& level) : _levelNo(levelNo), _levelView(&level)
{
    name = "levelToolTip";
    listen(*this, DisplayEvent::ADDED_TO_STAGE, &LevelToolTip::createChildren);
    listen(*this, DisplayEvent::REMOVED_FROM_STAGE, &LevelToolTip::clear);
}

void LevelToolTip::createChildren()
{
    // Starting empty keeps a repeated ADDED_TO_STAGE from doubling the parts. For an unknown level
    // the tooltip then stays empty.
    clear();
    const LevelVO* level = LevelsModel::current().getLevel(_levelNo);
    if (!level)
        return;
    const LayoutParts parts(*this, "LevelToolTip");
    _background = parts.add("support", make<ToolTipPlate>("levelTooltipSupport", ToolTipPlate::Edges{12, 11, 12, 315}));
    later(0, &LevelToolTip::pointAtLevel); // in the next frame, when the tooltip has its position
    const Ref<LevelTooltipFrame> frame = addChild(make<LevelTooltipFrame>(*level));
    AlignUtil::fit(LayoutManager::askRectangle(parts.key("frame")), frame.get());
    frame->flatten();
    createScores();
    const std::vector<std::string> items = level->itemNames();
    for (size_t i = 0; i < items.size(); ++i) {
        const Ref<SmallPossibleItem> item = addChild(make<SmallPossibleItem>(items[i], 0, _levelNo));
        item->hideAmount();
        item->update(true);
        LayoutManager::position(item.get(), parts.key("item" + std::to_string(i)));
    }
}

/// Shows the scores of the player and of the best friend, the higher one first.
void LevelToolTip::createScores()
{
    const FriendsModel& friends = FriendsModel::current();
    const std::vector<const FriendVO*> others = friends.getTopScoresProvider(_levelNo, false);
    const Ref<LevelFriend> me = make<LevelFriend>(), other = make<LevelFriend>();
    const int mine = me->update(friends.myself(), _levelNo),
              best = other->update(others.empty() ? nullptr : others.front(), _levelNo);
    // On a tie neither score is marked as the best and the player's own comes first. With 900
    // each, both comparisons are false; with 700 against 900 the friend takes the first place.
    me->setHasBestScore(mine > best);
    other->setHasBestScore(best > mine);
    addScore(best > mine ? other : me, "LevelToolTip.myLevelScore");
    addScore(best > mine ? me : other, "LevelToolTip.opponentScore");
}

/// Does nothing without a score, so that no empty frame is shown.
void LevelToolTip::addScore(const Ref<LevelFriend>& score, const char* place)
{
    if (!score->isVisible())
        return;
    // The frame is added before the score, so it lies behind it at the same place.
    const Ref<Image> frame = make<Image>(AssetsManager::current().getTexture("levelTooltipScore"));
    for (const Ref<DisplayObject>& view : std::initializer_list<Ref<DisplayObject>>{frame, score})
        LayoutManager::position(addChild(view).get(), place);
}

void LevelToolTip::pointAtLevel()
{
    // The level is held weakly because it may be gone when this delayed call runs. Its centre is
    // taken in stage coordinates and converted to those of the plate, since the two need not share
    // a parent.
    if (_levelView)
        _background->pointAt(_background->fromGlobal(_levelView->bounds(Context::stage()).center()));
}

void LevelToolTip::clear()
{
    // Loops over a copy, because disposing a child can take it out of `children()` meanwhile.
    for (const Ref<DisplayObject>& child : std::vector(children()))
        child->dispose();
}
