/*
 * Builds what the panels about a house have in common: title, subtitle, required items, key and
 * mascot. A derived panel calls createViews first and stops building when it returns false,
 * because the panel has then been closed already. The level number is kept, and poi() looks the
 * level up again and dereferences the result unchecked, so it needs a createViews that has
 * succeeded.
 */
#include "view/panels/map/PoiPanel.h"

#include "managers/LangManager.h"
#include "model/LevelsModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/LogUtil.h"
#include "view/components/KeyIcon.h"

const LevelVO& PoiPanel::poi() const
{
    return *LevelsModel::current().getLevel(_levelNo);
}

bool PoiPanel::createViews(const Appearance& appearance)
{
    _levelNo = initObj.as<LevelInit>().levelNo;
    const LevelVO* poi = LevelsModel::current().getLevel(_levelNo);
    if (!poi) {
        LogUtil::log("There is no point of interest", _levelNo);
        // The qualified call runs the base version even if a derived class overrides close.
        Panel::close();
        return false;
    }
    const LangManager& texts = LangManager::current();
    const std::string number = std::to_string(poi->level);
    createCommonChildren(appearance.layout, texts.getLang("poi" + number), {}, appearance.onClose);
    const LayoutParts parts(*this, appearance.layout);
    parts.text("txtSubtitle", texts.getLang(appearance.subtitle));
    const Ref<NineSlice> box = parts.frame("imagesSupport");
    parts.image("pointer", "panels/pointer");
    parts.image("holder", "panels/holder");
    parts.image("supportKey", "panels/starSupport");
    parts.image("itemsSupport", "panels/itemsSupport");

    const Ref<Group> row = parts.row("itemsGroup");
    for (const RequiredItem& item : poi->requiredItems)
        _items.push_back(row->addChild(make<UnlockPoiItem>(item, poi->itemOffset(item.name), appearance.onFind)));
    AlignUtil::center(box, row.get());
    if (!_items.empty()) { // the items' marks reach over their right edge, so the row would not look centered
        const UnlockPoiItem& last = *_items.back();
        // Moves the row by half of the overhang: if the last item is 100 wide and its background
        // 80, the row goes 10 to the right.
        row->setX(row->x() + (last.width() - last.childByName("itemsSupport")->width()) / 2);
    }
    addChild(make<KeyIcon>(parts.key("keyIcon"), "items/key" + number))->setWon(appearance.isKeyWon);
    parts.mascot("mascot", "panels/mascotPoi", poi->map)->setTouchable(false);
    return true;
}

void PoiPanel::pointAtButtonForBeginners(const DisplayObject& button, const char* lastLevelKey)
{
    const int lastLevel = static_cast<int>(Context::config()[lastLevelKey].integer());
    // The flag is set only when the arrow is shown, so a call refused during a tutorial can be
    // repeated later, but a second arrow is ruled out.
    if (_isArrowShown || TutorialsModel::isTutorialDisplayed() || UserModel::current().isLevelFinished(lastLevel))
        return;
    _isArrowShown = true;
    showArrowAt(button);
}
