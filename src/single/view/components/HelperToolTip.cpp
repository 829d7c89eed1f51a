/*
 * Shows a title and a text for a helper on a stretched background. Nothing is written until
 * update() is called, which looks up the texts by the helper's name and prefers a given reason to
 * the description.
 */
#include "view/components/HelperToolTip.h"

#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "model/HelpersModel.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "view/game/systems/HelpersSystem.h"

HelperToolTip::HelperToolTip()
    : _background(addChild(make<NineSlice>(AssetsManager::current().getTexture("toolTip"),
                                           LayoutManager::askRectangle("HelperToolTip.support.grid")))),
      _txtTitle(addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle("HelperToolTip.txtTitle")))),
      _txtBody(addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle("HelperToolTip.txtBody"))))
{
    LayoutManager::apply(_background.get(), "HelperToolTip.support");
    name = "helperToolTip";
    setTouchable(false);
}

std::string HelperToolTip::description(const std::string& helper)
{
    const LangManager& texts = LangManager::current();
    const HelperVO* record = HelpersModel::current().getHelper(helper);
    const std::string key = "helper_" + helper + "_descr";
    // The description of the lamp contains its number of seconds, which comes from the tuning of
    // the game and not from the helper's record.
    if (helper == HelpersModel::LAMP)
        return texts.getLang(key, HelpersSystem::TUNING->lampSeconds);
    // The clock's time is read from its record. If there is none, the text is fetched without a
    // number.
    return record && helper == HelpersModel::CLOCK ? texts.getLang(key, record->extraTime()) : texts.getLang(key);
}

void HelperToolTip::update(const std::string& helper, const std::string& why)
{
    _txtTitle->setText(LangManager::current().getLang("helper_" + helper));
    _txtBody->setText(why.empty() ? description(helper) : why);
}
