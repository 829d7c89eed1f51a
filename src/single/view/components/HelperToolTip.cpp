#include "view/components/HelperToolTip.h"

#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "model/HelpersModel.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "view/game/systems/HelpersSystem.h"

HelperToolTip::HelperToolTip(std::string helper)
    : _helper(std::move(helper)),
      _support(addChild(make<NineSlice>(AssetsManager::current().getTexture("toolTip"),
                                        LayoutManager::askRectangle("HelperToolTip.support.grid")))),
      _txtTitle(addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle("HelperToolTip.txtTitle")))),
      _txtBody(addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle("HelperToolTip.txtBody"))))
{
    LayoutManager::apply(_support.get(), "HelperToolTip.support");
    name = "helperToolTip";
    setTouchable(false);
}

std::string HelperToolTip::description() const
{
    const LangManager& texts = LangManager::current();
    const HelperVO* helper = HelpersModel::current().getHelper(_helper);
    const std::string key = "helper_" + _helper + "_descr";
    if (_helper == HelpersModel::LAMP)
        return texts.getLang(key, HelpersSystem::TUNING->lampTime);
    return helper && _helper == HelpersModel::CLOCK ? texts.getLang(key, helper->extraTime()) : texts.getLang(key);
}

void HelperToolTip::update(const std::string& why)
{
    _txtTitle->setText(LangManager::current().getLang("helper_" + _helper));
    _txtBody->setText(why.empty() ? description() : why);
}
