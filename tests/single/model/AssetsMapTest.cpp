/*
 * Compares the asset lists of AssetsMap with the content folder and with expected file names. The
 * first test collects lists for many situations and looks up each path on the disk, while the
 * second one checks which files a live event chooses.
 */
#include "model/AssetsMap.h"

#include "single/GameTest.h"

#include <filesystem>

namespace {

TEST_F(GameTest, all_files_in_the_lists_of_AssetsMap_exist)
{
    // The common assets must stay at index 1, because their size is compared below with the list
    // after a victory.
    std::vector<AssetsMap::Paths> lists{AssetsMap::getStartAssets(),       AssetsMap::getCommonAssets(),
                                        AssetsMap::getFirstRunPoiAssets(), AssetsMap::getEglAssets(),
                                        AssetsMap::getWorldsAssets(),      AssetsMap::getMerchantAssets(),
                                        AssetsMap::getStoryAssets(1, 91),  AssetsMap::getLiveOpMapAtlases(true)};
    for (int world = 1; world <= 15; ++world) {
        lists.push_back(AssetsMap::getMinimalMapAtlases(world));
        lists.push_back(AssetsMap::getGameAssets(world, "backPoi", true));
    }
    UserModel::current().user()->levels[1] = {.stars = 1, .hasResult = true};
    lists.push_back(AssetsMap::getCommonAssets());
    EXPECT_GT(lists.back().size(), lists[1].size()) << "more files are loaded after the first victory";
    for (const AssetsMap::Paths& list : lists)
        for (const std::string& path : list)
            EXPECT_TRUE(std::filesystem::exists(CONTENT_FOLDER + path)) << path;
}

TEST(AssetsMapTest, the_files_of_a_live_event_depend_on_its_kind)
{
    // Folders are cut off but the order is kept, so the expectations also fix the sequence of the
    // files.
    const auto names = [](const AssetsMap::Paths& paths) {
        std::string all;
        for (const std::string& path : paths)
            all += path.substr(path.rfind('/') + 1) + " ";
        return all;
    };
    // The picture "2" is requested twice but listed once.
    EXPECT_EQ(names(AssetsMap::getLiveOpBaseAtlases("Sea", {"2", "2", "5"})),
              "SeaPicture2.png SeaPicture5.png SeaButton.png ");
    // Stage 2 takes the background number 4 from bgArt, and maxPlatformNo 2 leads to the platforms
    // 1 and 2.
    AssetsMap::LiveOpArt event{
        .artName = "Sea", .category = "cart", .bgArt = {1, 4}, .isCart = true, .maxPlatformNo = 2};
    EXPECT_EQ(
        names(AssetsMap::getLiveOpMapExternal(event, 2)),
        "SeaBg4.jpg cartLevelButtonCurrentCart.png cartLevelButtonPassedCart.png cartPlatform1.png cartPlatform2.png ");
    // The assignment replaces the whole struct, so bgArt is empty again and the background has no
    // number, whatever the stage is.
    event = {.artName = "Sea", .category = "cave", .isCave = true, .hasCharacter = true};
    for (const int stage : {0, 1, 3})
        EXPECT_EQ(names(AssetsMap::getLiveOpMapExternal(event, stage)), "SeaBg.jpg caveLevel.png cave.zip ");
}

} // namespace
