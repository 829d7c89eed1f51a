/*
 * Loads small files from a temporary folder and checks which textures and bundles exist afterwards
 * and which callbacks came. The fixture writes the files, `load` starts loading and logs the
 * callbacks as letters in `events`, and `application.play` moves the held clock so that loading
 * can proceed. Tests therefore start a load, play some time and then compare the log. The last
 * test needs no files: it checks how paths are completed and split.
 */
#include "managers/AssetsManager.h"

#include "TestFolder.h"
#include "app/Application.h"
#include "codec/Picture.h"
#include "codec/Zip.h"
#include "display/Image.h"
#include "display/Quad.h"
#include "display/Stage.h"
#include "native/DebugCommands.h"

#include <fstream>
#include <gtest/gtest.h>

namespace {

// The fixture is also the `Owner` of the callbacks that `load` registers, so they are bound to its
// lifetime.
struct AssetsManagerTest : testing::Test, Owner {
    TestFolder folder;
    // Declared after `folder`, because it takes its path from there; on destruction the folder is
    // therefore deleted last.
    Application application{{.isClockHeld = true, .packagedFolder = folder.path(), .writableFolder = folder.path()}};
    AssetsManager assets;
    // "p" for each call of `onProgress`, "c" for `onComplete`, "e:" and the file's name for `onError`
    std::string events;
    // Kept between calls of `load`. A test that starts a second load sets it back to 0 first,
    // since progress begins anew and would otherwise seem to fall.
    double lastProgress = 0;

