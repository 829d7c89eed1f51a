#include "managers/ScreensManager.h"

#include "codec/Picture.h"
#include "core/StageTest.h"
#include "time/Timer.h"

#include <fstream>

namespace {

struct Place : Screen {
    std::vector<std::string> pictures;
    int ticks = 0;
    Place() { listen(*this, TICK, &Place::tick); }
    void show(const InitObject& init) override
    {
        Screen::show(init);
        addChild(make<Container>());
        repeat(100ms, &Place::tick);
    }
    void tick() { ++ticks; }
    struct Event {};
    static constexpr EventType<Event> TICK{"tick"};
    std::vector<std::string> getRequiredAssets(const InitObject&) override { return pictures; }
};

struct ScreensManagerTest : StageTest {
    ScreensManager screens{layers, dispatcher, assets, LayersManager::SCREENS_LAYER};
    Ref<Place> map = make<Place>(), shop = make<Place>();
    std::string heard;

    void SetUp() override
    {
        screens.registerScreen("map", map);
        screens.registerScreen("shop", shop);
        listen(dispatcher, ScreenEvent::LOAD_SCREEN, &ScreensManagerTest::onLoad);
        listen(dispatcher, ScreenEvent::ON_SHOW, &ScreensManagerTest::onShow);
        listen(dispatcher, ScreenEvent::ON_HIDE, &ScreensManagerTest::onHide);
    }
    void onLoad(const ScreenEvent& event) { heard += "load " + event.screenName + ", "; }
    void onShow(const ScreenEvent& event) { heard += "show " + event.screenName + ", "; }
    void onHide(const ScreenEvent& event) { heard += "hide " + event.screenName + ", "; }
    void write(const std::string& picture) const
    {
        std::ofstream(path() + "/" + picture, std::ios::binary)
            << Picture::writePng({2, 2, std::vector<uint8_t>(16, 255)});
    }
    void go(const std::string& name) { dispatcher.send(ScreenEvent::CHANGE_SCREEN, {name}); }
};

TEST_F(ScreensManagerTest, the_old_screen_goes_before_the_new_one_comes)
{
    go("map");
    play(2);
    go("shop");
    play(2);
    EXPECT_EQ(heard, "load map, show map, load shop, hide map, show shop, ");
    EXPECT_FALSE(map->parent());
    EXPECT_TRUE(shop->stage());
}

TEST_F(ScreensManagerTest, a_quick_second_wish_wins)
{
    go("map");
    play(0.3);
    go("shop");
    play(2);
    EXPECT_FALSE(map->isShow());
    EXPECT_TRUE(shop->isShow());
    EXPECT_EQ(screens.currentScreenName(), "shop");
}

TEST_F(ScreensManagerTest, what_a_screen_begins_goes_when_it_is_hidden_and_nothing_else)
{
    for (int showing = 1; showing <= 3; ++showing) {
        go("map");
        play(1.5);
        map->ticks = 0;
        play(1);
        EXPECT_EQ(map->ticks, 10);
        EXPECT_EQ(map->childCount(), 1u);
        go("shop");
        play(1.5);
        map->ticks = 0;
        play(1);
        EXPECT_EQ(map->ticks, 0);
        EXPECT_EQ(map->childCount(), 0u);
    }
    map->send(Place::TICK);
    EXPECT_EQ(map->ticks, 1) << "it listened before it was ever shown";
}

TEST_F(ScreensManagerTest, a_screen_is_shown_with_its_own_pictures_whatever_was_asked_for_before)
{
    write("hills.png"), write("goods.png");
    map->pictures = {"/hills.png"};
    shop->pictures = {"/goods.png"};
    go("map");
    play(0.05); // its pictures are on their way
    go("shop");
    play(0.5);
    EXPECT_FALSE(shop->isShow());
    play(1);
    EXPECT_EQ(heard, "load map, load shop, show shop, ");
    EXPECT_TRUE(assets.hasTexture("goods"));
}

TEST_F(ScreensManagerTest, an_unknown_screen_shows_nothing)
{
    go("map");
    play(2);
    go("nowhere");
    play(2);
    EXPECT_EQ(heard, "load map, show map, hide map, ");
    EXPECT_EQ(screens.currentScreen(), nullptr);
}

TEST_F(ScreensManagerTest, missing_pictures_are_told_and_loaded_again_on_request)
{
    std::function<void()> again;
    dispatcher.addListener<ScreenEvent>(ScreenEvent::NETWORK_ASSETS_ERROR, *this, [&](const ScreenEvent& event) {
        again = event.initObj.as<NetworkAssetsError>().callback;
    });
    map->pictures = {"/sea.png"};
    go("map");
    play(2);
    ASSERT_TRUE(again);
    EXPECT_FALSE(map->isShow());
    write("sea.png");
    again();
    again(); // an impatient player
    play(2);
    EXPECT_TRUE(map->isShow());
    EXPECT_TRUE(assets.hasTexture("sea"));
}

} // namespace
