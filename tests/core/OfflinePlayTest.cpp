/*
 * Checks from end to end that calls posted while the network is off reach the server after a
 * restart. A first `GameRun` shows a screen, goes offline, posts three calls and is destroyed; a
 * second one on the same folder sends them from disk. Events on the shared dispatcher change the
 * screen, and time passes when `play` is called. The folder carries the state from run to run, so
 * it must outlive both.
 */
#include "GameServer.h"
#include "codec/Picture.h"
#include "codec/Zip.h"
#include "core/StageTest.h"
#include "display/Image.h"
#include "managers/MobileStorageManager.h"
#include "managers/ScreensManager.h"
#include "managers/SoundsManager.h"
#include "native/DebugCommands.h"
#include "service/ServiceCaller.h"
#include "sound/SoundClip.h"

#include <fstream>

namespace {

/// A screen with its own music, which needs an atlas and an animation bundle.
struct MeadowScreen : Screen {
    // Null until `show` has run, so the test asserts it before reading the frame count.
    Ref<Clip> bird;

    std::vector<std::string> getRequiredAssets(const InitObject&) override
    {
        return {"/meadow.xml", "/meadow.png", "/Birds.zip"};
    }
    void show(const InitObject& init) override
    {
        Screen::show(init);
        addChild(make<Image>(AssetsManager::current().getTexture("meadow/grass")));
        bird = addChild(AssetsManager::current().createBundleAnimation("fly", "Birds"));
        SoundsManager::current().stopAllMusicExcept("meadowMusic", 0.5);
        SoundsManager::current().playSound("meadowMusic", 0, 0, 0);
    }
};

struct GameRun : StageRun {
    // The order of these members matters: `caller` uses `storage`, and `screens` uses the layers,
    // dispatcher and assets of the base, which is built first.
    SoundsManager sounds;
    MobileStorageManager storage{"store"};
    ServiceCaller caller{storage, [] { return false; }, dispatcher};
    ScreensManager screens{layers, dispatcher, assets, LayersManager::SCREENS_LAYER};
    Ref<MeadowScreen> meadow = make<MeadowScreen>();

    GameRun(const TestFolder& folder, const GameServer& server, const std::string& key) : StageRun(folder)
    {
        // These settings are static and thus shared by both runs; they are set before the run
        // makes its first call.
        ServiceCaller::API_PATH = server.address();
        ServiceCaller::KEY = key;
        ServiceCaller::USE_SIGNATURE = true;
        storage.setActiveUser("mara");
        for (const char* id : {"startMusic", "meadowMusic"})
            sounds.loadSound(id, make<SoundClip>(std::vector<float>(4 * 44'100, 0.2f)));
        sounds.addCategory(SoundsManager::MUSIC_CATEGORY, {"startMusic", "meadowMusic"});
        screens.registerScreen("meadow", meadow);
    }
};

TEST(OfflinePlay, calls_made_without_a_network_arrive_after_a_restart)
{
    const std::string key = "0123456789abcdef0123456789abcdef";
    GameServer server({.signingKey = key});
    server.createPlayer("mara");
    const TestFolder folder;
    // Opaque white, 8 × 4 pixels with 4 bytes each: 128 bytes.
    const std::string picture = Picture::writePng({8, 4, std::vector<uint8_t>(8 * 4 * 4, 255)});
    const std::pair<const char*, std::string> files[] = {
        {"meadow.png", picture},
        {"meadow.xml",
         R"(<atlas image="meadow.png"><region name="meadow/grass" x="0" y="0" width="8" height="4"/></atlas>)"},
        {"Birds.zip",
         Zip::write({{"clips.json", R"({"scale": 1, "pages": ["0.png"], "pictures": {"wing": {"page": 0, "x": 0, "y": 0,
             "width": 8, "height": 4, "left": 0, "top": 0, "fullWidth": 8, "fullHeight": 4}},
             "timelines": {"fly": {"frames": 10, "frameRate": 10, "parts": []}}})"},
                     {"0.png", picture}})}};
    // The stream is a temporary, so it is closed at the end of the statement and the bytes are
    // written before a run loads them.
    for (const auto& [name, bytes] : files)
        std::ofstream(folder.path() + "/" + name, std::ios::binary) << bytes;

    {
        GameRun run(folder, server, key);
        run.sounds.playSound("startMusic", 0, 0, 0);
        run.dispatcher.send(ScreenEvent::CHANGE_SCREEN, {"meadow"});
        run.play(2);
        ASSERT_TRUE(run.meadow->isShow());
        ASSERT_TRUE(run.meadow->bird);
        EXPECT_EQ(run.meadow->bird->frameCount(), 10);
        EXPECT_TRUE(run.sounds.isPlaying("meadowMusic"));
        run.play(1);
        EXPECT_FALSE(run.sounds.isPlaying("startMusic"));

        DebugCommands::current().run("network off");
        for (int level = 1; level <= 3; ++level)
            run.caller.postAPI("completeLevel", Value::record({{"level", level}}));
        run.play(0.1);
    } // the game is killed while it still tries to send the calls
    // Nothing got through during the first run, so what arrives below must come from the disk.
    EXPECT_TRUE(server.receivedCalls().empty());

    GameRun run(folder, server, key);
    run.caller.executePostsFromDisk(run.caller, {});
    run.play(1);
    std::string received;
    for (const GameServer::Call& call : server.receivedCalls())
        received += call.user + " " + call.endpoint + " " + call.params + "; ";
    // The calls must arrive in the order in which they were posted.
    EXPECT_EQ(received, "mara completeLevel {\"level\":1}; mara completeLevel {\"level\":2}; "
                        "mara completeLevel {\"level\":3}; ");
    // Five more seconds would reveal a call that is sent twice.
    run.play(5);
    EXPECT_EQ(server.receivedCalls().size(), 3u);
}

} // namespace