    void SetUp() override
    {
        AssetsManager::BASE_PATH = "";
        // The picture is 8 pixels wide and the atlas splits it into two regions of 4 × 4,
        // "panels/a" on the left and "panels/b" on the right.
        write("page.png", Picture::writePng({8, 4, std::vector<uint8_t>(8 * 4 * 4, 255)}));
        write("page.xml", R"(<atlas image="page.png"><region name="panels/a" x="0" y="0" width="4" height="4"/>
                             <region name="panels/b" x="4" y="0" width="4" height="4"/></atlas>)");
        write("single.png", Picture::writePng({2, 3, std::vector<uint8_t>(2 * 3 * 4, 255)}));
        write("broken.png", "no picture");
        // A valid archive that lacks the files of an animation bundle, so it can be unpacked but
        // gives no animation.
        write("broken.zip", Zip::write({{"nothing", "at all"}}));
    }
    void write(const std::string& name, const std::string& bytes) const
    {
        std::ofstream(folder.path() + "/" + name, std::ios::binary) << bytes;
    }
    // Passes on the result of `loadAssets`, which is false if the paths contain nothing new that
    // can be loaded.
    bool load(const std::vector<std::string>& paths)
    {
        return assets.loadAssets(
            *this, paths, [this] { events += "c"; },
            [this](double now) {
                // Progress may repeat a value but must not decrease.
                EXPECT_GE(now, lastProgress);
                lastProgress = now;
                events += "p";
            },
            [this](const AssetError& error) { events += "e:" + error.name + " "; });
    }
};

TEST_F(AssetsManagerTest, finds_textures_by_the_names_of_atlas_regions)
{
    EXPECT_TRUE(load({"/page.xml", "/page.png", "/single.png"}));
    // Long enough to load the three files, but shorter than the 300 ms that `onComplete` waits;
    // with the 0.3 s below, 0.55 s have passed.
    application.play(0.25);
    EXPECT_EQ(lastProgress, 1);
    EXPECT_EQ(events.find('c'), events.npos) << "`onComplete` is called 300 ms after the last file was loaded";
    application.play(0.3);
    EXPECT_EQ(events.back(), 'c');
    EXPECT_EQ(assets.getTexture("panels/b")->width(), 4);
    EXPECT_EQ(assets.getTexture("single")->height(), 3);
    EXPECT_EQ(assets.getTextures("panels/").size(), 2u);

    events.clear(), lastProgress = 0;
    EXPECT_FALSE(load({"/page.xml", "/page.png", "/readme", "/tune.ogg"}))
        << "the first two files are loaded already, and the others have an unknown type";
    // With nothing to load, progress is reported at once, before the clock moves, and `onComplete`
    // still follows later.
    EXPECT_EQ(events, "p");
    application.play(0.35);
    EXPECT_EQ(events, "pc");
    // The last path was not loaded; removing it must do no harm, and "single" must stay.
    assets.removeAssets({"/page.xml", "/page.png", "/never.png"});
    EXPECT_FALSE(assets.hasTexture("panels/b"));
    EXPECT_TRUE(assets.hasTexture("single"));
}

TEST_F(AssetsManagerTest, calls_onComplete_for_every_load)
{
    int first = 0;
    assets.loadAssets(*this, {"/page.xml", "/page.png"}, [&first] { ++first; });
    // Requested while the first load is still under way and sharing a picture with it; both must
    // complete, once each.
    load({"/page.png", "/single.png"});
    application.play(1);
    EXPECT_EQ(first, 1);
    EXPECT_EQ(std::ranges::count(events, 'c'), 1);
}

TEST_F(AssetsManagerTest, calls_no_callback_of_a_deleted_owner)
{
    auto panel = std::make_unique<Owner>();
    // Takes any arguments, so that one lambda fits the different signatures of the callbacks.
    const auto failIfCalled = [](const auto&...) { FAIL() << "the owner of this callback was deleted"; };
    assets.loadAssets(*panel, {"/single.png", "/missing.png"}, failIfCalled, failIfCalled, failIfCalled);
    assets.loadPhoto(*panel, "/page.png", nullptr, failIfCalled, failIfCalled);
    // The clock has not moved since the requests, so the owner goes before the files are loaded.
    panel.reset();
    application.play(1);
    // Loading goes on without the owner; only its callbacks are dropped.
    EXPECT_TRUE(assets.hasTexture("single"));
}

TEST_F(AssetsManagerTest, reports_files_that_cannot_be_loaded_and_loads_the_others)
{
    load({"/broken.png", "/missing.png", "/broken.zip", "/single.png"});
    application.play(1);
    // The name in an error has neither folder nor extension: "/missing.png" is logged as
    // "e:missing ", with the space that `load` appends.
    for (const char* error : {"e:broken ", "e:missing "})
        EXPECT_NE(events.find(error), events.npos) << events;
    EXPECT_EQ(events.back(), 'c');
    EXPECT_TRUE(assets.hasTexture("single"));
    EXPECT_FALSE(assets.hasBundleAnimation("broken"));
    EXPECT_FALSE(assets.createBundleAnimation("broken"));
}

TEST_F(AssetsManagerTest, a_file_can_stand_for_another_picture_in_its_folder)
{
    // A text of this form in place of a picture refers to another file, here to the one of 2 × 3
    // pixels.
    write("again.png", "same as single.png");
    // References that must end in an error: to the file itself, to a file that is a reference too,
    // to one that doesn't exist, to no name and to a path that leaves the folder.
    const std::pair<const char*, const char*> useless[] = {{"itself", "same as itself.png"},
                                                           {"chain", "same as again.png"},
                                                           {"lost", "same as missing.png"},
                                                           {"folder", "same as "},
                                                           {"outside", "same as ../single.png"}};
    std::vector<std::string> paths{"/again.png"};
    for (const auto& [name, text] : useless) {
        write(std::string(name) + ".png", text);
        paths.push_back("/" + std::string(name) + ".png");
    }
    load(paths);
    application.play(1);
    for (const auto& [name, text] : useless)
        EXPECT_NE(events.find("e:" + std::string(name) + " "), events.npos) << events;
    EXPECT_EQ(events.back(), 'c');
    ASSERT_TRUE(assets.hasTexture("again"));

    Stage::current().addChild(make<Image>(assets.getTexture("again")));
    // The image is drawn before and after the textures are lost. Equal pixels show that the
    // picture is restored through its reference as well.
    const std::vector<uint8_t> before = application.picture().rgba;
    DebugCommands::current().run("context"); // the device deletes all textures
    EXPECT_EQ(application.picture().rgba, before);
}

TEST_F(AssetsManagerTest, an_atlas_can_be_loaded_again_after_its_description_was_broken)
{
    // Kept to repair the file later. `read` is dereferenced without a check, which relies on
    // `SetUp` having written the file.
    const std::string description = *Folder(folder.path()).read("page.xml");
    write("page.xml", "broken");
    load({"/page.png"}); // only the picture, not the atlas's description
    application.play(1);
    lastProgress = 0;
    load({"/page.png", "/page.xml"});
    application.play(1);
    EXPECT_FALSE(assets.hasTexture("panels/a"));
    EXPECT_NE(events.find("e:page"), events.npos);
    write("page.xml", description);
    events.clear(), lastProgress = 0;
    load({"/page.png", "/page.xml"});
    application.play(1);
    EXPECT_TRUE(assets.hasTexture("panels/a"));
    // A picture that belongs to an atlas is not offered under its own file name.
    EXPECT_FALSE(assets.hasTexture("page"));
    EXPECT_EQ(events.find('e'), events.npos);
}

TEST_F(AssetsManagerTest, a_bundle_that_is_removed_while_it_is_decoded_does_not_block_loading)
{
    load({"/broken.zip"});
    // Advances by 1 ms until the first callback, so that the bundle is removed long before the
    // load completes.
    while (events.empty())
        application.play(0.001);
    assets.removeAssets({"/broken.zip"});
    lastProgress = 0;
    load({"/broken.zip", "/single.png"});
    application.play(1);
    // One for the load whose bundle was removed and one for the load after it.
    EXPECT_EQ(std::ranges::count(events, 'c'), 2);
}

TEST_F(AssetsManagerTest, purgeQueue_cancels_all_callbacks)
{
    load({"/broken.zip", "/single.png"});
    application.play(0.005); // the bundle is now being decoded
    assets.purgeQueue();
    // Drops what was logged before the purge, so that a later callback would show up.
    events.clear();
    application.play(1);
    EXPECT_EQ(events, "");
    lastProgress = 0;
    // The queue must still accept new files after it was purged.
    load({"/single.png"});
    application.play(1);
    EXPECT_EQ(events.back(), 'c');
}

TEST_F(AssetsManagerTest, a_photo_is_scaled_to_its_frame_if_that_still_exists)
{
    const Ref<Image> frame = make<Image>(Texture::ofColor(40, 60, 0));
    Ref<Image> deletedFrame = make<Image>(Texture::ofColor(40, 60, 0));
    int shown = 0;
    assets.loadPhoto(*this, "/single.png", frame.get(), [&shown](const auto&) { ++shown; });
    application.play(0.1);
    assets.loadPhoto(*this, "/page.png", deletedFrame.get(), [&shown](const auto&) { ++shown; });
    // Drops the test's reference while the photo is still loading; its callback must not come,
    // hence `shown` stays at 1.
    deletedFrame = nullptr;
    application.play(0.1);
    EXPECT_EQ(shown, 1);
    EXPECT_EQ(frame->texture()->height(), 3);
    // The picture of 2 × 3 is enlarged 20 times to fill 40 × 60, so the texture is 3 high but the
    // image 60.
    EXPECT_EQ(frame->height(), 60);
}

TEST_F(AssetsManagerTest, rasterize_returns_the_same_texture_for_the_same_name)
{
    const Ref<Quad> quad = make<Quad>(20, 10);
    // The position must not count towards the size: the texture is 20 wide, not 25.
    quad->setPosition(5, 5);
    const Ref<Texture> texture = assets.rasterize("sign", quad.get());
    EXPECT_EQ(texture->width(), 20);
    // The name decides, not the object: the quad of 1 × 1 is ignored because "sign" exists
    // already.
    EXPECT_EQ(assets.rasterize("sign", make<Quad>(1, 1).get()), texture);
    EXPECT_FALSE(assets.rasterize("", quad.get()));
}

TEST(AssetsManagerStatics, completes_paths_with_base_path_and_revision)
{
    const ProgramRun run;
    AssetsManager::EXTERNAL_PATH = "https://events";
    // Without a revision no query is added, while -1 is written like other numbers. The third path
    // starts with "/liveopsEx" and gets `EXTERNAL_PATH` instead of the given base.
    const std::pair<std::string, std::string> cases[] = {
        {AssetsManager::completePath("/a/common-0.xml", ".", 412), "./a/common-0.xml?rev=412"},
        {AssetsManager::completePath("/a/b.png", "base"), "base/a/b.png"},
        {AssetsManager::completePath("/liveopsEx/b.png", "base", -1), "https://events/liveopsEx/b.png?rev=-1"}};
    for (const auto& [path, complete] : cases)
        EXPECT_EQ(path, complete);
    // Both kinds of slashes separate folders, and the query is cut off first; otherwise the dot in
    // "4.5" would count as the start of the extension.
    EXPECT_EQ(AssetStore::nameOf("a\\b/c.d.png?rev=4.5"), "c.d");
    // What follows the dot contains a space and is no extension, so it stays part of the name.
    EXPECT_EQ(AssetStore::extensionOf("a/b.c d"), "");
    EXPECT_EQ(AssetStore::nameOf("a/b.c d"), "b.c d");
}

} // namespace
