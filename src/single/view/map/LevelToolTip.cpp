#include "view/map/LevelToolTip.h"

#include "model/LevelsModel.h"
#include "ui/Parts.h"
#include "utils/AlignUtil.h"
#include "utils/LayoutManager.h"
#include "view/components/SmallPossibleItem.h"
#include "view/game/LevelTooltipFrame.h"

LevelToolTip::LevelToolTip(int levelNo) : _levelNo(levelNo)
{
    listen(*this, DisplayEvent::ADDED_TO_STAGE, &LevelToolTip::build);
    listen(*this, DisplayEvent::REMOVED_FROM_STAGE, &LevelToolTip::clear);
}

void LevelToolTip::build()
{
    clear();
    const LevelVO* level = LevelsModel::current().getLevel(_levelNo);
    if (!level)
        return;
    const Parts parts(*this, "LevelToolTip");
    parts.image("support", "levelTooltipSupport");
    const Ref<LevelTooltipFrame> frame = addChild(make<LevelTooltipFrame>(*level));
    AlignUtil::fit(LayoutManager::askRectangle(parts.key("frame")), frame.get());
    frame->flatten();
    for (size_t i = 0; i < level->items.size(); ++i) {
        const Ref<SmallPossibleItem> item = addChild(make<SmallPossibleItem>(level->items[i].at(0).text(), 0, _levelNo));
        item->hideAmount();
        item->update(true);
        LayoutManager::position(item.get(), parts.key("item" + std::to_string(i)));
    }
}

void LevelToolTip::clear()
{
    for (const Ref<DisplayObject>& child : std::vector(children()))
        child->dispose();
}
