/*
 * Checks that the paths AssetsMap lists for the start, the common set, a story and a game
 * background lead to packaged files, and that the art of an event is chosen by its kind.
 */
#include "controller/AssetsMap.h"

#include "single/GameTest.h"

#include <filesystem>

namespace {

/// Whatever is loaded at the start is packaged.
TEST_F(GameTest, the_first_pictures_exist)
{
    for (const AssetsMap::Paths& list : {AssetsMap::getStartAssets(), AssetsMap::getCommonAssets(),
                                         AssetsMap::getStoryAssets(1, 1), AssetsMap::getGameBackground("back1")})
        for (const std::string& path : list)
            EXPECT_TRUE(std::filesystem::exists(CONTENT + path)) << path;
    UserModel::current().user()->levels[1] = {.stars = 1, .isPlayed = true};
    EXPECT_EQ(AssetsMap::getCommonAssets().size(), 14u) << "more for who has won a level";
}

TEST(AssetsMapTest, an_events_art_depends_on_its_kind)
{
    const auto names = [](const AssetsMap::Paths& paths) {
        std::string all;
        for (const std::string& path : paths)
            all += path.substr(path.rfind('/') + 1) + " ";
        return all;
    };
    // The repeated 2 yields a single SeaPicture2.png, so a duplicate picture number adds no second
    // atlas.
    EXPECT_EQ(names(AssetsMap::getLiveOpBaseAtlases("Sea", {2, 2, 5})),
              "SeaPicture2.png SeaPicture5.png SeaButton.png ");
    AssetsMap::LiveOpArt event{
        .artName = "Sea", .category = "cart", .bgArt = {1, 4}, .isCart = true, .maxPlatformNo = 2};
    // Stage 2 takes the second number of bgArt, 4, hence SeaBg4.jpg; maxPlatformNo 2 gives
    // platforms 1 and 2.
    EXPECT_EQ(
        names(AssetsMap::getLiveOpMapExternal(event, 2)),
        "SeaBg4.jpg cartLevelButtonCurrentCart.png cartLevelButtonPassedCart.png cartPlatform1.png cartPlatform2.png ");
    // No bgArt is set here, so the background carries no number and stages 0, 1 and 3 expect the
    // same files.
    event = {.artName = "Sea", .category = "cave", .isCave = true, .hasCharacter = true};
    for (const int stage : {0, 1, 3})
        EXPECT_EQ(names(AssetsMap::getLiveOpMapExternal(event, stage)), "SeaBg.jpg caveLevel.png cave.zip ");
}

} // namespace
