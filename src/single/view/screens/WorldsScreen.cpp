#include "view/screens/WorldsScreen.h"

#include "controller/AssetsMap.h"
#include "controller/Context.h"
#include "controller/ScreensMap.h"
#include "controller/SoundsMap.h"
#include "events/MapInit.h"
#include "events/OpenPanelEvent.h"
#include "events/ScreenEvent.h"
#include "events/TutorialEvent.h"
#include "managers/AssetsManager.h"
#include "managers/ScreensManager.h"
#include "model/LevelsModel.h"
#include "model/ProfileModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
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
    layOut();
    listen(Context::dispatcher(), ScreenEvent::RESIZE, &WorldsScreen::layOut);
    listen(Context::dispatcher(), ScreenEvent::LOADING_HIDED, &WorldsScreen::onLoadingHidden);
}

void WorldsScreen::layOut()
{
    AlignUtil::fit(AlignUtil::stageRect(), _background.get(), {.shrinkOnly = false, .invertFit = true});
    if (_worlds)
        _worlds->dispose();
    _worlds = addChild(make<Worlds>([this](int no) { onSelectWorld(no); }));
}

/// A player who has just finished a world is shown the next one.
void WorldsScreen::onLoadingHidden()
{
    const int reached = UserModel::current().maxMap();
    if (TutorialsModel::hasCompletedTutorial("finish_map_" + std::to_string(reached - 1) + "2"))
        Context::dispatcher().send(TutorialEvent::TRIGGER_TUTORIAL, {.trigger = "selectMap", .triggerValue = reached});
}

/// During the tutorial the world's first page comes before its map.
void WorldsScreen::onSelectWorld(int no)
{
    EventSender& dispatcher = Context::dispatcher();
    const int story = TutorialsModel::isTutorialDisplayed() ? LevelsModel::current().getStoryNo(no, 1) : 0;
    dispatcher.send(TutorialEvent::CLOSE_TUTORIAL);
    if (story == 0)
        return toMap(no);
    SoundsMap::current().loadStoryMusic(no);
    Map::memory.change().isFirstTimeStart = true;
    ProfileModel::current().setStory(story);
    dispatcher.send(OpenPanelEvent::STORY_PANEL, {.initObj = {.callBack = [no] { toMap(no); }}});
}

void WorldsScreen::toMap(int no)
{
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN,
                               {ScreensMap::MAP_SCREEN, MapInit{.mapNo = no, .isChanged = true}});
}

std::vector<BubbleVO> WorldsScreen::getCurrentMapAsTutorialBubble()
{
    auto* screen = dynamic_cast<WorldsScreen*>(ScreensManager::current().getScreen(ScreensMap::WORLDS_SCREEN));
    return screen && screen->isShow() ? screen->_worlds->getCurrentMapAsTutorialBubble() : std::vector<BubbleVO>();
}
