/*
 * Builds lists of asset paths from fixed names, world numbers and the data of live events. The
 * getters first collect paths relative to the graphics folder, with atlasFiles turning one atlas
 * name into its two files, and then pass them through prependGraphicsFolder. That step must happen
 * exactly once per path, so finished lists from other getters are joined outside of it. Only
 * getCommonAssets depends on the player's state; the other lists follow from their arguments
 * alone.
 */
#include "model/AssetsMap.h"

#include "model/UserModel.h"

#include <algorithm>

namespace {

// Keeps the order of the lists and doesn't remove duplicates.
AssetsMap::Paths concatenate(std::initializer_list<AssetsMap::Paths> lists)
{
    AssetsMap::Paths all;
    for (const AssetsMap::Paths& list : lists)
        all.insert(all.end(), list.begin(), list.end());
    return all;
}

std::string backgroundFile(const std::string& name)
{
    // The ending of the name chooses the folder: "festival1Board" gives
    // "/liveopsEx/festival1Board.jpg", while "back1" gives "/backgrounds/back1.jpg".
    return (name.ends_with(AssetsMap::LIVE_OP_BOARD_NAME_SUFFIX) ? "/liveopsEx/" : "/backgrounds/") + name + ".jpg";
}

} // namespace

AssetsMap::Paths AssetsMap::prependGraphicsFolder(Paths paths)
{
    // Each path must begin with a slash, because none is added between the folder and the path.
    for (std::string& path : paths)
        path = "/assets/graphics/mobile" + path;
    return paths;
}

AssetsMap::Paths AssetsMap::getStartAssets()
{
    // getStartBackground returns complete paths already, so it stays outside the inner call;
    // inside, its paths would get the folder twice.
    return concatenate({getStartBackground(),
                        prependGraphicsFolder(concatenate({atlasFiles("/startup"), {"/animations/LoadingAnim.zip"}}))});
}

AssetsMap::Paths AssetsMap::getStartBackground()
{
    return prependGraphicsFolder(Paths{"/backgrounds/startBackground.jpg", "/backgrounds/startKel.png"});
}

AssetsMap::Paths AssetsMap::getTipAssets(int no)
{
    return prependGraphicsFolder(Paths{"/tips/tip" + std::to_string(no) + ".png"});
}

AssetsMap::Paths AssetsMap::getStandardCommon()
{
    return prependGraphicsFolder(concatenate({atlasFiles("/bars"),
                                              atlasFiles("/common-0"),
                                              atlasFiles("/common-1"),
                                              atlasFiles("/common-2"),
                                              atlasFiles("/common-3"),
                                              {"/animations/Common.zip"}}));
}

AssetsMap::Paths AssetsMap::getCommonAssets()
{
    // Before the first level is won, the reward files are left out, which keeps the list shorter
    // for a new player.
    if (UserModel::current().maxCompletedLevel() < 1)
        return getStandardCommon();
    return concatenate({getStandardCommon(), getRewardAssets()});
}

AssetsMap::Paths AssetsMap::getRewardAssets()
{
    return prependGraphicsFolder(concatenate({{"/backgrounds/chestPanelBg.png", "/backgrounds/mapChestPanelBg.png"},
                                              atlasFiles("/sale"),
                                              {"/animations/Rewards.zip"}}));
}

AssetsMap::Paths AssetsMap::getPanelAssets()
{
    // Only the two atlases of the first world still need the folder; every other getter called
    // here returns complete paths.
    return concatenate({getRewardAssets(),
                        prependGraphicsFolder(concatenate({atlasFiles("/zone1"), atlasFiles("/mapLevels")})),
                        getLiveOpMapAtlases(true), getLiveOpBaseAtlases("festival1", {"1", "2", "3"}),
                        getLiveOpBaseAtlases("training", {"1", "2", "3"}), getEglAssets(), getMerchantAssets()});
}

AssetsMap::Paths AssetsMap::getFirstRunPoiAssets()
{
    return prependGraphicsFolder(Paths{"/animations/PoiAnimations.zip", "/backgrounds/backPoi.jpg"});
}

AssetsMap::Paths AssetsMap::getEglAssets()
{
    return prependGraphicsFolder(
        concatenate({{"/animations/EndGameLoop.zip", "/backgrounds/eglPanelBg.png"}, atlasFiles("/egl")}));
}

AssetsMap::Paths AssetsMap::getMerchantAssets()
{
    return prependGraphicsFolder(
        concatenate({atlasFiles("/merchant"), atlasFiles("/merchantRays"), {"/animations/Merchant.zip"}}));
}

AssetsMap::Paths AssetsMap::getWorldsAssets()
{
    return prependGraphicsFolder(concatenate({{"/backgrounds/backWorlds.jpg"}, atlasFiles("/worlds")}));
}

AssetsMap::Paths AssetsMap::getMinimalMapAtlases(int map)
{
    const std::string no = std::to_string(map);
    // The map's own picture is a .jpg, so its two files are written out instead of using
    // atlasFiles, which would ask for a .png. For map 2 the list starts with "/map2.jpg",
    // "/map2.xml", "/zone2.png" and "/zone2.xml".
    return prependGraphicsFolder(concatenate({{"/map" + no + ".jpg", "/map" + no + ".xml"},
                                              atlasFiles("/zone" + no),
                                              {"/animations/Zone" + no + ".zip"},
                                              atlasFiles("/mapLevels")}));
}

