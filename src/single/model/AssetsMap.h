#pragma once

#include "base/Static.h"

#include <array>
#include <string>
#include <vector>

/// Lists the files that each screen and situation needs.
struct AssetsMap {
    using Paths = std::vector<std::string>;

    /// The path of the game data, both in the package and on the server.
    static constexpr const char* DATA_FILE_PATH = "/assets/mobileData.bin";

    static Paths getStartAssets();
    static Paths getStartBackground();
    /// The picture of a tip that the loading curtain shows; tips are numbered.
    static Paths getTipAssets(int no);
    /// Needed by every screen after the start screen. Includes the pictures of rewards as soon as the player has won a
    /// level.
    static Paths getCommonAssets();
    static Paths getStandardCommon();
    /// The pictures of chests, offers, the store and the daily bonus.
    static Paths getRewardAssets();
    /// Everything that the panels of the first world can show, so that tests and previews can open any panel without
    /// playing.
    static Paths getPanelAssets();
    static Paths getFirstRunPoiAssets();
    static Paths getEglAssets();
    static Paths getMerchantAssets();
    static Paths getWorldsAssets();
    static Paths getMinimalMapAtlases(int map);
    /// The assets of a level on the given world's map. Without `background`, the level's background is not included.
    /// `isPoi` adds what only houses need.
    static Paths getGameAssets(int map, const std::string& background = "", bool isPoi = false);
    /// The animations of boosters. `getGameAssets` includes them already.
    static Paths getHelperClips();
    static Paths getStoryAssets(int first, int last);
    /// The picture behind the board: of a world, of houses, or of a live event's levels.
    static Paths getGameBackground(const std::string& name);
    static Paths getLiveOpMapAtlases(bool needChest);
    /// The guide of a world, and the level buttons on its map.
    static Paths getGuideAssets(int map);
    /// The atlas with one picture of each world's guide. The assets of a map contain only its own guide.
    static Paths getAllGuidesAtlas();

    // ---- live events, whose pictures are not in the package but on the server

    struct LiveOpArt {
        std::string artName;
        std::string category;
        /// The number of the background for each stage; empty if the event has only one.
        std::vector<int> bgArt = {};
        bool isCart = false;
        bool isCave = false;
        bool hasCharacter = false;
        int maxPlatformNo = 0;
    };
    /// The end of the name of the picture behind the board in an event's levels. `LiveOpArt::artName` stands before it.
    static constexpr const char* LIVE_OP_BOARD_NAME_SUFFIX = "Board";
    /// The event's button on the world map, and its panels' pictures. `panelArt` lists their numbers; an empty one
    /// stands for a picture without a number.
    static Paths getLiveOpBaseAtlases(const std::string& artName, const std::array<std::string, 3>& panelArt);
    static Paths getLiveOpBundle(const std::string& bundle)
    {
        return prependGraphicsFolder({"/liveopsEx/" + bundle + ".zip"});
    }
    /// The name of the event map's background, without its file ending.
    static std::string getLiveOpBackgroundName(const LiveOpArt& event, int stageNo);
    static Paths getLiveOpMapExternal(const LiveOpArt& event, int stageNo);

private:
    static Paths prependGraphicsFolder(Paths paths);
    /// An atlas consists of a picture and the description of its parts.
    static Paths atlasFiles(const std::string& name) { return {name + ".png", name + ".xml"}; }
};
