#include "managers/AssetsManager.h"

#include "TestFolder.h"
#include "app/Application.h"
#include "codec/Picture.h"
#include "codec/Zip.h"
#include "display/Image.h"
#include "display/Quad.h"
#include "display/Stage.h"

#include <fstream>
#include <gtest/gtest.h>

namespace {

struct AssetsManagerTest : testing::Test, Owner {
    TestFolder folder;
    Application application{{.isHeld = true, .packagedFolder = folder.path(), .privateFolder = folder.path()}};
    AssetsManager assets;
    std::string told; // p for each progress, c for a completion, e for an error
    double part = 0;

    void SetUp() override
    {
        AssetsManager::BASE_PATH = "";
        write("page.png", Picture::writePng({8, 4, std::vector<uint8_t>(8 * 4 * 4, 255)}));
        write("page.xml", R"(<atlas image="page.png"><region name="panels/a" x="0" y="0" width="4" height="4"/>
                             <region name="panels/b" x="4" y="0" width="4" height="4"/></atlas>)");
        write("single.png", Picture::writePng({2, 3, std::vector<uint8_t>(2 * 3 * 4, 255)}));
        write("broken.png", "no picture");
        write("broken.zip", Zip::write({{"nothing", "at all"}}));
    }
    void write(const std::string& name, const std::string& bytes) const
    {
        std::ofstream(folder.path() + "/" + name, std::ios::binary) << bytes;
    }
    bool load(const std::vector<std::string>& paths)
    {
        return assets.loadAssets(
            *this, paths, [this] { told += "c"; },
            [this](double now) {
                EXPECT_GE(now, part);
                part = now;
                told += "p";
            },
            [this](const AssetError& error) { told += "e:" + error.name + " "; });
    }
};

TEST_F(AssetsManagerTest, an_atlas_answers_by_its_regions)
{
    EXPECT_TRUE(load({"/page.xml", "/page.png", "/single.png"}));
    application.play(0.25);
    EXPECT_EQ(part, 1);
    EXPECT_EQ(told.find('c'), told.npos) << "the end comes 300 ms later";
    application.play(0.3);
    EXPECT_EQ(told.back(), 'c');
    EXPECT_EQ(assets.getTexture("panels/b")->width(), 4);
    EXPECT_EQ(assets.getTexture("single")->height(), 3);
    EXPECT_EQ(assets.getTextures("panels/").size(), 2u);

    told.clear(), part = 0;
    EXPECT_FALSE(load({"/page.xml", "/page.png", "/readme", "/tune.ogg"})) << "there, or of no kind that is loaded";
    EXPECT_EQ(told, "p");
    application.play(0.35);
    EXPECT_EQ(told, "pc");
    assets.removeAssets({"/page.xml", "/page.png", "/never.png"});
    EXPECT_FALSE(assets.hasTexture("panels/b"));
    EXPECT_TRUE(assets.hasTexture("single"));
}

TEST_F(AssetsManagerTest, every_call_gets_its_own_end)
{
    int first = 0;
    assets.loadAssets(*this, {"/page.xml", "/page.png"}, [&first] { ++first; });
    load({"/page.png", "/single.png"});
    application.play(1);
    EXPECT_EQ(first, 1);
    EXPECT_EQ(std::ranges::count(told, 'c'), 1);
}

TEST_F(AssetsManagerTest, whoever_has_gone_hears_nothing)
{
    auto panel = std::make_unique<Owner>();
    const auto mind = [](const auto&...) { FAIL() << "after the panel's end"; };
    assets.loadAssets(*panel, {"/single.png", "/missing.png"}, mind, mind, mind);
    assets.loadPhoto(*panel, "/page.png", nullptr, mind, mind);
    panel.reset();
    application.play(1);
    EXPECT_TRUE(assets.hasTexture("single"));
}

TEST_F(AssetsManagerTest, a_file_that_fails_is_told_and_holds_nothing_up)
{
    load({"/broken.png", "/missing.png", "/broken.zip", "/single.png"});
    application.play(1);
    for (const char* error : {"e:broken ", "e:missing "})
        EXPECT_NE(told.find(error), told.npos) << told;
    EXPECT_EQ(told.back(), 'c');
    EXPECT_TRUE(assets.hasTexture("single"));
    EXPECT_FALSE(assets.hasBundleAnimation("broken"));
    EXPECT_FALSE(assets.createBundleAnimation("broken"));
}

TEST_F(AssetsManagerTest, an_atlas_can_be_loaded_after_half_of_it_was)
{
    const std::string description = *Folder(folder.path()).read("page.xml");
    write("page.xml", "broken");
    load({"/page.png"}); // the picture alone
    application.play(1);
    part = 0;
    load({"/page.png", "/page.xml"});
    application.play(1);
    EXPECT_FALSE(assets.hasTexture("panels/a"));
    EXPECT_NE(told.find("e:page"), told.npos);
    write("page.xml", description);
    told.clear(), part = 0;
    load({"/page.png", "/page.xml"});
    application.play(1);
    EXPECT_TRUE(assets.hasTexture("panels/a"));
    EXPECT_FALSE(assets.hasTexture("page"));
    EXPECT_EQ(told.find('e'), told.npos);
}

TEST_F(AssetsManagerTest, a_bundle_that_is_let_go_while_it_is_read_holds_nobody_up)
{
    load({"/broken.zip"});
    while (told.empty())
        application.play(0.001);
    assets.removeAssets({"/broken.zip"});
    part = 0;
    load({"/broken.zip", "/single.png"});
    application.play(1);
    EXPECT_EQ(std::ranges::count(told, 'c'), 2);
}

TEST_F(AssetsManagerTest, a_purge_forgets_whoever_waits)
{
    load({"/broken.zip", "/single.png"});
    application.play(0.005); // the conversion is under way
    assets.purgeQueue();
    told.clear();
    application.play(1);
    EXPECT_EQ(told, "");
    part = 0;
    load({"/single.png"});
    application.play(1);
    EXPECT_EQ(told.back(), 'c');
}

TEST_F(AssetsManagerTest, a_photo_fills_the_box_of_its_frame_unless_that_has_gone)
{
    const Ref<Image> frame = make<Image>(Texture::ofColor(40, 60, 0));
    Ref<Image> gone = make<Image>(Texture::ofColor(40, 60, 0));
    int shown = 0;
    assets.loadPhoto(*this, "/single.png", frame.get(), [&shown](const auto&) { ++shown; });
    application.play(0.1);
    assets.loadPhoto(*this, "/page.png", gone.get(), [&shown](const auto&) { ++shown; });
    gone = nullptr;
    application.play(0.1);
    EXPECT_EQ(shown, 1);
    EXPECT_EQ(frame->texture()->height(), 3);
    EXPECT_EQ(frame->height(), 60);
}

TEST_F(AssetsManagerTest, draws_an_object_into_a_texture_once)
{
    const Ref<Quad> quad = make<Quad>(20, 10);
    quad->setPosition(5, 5);
    const Ref<Texture> texture = assets.rasterize("sign", quad.get());
    EXPECT_EQ(texture->width(), 20);
    EXPECT_EQ(assets.rasterize("sign", make<Quad>(1, 1).get()), texture);
    EXPECT_FALSE(assets.rasterize("", quad.get()));
}

TEST(AssetsManagerPaths, are_completed_by_kind)
{
    const ProgramRun run;
    AssetsManager::EXTERNAL_PATH = "https://events";
    const std::pair<std::string, std::string> cases[] = {
        {AssetsManager::completePath("/a/common-0.xml", ".", 412), "./a/common-0.xml?rev=412"},
        {AssetsManager::completePath("/a/b.png", "base"), "base/a/b.png"},
        {AssetsManager::completePath("/liveopsEx/b.png", "base", -1), "https://events/liveopsEx/b.png?rev=-1"}};
    for (const auto& [path, complete] : cases)
        EXPECT_EQ(path, complete);
    EXPECT_EQ(AssetStore::nameOf("a\\b/c.d.png?rev=4.5"), "c.d");
    EXPECT_EQ(AssetStore::extensionOf("a/b.c d"), "");
    EXPECT_EQ(AssetStore::nameOf("a/b.c d"), "b.c d");
}

} // namespace
