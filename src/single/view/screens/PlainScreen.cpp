/*
 * Fills the stage with one background picture and centres the title given to the constructor on
 * top of it.
 */
#include "view/screens/PlainScreen.h"

#include "controller/AssetsMap.h"
#include "display/Image.h"
#include "managers/AssetsManager.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"

std::vector<std::string> PlainScreen::getRequiredAssets(const InitObject&)
{
    return AssetsMap::getGameBackground("back1");
}

void PlainScreen::show(const InitObject& init)
{
    Screen::show(init);
    // The name has to be the one requested in `getRequiredAssets`, or the texture is not among the
    // assets this screen asked for.
    const Ref<Image> picture = addChild(make<Image>(AssetsManager::current().getTexture("back1")));
    AlignUtil::fit(AlignUtil::stageRect(), picture.get(), {.shrinkOnly = false, .invertFit = true});
    TextStyle style = LayoutManager::askStyle("Styles.bannerTitle");
    // Replaces the style's own width before the field is created, so the title can use the whole
    // stage width.
    style.width = static_cast<int>(AlignUtil::STAGE_WIDTH);
    style.height = 200;
    const Ref<TextField> title = addChild(DisplayUtil::createTextFieldFromStyle(style));
    title->setText(_title);
    AlignUtil::centerMiddle(AlignUtil::stageRect(), title.get());
}
