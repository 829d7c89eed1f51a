#pragma once

#include "base/Static.h"

#include <string>
#include <vector>

/// Which files each screen and situation needs.
struct AssetsMap {
    using Paths = std::vector<std::string>;

    /// The game data, packaged and on the server.
    static constexpr const char* DATA_FILE_PATH = "/assets/mobileData.bin";

    static Paths getStartAssets();
    /// For every screen after the first one; more for players who have won a level.
    static Paths getCommonAssets();
    static Paths getStandardCommon();
    static Paths getFirstRunPoiAssets();
    static Paths getEglAssets();
    static Paths getMerchantAssets();
    static Paths getWorldsAssets();
    static Paths getMinimalMapAtlases(int map);
    /// Of a level on the map that is shown; without a background when none is named.
    static Paths getGameAssets(int map, const std::string& background = "", bool isPoi = false);
    static Paths getStoryAssets(int first, int last);
    static Paths getGameBackground(const std::string& name);
    static Paths getLiveOpMapAtlases(bool needChest);

private:
    static Paths inFolder(Paths paths);
    /// The page and its description.
    static Paths atlas(const std::string& name) { return {name + ".png", name + ".xml"}; }
};
