/*
 * Sends screen changes through a dispatcher and checks which of two screens is shown, hidden or
 * still waiting for its assets. The fixture registers both screen objects once and appends the
 * load, show and hide events to one string, so a single comparison covers names and order. Each
 * change is followed by play, because the outcome is checked only after time has passed. The same
 * two objects are shown again and again within a test, so leftovers of an earlier showing would be
 * noticed.
 */
#include "managers/ScreensManager.h"

#include "codec/Picture.h"
#include "core/StageTest.h"
#include "time/Timer.h"

#include <fstream>

namespace {

struct TestScreen : Screen {
    std::vector<std::string> pictures;
    int ticks = 0;
    // Added before any showing, so hiding must leave this listener alone, unlike the child and the
    // timer that show() creates.
    TestScreen() { listen(*this, TICK, &TestScreen::tick); }
    void show(const InitObject& init) override
    {
        Screen::show(init);
        addChild(make<Container>());
        // Created anew at each showing. A timer that survived hiding would double the ticks of the
        // next showing.
        repeat(100ms, &TestScreen::tick);
    }
    void tick() { ++ticks; }
    struct Event {};
    static constexpr EventType<Event> TICK{"tick"};
    std::vector<std::string> getRequiredAssets(const InitObject&) override { return pictures; }
};

struct ScreensManagerTest : StageTest {
    ScreensManager screens{layers, dispatcher, assets, LayersManager::SCREENS_LAYER};
    Ref<TestScreen> map = make<TestScreen>(), shop = make<TestScreen>();
    std::string events;

    void SetUp() override
    {
        screens.registerScreen("map", map);
        screens.registerScreen("shop", shop);
        listen(dispatcher, ScreenEvent::LOAD_SCREEN, &ScreensManagerTest::onLoad);
        listen(dispatcher, ScreenEvent::ON_SHOW, &ScreensManagerTest::onShow);
        listen(dispatcher, ScreenEvent::ON_HIDE, &ScreensManagerTest::onHide);
    }
    void onLoad(const ScreenEvent& event) { events += "load " + event.screenName + ", "; }
    void onShow(const ScreenEvent& event) { events += "show " + event.screenName + ", "; }
    void onHide(const ScreenEvent& event) { events += "hide " + event.screenName + ", "; }
    void write(const std::string& picture) const
    {
        // Two by two pixels of four bytes each make the 16 bytes. The temporary stream closes at
        // the end of the statement, so the file is complete when write() returns.
        std::ofstream(path() + "/" + picture, std::ios::binary)
            << Picture::writePng({2, 2, std::vector<uint8_t>(16, 255)});
    }
    void changeScreen(const std::string& name) { dispatcher.send(ScreenEvent::CHANGE_SCREEN, {name}); }
};

TEST_F(ScreensManagerTest, hides_the_old_screen_before_it_shows_the_new_one)
{
    changeScreen("map");
    play(2);
    changeScreen("shop");
    play(2);
    EXPECT_EQ(events, "load map, show map, load shop, hide map, show shop, ");
    EXPECT_FALSE(map->parent());
    EXPECT_TRUE(shop->stage());
}

TEST_F(ScreensManagerTest, shows_only_the_screen_that_was_requested_last)
{
    changeScreen("map");
    play(0.3);
    changeScreen("shop");
    play(2);
    EXPECT_FALSE(map->isShow());
    EXPECT_TRUE(shop->isShow());
    EXPECT_EQ(screens.currentScreenName(), "shop");
}

TEST_F(ScreensManagerTest, hiding_a_screen_removes_all_that_was_created_since_it_was_shown)
{
    for (int showing = 1; showing <= 3; ++showing) {
        changeScreen("map");
        play(1.5);
        // Ticks from the change itself are dropped here. The next second then holds exactly 1000 /
        // 100 = 10 of them.
        map->ticks = 0;
        play(1);
        EXPECT_EQ(map->ticks, 10);
        EXPECT_EQ(map->childCount(), 1u);
        changeScreen("shop");
        play(1.5);
        map->ticks = 0;
        play(1);
        EXPECT_EQ(map->ticks, 0);
        EXPECT_EQ(map->childCount(), 0u);
    }
    map->send(TestScreen::TICK);
    EXPECT_EQ(map->ticks, 1) << "a listener from before the first show must stay";
}

TEST_F(ScreensManagerTest, waits_for_the_assets_of_the_screen_that_was_requested_last)
{
    write("hills.png"), write("goods.png");
    map->pictures = {"/hills.png"};
    shop->pictures = {"/goods.png"};
    changeScreen("map");
    play(0.05); // the map's pictures are still being loaded
    changeScreen("shop");
    play(0.5);
    EXPECT_FALSE(shop->isShow());
    play(1);
    // The map appears only as loaded: it was replaced before its pictures were ready, so it is
    // neither shown nor hidden.
    EXPECT_EQ(events, "load map, load shop, show shop, ");
    EXPECT_TRUE(assets.hasTexture("goods"));
}

TEST_F(ScreensManagerTest, an_unknown_screen_shows_nothing)
{
    changeScreen("map");
    play(2);
    changeScreen("nowhere");
    play(2);
    // The unknown name still hides the current screen but causes no load event.
    EXPECT_EQ(events, "load map, show map, hide map, ");
    EXPECT_EQ(screens.currentScreen(), nullptr);
}

TEST_F(ScreensManagerTest, reports_missing_assets_and_loads_them_again_on_request)
{
    std::function<void()> retry;
    dispatcher.addListener<ScreenEvent>(ScreenEvent::NETWORK_ASSETS_ERROR, *this, [&](const ScreenEvent& event) {
        // The callback is copied out of the event because it is called long after this handler has
        // returned.
        retry = event.initObj.as<NetworkAssetsError>().callback;
    });
    map->pictures = {"/sea.png"};
    changeScreen("map");
    play(2);
    ASSERT_TRUE(retry);
    EXPECT_FALSE(map->isShow());
    write("sea.png");
    retry();
    retry(); // a second call must do nothing
    play(2);
    EXPECT_TRUE(map->isShow());
    EXPECT_TRUE(assets.hasTexture("sea"));
}

} // namespace
