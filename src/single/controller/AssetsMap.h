#pragma once

#include "base/Static.h"

#include <array>
#include <string>
#include <vector>

/// Which files each screen and situation needs.
struct AssetsMap {
    using Paths = std::vector<std::string>;

    /// The game data, packaged and on the server.
    static constexpr const char* DATA_FILE_PATH = "/assets/mobileData.bin";

    static Paths getStartAssets();
    static Paths getStartBackground();
    /// A picture for the loading curtain, "tip" with its number.
    static Paths getTip(int no);
    /// For every screen after the first one; more for players who have won a level.
    static Paths getCommonAssets();
    static Paths getStandardCommon();
    /// What else the panels of the first world show, for whoever opens one without having played.
    static Paths getPanelAssets();
    static Paths getFirstRunPoiAssets();
    static Paths getEglAssets();
    static Paths getMerchantAssets();
    static Paths getWorldsAssets();
    static Paths getMinimalMapAtlases(int map);
    /// Of a level on the map that is shown; without a background when none is named.
    static Paths getGameAssets(int map, const std::string& background = "", bool isPoi = false);
    /// What boosters show; levels have them.
    static Paths getHelperClips();
    static Paths getStoryAssets(int first, int last);
    static Paths getGameBackground(const std::string& name);
    static Paths getLiveOpMapAtlases(bool needChest);
    /// A map's character, and the buttons of levels.
    static Paths getGuideAssets(int map);
    /// A picture of each map's character, of which a map itself has only its own.
    static Paths getAllGuides();

    // The art of live events lies on the server alone.

    struct LiveOpArt {
        std::string artName;
        std::string category;
        std::vector<int> bgArt = {}; // the numbers of its backgrounds, stage by stage
        bool isCart = false;
        bool isCave = false;
        bool hasCharacter = false;
        int maxPlatformNo = 0;
    };
    /// Its button on the world map, and the pictures of its panels by their numbers, which may be empty.
    static Paths getLiveOpBaseAtlases(const std::string& artName, const std::array<std::string, 3>& panelArt);
    static Paths getLiveOpBundle(const std::string& bundle) { return inFolder({"/liveopsEx/" + bundle + ".zip"}); }
    /// The name of the picture below its map.
    static std::string getLiveOpGround(const LiveOpArt& event, int stageNo);
    static Paths getLiveOpMapExternal(const LiveOpArt& event, int stageNo);

private:
    static Paths getRewardAssets();
    static Paths inFolder(Paths paths);
    /// The page and its description.
    static Paths atlas(const std::string& name) { return {name + ".png", name + ".xml"}; }
};
