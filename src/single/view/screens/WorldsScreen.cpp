#include "view/screens/WorldsScreen.h"

#include "events/AppUIEvent.h"
#include "events/ScreenEvent.h"
#include "events/UserEvent.h"
#include "managers/AssetsManager.h"
#include "managers/ScreensManager.h"
#include "model/AssetsMap.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "services/ScreensMap.h"
#include "utils/AlignUtil.h"
#include "view/components/Worlds.h"
#include "view/map/Map.h"

static const ScreensMap::Route<WorldsScreen> route{ScreensMap::WORLDS_SCREEN};

std::vector<std::string> WorldsScreen::getRequiredAssets(const InitObject&)
{
    AssetsMap::Paths paths = AssetsMap::getCommonAssets();
    for (const std::string& path : AssetsMap::getWorldsAssets())
        paths.push_back(path);
    return paths;
}

std::vector<std::string> WorldsScreen::getAssetsToUnload()
{
    return AssetsMap::getWorldsAssets();
}

void WorldsScreen::show(const InitObject& init)
{
    Screen::show(init);
    _background = addChild(make<Image>(AssetsManager::current().getTexture("backWorlds")));
    updateLayout();
    listen(Context::dispatcher(), ScreenEvent::RESIZE, &WorldsScreen::updateLayout);
    listen(Context::dispatcher(), UserEvent::USER_LOADED, &WorldsScreen::updateLayout); // more worlds may be open
    listen(Context::dispatcher(), ScreenEvent::LOADING_HIDED, &WorldsScreen::onLoadingHidden);
    listen(Context::dispatcher(), AppUIEvent::LEAVE_SCREEN, &WorldsScreen::onBackKey);
}

void WorldsScreen::hide()
{
    Screen::hide();
    _background = nullptr;
    _worlds = nullptr;
}

void WorldsScreen::updateLayout()
{
    AlignUtil::fit(AlignUtil::stageRect(), _background.get(), {.shrinkOnly = false, .invertFit = true});
    if (_worlds)
        _worlds->dispose();
    _worlds = addChild(make<Worlds>(&Map::openWorld));
}

/// Called only when the loading curtain opens for the first time, not when it opens again for the story. A player who
/// has just finished a world gets a tutorial that shows the next one.
void WorldsScreen::onLoadingHidden()
{
    unlisten(Context::dispatcher(), ScreenEvent::LOADING_HIDED, &WorldsScreen::onLoadingHidden);
    TutorialsModel::showTutorialForEvent({.trigger = "selectMap"});
}

void WorldsScreen::onBackKey()
{
    if (isTouchable()) // false if another screen is opening already
        Map::openWorld(UserModel::current().maxMap());
}

std::vector<BubbleVO> WorldsScreen::getCurrentMapAsTutorialBubble()
{
    auto* screen = dynamic_cast<WorldsScreen*>(ScreensManager::current().getScreen(ScreensMap::WORLDS_SCREEN));
    return screen && screen->isShow() ? screen->_worlds->getCurrentMapAsTutorialBubble() : std::vector<BubbleVO>();
}
