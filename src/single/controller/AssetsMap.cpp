#include "controller/AssetsMap.h"

#include "model/UserModel.h"

#include <algorithm>

namespace {

AssetsMap::Paths join(std::initializer_list<AssetsMap::Paths> lists)
{
    AssetsMap::Paths all;
    for (const AssetsMap::Paths& list : lists)
        all.insert(all.end(), list.begin(), list.end());
    return all;
}

} // namespace

AssetsMap::Paths AssetsMap::inFolder(Paths paths)
{
    for (std::string& path : paths)
        path = "/assets/graphics/mobile" + path;
    return paths;
}

AssetsMap::Paths AssetsMap::getStartAssets()
{
    return join({getStartBackground(), inFolder(join({atlas("/startup"), {"/animations/LoadingAnim.zip"}}))});
}

AssetsMap::Paths AssetsMap::getStartBackground()
{
    return inFolder(Paths{"/backgrounds/startBackground.jpg", "/backgrounds/startKel.png"});
}

AssetsMap::Paths AssetsMap::getTip(int no)
{
    return inFolder(Paths{"/tips/tip" + std::to_string(no) + ".png"});
}

AssetsMap::Paths AssetsMap::getStandardCommon()
{
    return inFolder(join({atlas("/bars"),
                          atlas("/common-0"),
                          atlas("/common-1"),
                          atlas("/common-2"),
                          atlas("/common-3"),
                          {"/animations/Common.zip"}}));
}

AssetsMap::Paths AssetsMap::getCommonAssets()
{
    if (UserModel::current().maxCompletedLevel() < 1)
        return getStandardCommon();
    return join({getStandardCommon(), getRewardAssets()});
}

/// Needed from the first victory on, when the player sees chests and sales.
AssetsMap::Paths AssetsMap::getRewardAssets()
{
    return inFolder(join({{"/backgrounds/chestPanelBg.png", "/backgrounds/mapChestPanelBg.png"},
                          atlas("/sale"),
                          {"/animations/Rewards.zip"}}));
}

AssetsMap::Paths AssetsMap::getPanelAssets()
{
    return join({getRewardAssets(), inFolder(join({atlas("/zone1"), atlas("/mapLevels")})), getLiveOpMapAtlases(true),
                 getLiveOpBaseAtlases("festival1", {"1", "2", "3"}), getLiveOpBaseAtlases("training", {"1", "2", "3"}),
                 getEglAssets(), getMerchantAssets()});
}

AssetsMap::Paths AssetsMap::getFirstRunPoiAssets()
{
    return inFolder(Paths{"/animations/PoiAnimations.zip", "/backgrounds/backPoi.jpg"});
}

AssetsMap::Paths AssetsMap::getEglAssets()
{
    return inFolder(join({{"/animations/EndGameLoop.zip"}, atlas("/egl")}));
}

AssetsMap::Paths AssetsMap::getMerchantAssets()
{
    return inFolder(join({atlas("/merchant"), atlas("/merchantRays"), {"/animations/Merchant.zip"}}));
}

AssetsMap::Paths AssetsMap::getWorldsAssets()
{
    return inFolder(join({{"/backgrounds/backWorlds.jpg"}, atlas("/worlds")}));
}

AssetsMap::Paths AssetsMap::getMinimalMapAtlases(int map)
{
    const std::string no = std::to_string(map);
    return inFolder(join({{"/map" + no + ".jpg", "/map" + no + ".xml"},
                          atlas("/zone" + no),
                          {"/animations/Zone" + no + ".zip"},
                          atlas("/mapLevels")}));
}

AssetsMap::Paths AssetsMap::getHelperClips()
{
    return inFolder(Paths{"/animations/GameAll.zip"});
}

AssetsMap::Paths AssetsMap::getGameAssets(int map, const std::string& background, bool isPoi)
{
    Paths paths = join({atlas("/game"),
                        {"/animations/GameBase.zip", "/animations/LevelComplete" + std::to_string(map) + ".zip",
                         "/animations/GameAll.zip", "/backgrounds/pauseDisabler.jpg", "/backgrounds/pauseIsland.png",
                         "/backgrounds/mascotSleep" + std::to_string(map) + ".png", "/backgrounds/outOfSupport.png"}});
    if (isPoi) // if (isPoi) // the gate key that the house gives is drawn in the world's atlas
        paths = join({paths, atlas("/zone" + std::to_string(map)), {"/animations/PoiAnimations.zip"}});
    if (!background.empty())
        paths.push_back("/backgrounds/" + background + ".jpg");
    return inFolder(paths);
}

AssetsMap::Paths AssetsMap::getStoryAssets(int first, int last)
{
    Paths paths;
    for (int story = first; story <= last; ++story)
        paths.push_back("/stories/story" + std::to_string(story) + ".jpg");
    return inFolder(paths);
}

AssetsMap::Paths AssetsMap::getGameBackground(const std::string& name)
{
    return inFolder(Paths{"/backgrounds/" + name + ".jpg"});
}

AssetsMap::Paths AssetsMap::getLiveOpMapAtlases(bool needChest)
{
    Paths paths = atlas("/liveOps");
    if (needChest)
        paths.push_back("/animations/LiveOps.zip");
    return inFolder(paths);
}

AssetsMap::Paths AssetsMap::getGuideAssets(int map)
{
    return inFolder(join({{"/animations/Zone" + std::to_string(map) + ".zip"}, atlas("/mapLevels")}));
}

AssetsMap::Paths AssetsMap::getAllGuides()
{
    return inFolder(atlas("/guides"));
}

AssetsMap::Paths AssetsMap::getLiveOpBaseAtlases(const std::string& artName, const std::array<std::string, 3>& panelArt)
{
    Paths paths;
    for (const std::string& no : panelArt)
        if (const std::string path = "/liveopsEx/" + artName + "Picture" + no + ".png";
            std::ranges::find(paths, path) == paths.end())
            paths.push_back(path);
    paths.push_back("/liveopsEx/" + artName + "Button.png");
    return inFolder(paths);
}

std::string AssetsMap::getLiveOpGround(const LiveOpArt& event, int stageNo)
{
    const auto stage = static_cast<size_t>(stageNo - 1);
    return event.artName + "Bg" + (stage < event.bgArt.size() ? std::to_string(event.bgArt[stage]) : "");
}

AssetsMap::Paths AssetsMap::getLiveOpMapExternal(const LiveOpArt& event, int stageNo)
{
    Paths names{getLiveOpGround(event, stageNo) + ".jpg"};
    if (event.isCart)
        names.insert(names.end(),
                     {event.category + "LevelButtonCurrentCart.png", event.category + "LevelButtonPassedCart.png"});
    if (event.isCave)
        names.push_back(event.category + "Level.png");
    if (event.hasCharacter)
        names.push_back(event.category + ".zip");
    for (int no = 1; no <= event.maxPlatformNo; ++no)
        names.push_back(event.category + "Platform" + std::to_string(no) + ".png");
    for (std::string& name : names)
        name = "/liveopsEx/" + name;
    return inFolder(names);
}
