/*
 * Fills one reusable tooltip with the texts of a booster and switches it between two states,
 * description or unlock level. Each update sets the filter and both visibilities, so nothing
 * remains from the booster shown before.
 */
#include "view/components/BoosterToolTip.h"

#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "model/HelpersModel.h"
#include "model/UserModel.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"

BoosterToolTip::BoosterToolTip()
    : support(addChild(make<Image>(AssetsManager::current().getTexture("panels/goalSupport")))),
      _txtTitle(addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle("BoosterToolTip.txtTitle")))),
      _txtBody(addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle("BoosterToolTip.txtBody")))),
      _txtUnlock(addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle("BoosterToolTip.txtUnlock"))))
{
    setTouchable(false);
    // The pivot is the middle of the lower edge, so the position given to `update` is the point
    // above which the tooltip stands.
    setPivot(support->width() / 2, support->height());
}

void BoosterToolTip::update(const std::string& helper, Point pos)
{
    const LangManager& texts = LangManager::current();
    _txtTitle->setText(texts.getLang("helper_" + helper));
    _txtBody->setText(texts.getLang("helper_" + helper + "_descr"));
    setPosition(pos);
    const HelperVO* record = HelpersModel::current().getHelper(helper);
    // A booster without a record counts as unlocked. With a minimum level of 10, it is locked
    // while the next level is 9 and unlocked at 10.
    const bool isLocked = record && UserModel::current().nextLevel() < record->minLevel;
    if (isLocked) {
        DisplayUtil::greyOut(*support);
        _txtUnlock->setText(texts.getLang("tooltip_unlockHelper", record->minLevel));
    } else {
        DisplayUtil::clearFilter(*support);
    }
    _txtUnlock->setVisible(isLocked);
    _txtBody->setVisible(!isLocked);
}