AssetsMap::Paths AssetsMap::getHelperClips()
{
    return prependGraphicsFolder(Paths{"/animations/GameAll.zip"});
}

AssetsMap::Paths AssetsMap::getGameAssets(int map, const std::string& background, bool isPoi)
{
    // The paths stay relative until the return, so that the optional parts below can be added in
    // the same form. The world's number picks the animation and the mascot: map 3 takes
    // "LevelComplete3.zip" and "mascotSleep3.png".
    Paths paths =
        concatenate({atlasFiles("/game"),
                     {"/animations/GameBase.zip", "/animations/LevelComplete" + std::to_string(map) + ".zip",
                      "/animations/GameAll.zip", "/backgrounds/pauseDisabler.jpg", "/backgrounds/pauseIsland.png",
                      "/backgrounds/mascotSleep" + std::to_string(map) + ".png", "/backgrounds/outOfSupport.png"}});
    if (isPoi) // the picture of the gate key that the house gives is part of the world's atlas
        paths = concatenate({paths, atlasFiles("/zone" + std::to_string(map)), {"/animations/PoiAnimations.zip"}});
    // Uses backgroundFile rather than getGameBackground, whose result already contains the
    // graphics folder.
    if (!background.empty())
        paths.push_back(backgroundFile(background));
    return prependGraphicsFolder(paths);
}

AssetsMap::Paths AssetsMap::getStoryAssets(int first, int last)
{
    Paths paths = atlasFiles("/story");
    // Both ends are included: 4 and 6 give story4, story5 and story6. If first is greater than
    // last, only the atlas is listed.
    for (int story = first; story <= last; ++story)
        paths.push_back("/stories/story" + std::to_string(story) + ".jpg");
    return prependGraphicsFolder(paths);
}

AssetsMap::Paths AssetsMap::getGameBackground(const std::string& name)
{
    return prependGraphicsFolder(Paths{backgroundFile(name)});
}

AssetsMap::Paths AssetsMap::getLiveOpMapAtlases(bool needChest)
{
    Paths paths = atlasFiles("/liveOps");
    if (needChest)
        paths.push_back("/animations/LiveOps.zip");
    return prependGraphicsFolder(paths);
}

AssetsMap::Paths AssetsMap::getGuideAssets(int map)
{
    return prependGraphicsFolder(
        concatenate({{"/animations/Zone" + std::to_string(map) + ".zip"}, atlasFiles("/mapLevels")}));
}

AssetsMap::Paths AssetsMap::getAllGuidesAtlas()
{
    return prependGraphicsFolder(atlasFiles("/guides"));
}

AssetsMap::Paths AssetsMap::getLiveOpBaseAtlases(const std::string& artName, const std::array<std::string, 3>& panelArt)
{
    Paths paths;
    // Panels may share a picture, so each path is added only once. {"1", "1", "2"} gives Picture1
    // and Picture2, and three empty strings give the single file that ends in "Picture.png"; the
    // button follows in either case.
    for (const std::string& no : panelArt)
        if (const std::string path = "/liveopsEx/" + artName + "Picture" + no + ".png";
            std::ranges::find(paths, path) == paths.end())
            paths.push_back(path);
    paths.push_back("/liveopsEx/" + artName + "Button.png");
    return prependGraphicsFolder(paths);
}

std::string AssetsMap::getLiveOpBackgroundName(const LiveOpArt& event, int stageNo)
{
    // Stages count from 1 but the list from 0. Stage 0 would become -1, which the cast turns into
    // a huge number, so it fails the size check below just like a stage past the end.
    const auto stage = static_cast<size_t>(stageNo - 1);
    // With bgArt {3, 5}, stage 2 gives the art name followed by "Bg5"; stage 3 has no entry and
    // ends in plain "Bg", as does every stage of an event with an empty list.
    return event.artName + "Bg" + (stage < event.bgArt.size() ? std::to_string(event.bgArt[stage]) : "");
}

AssetsMap::Paths AssetsMap::getLiveOpMapExternal(const LiveOpArt& event, int stageNo)
{
    // Only bare file names are collected here; the loop at the end puts the folder before all of
    // them. The background is named after artName, the other files after category.
    Paths names{getLiveOpBackgroundName(event, stageNo) + ".jpg"};
    if (event.isCart)
        names.insert(names.end(),
                     {event.category + "LevelButtonCurrentCart.png", event.category + "LevelButtonPassedCart.png"});
    if (event.isCave)
        names.push_back(event.category + "Level.png");
    if (event.hasCharacter)
        names.push_back(event.category + ".zip");
    // Platforms are numbered from 1, so a maxPlatformNo of 0 adds none.
    for (int no = 1; no <= event.maxPlatformNo; ++no)
        names.push_back(event.category + "Platform" + std::to_string(no) + ".png");
    for (std::string& name : names)
        name = "/liveopsEx/" + name;
    return prependGraphicsFolder(names);
}
