// Live events whose pictures don't come, or come late: the way to the map never leads through them.
#include "LevelPlayer.h"
#include "app/Window.h"
#include "controller/CallsMap.h"
#include "model/LiveOpsModel.h"
#include "net/Http.h"
#include "single/GameTest.h"
#include "single/OwnServer.h"
#include "view/alerts/ServerErrorAlert.h"

#include <fstream>
#include <httplib.h>

namespace {

enum class Network { GOOD, ONE_IS_MISSING, WANTS_A_LOGIN, SILENT };

/// Where the game's files lie, behind a network that may have its moods.
struct Files : OwnServer {
    std::atomic<Network> network = Network::GOOD;

    Files()
    {
        http.Get(".*",
                 [this](const httplib::Request& request, httplib::Response& response) { answer(request, response); });
        open();
    }
    ~Files() { close(); }

private:
    void answer(const httplib::Request& request, httplib::Response& response) const
    {
        if (network == Network::WANTS_A_LOGIN)
            return response.set_content("<html>Welcome to our hotel</html>", "text/html");
        std::ifstream file(CONTENT + request.path.substr(request.path.find("/assets")), std::ios::binary);
        if (!file || (network == Network::ONE_IS_MISSING && request.path.ends_with("Button.png")))
            response.status = 404;
        else
            response.set_content(std::string(std::istreambuf_iterator<char>(file), {}), "application/octet-stream");
    }
};

struct EventPicturesTest : GameTest {
    static constexpr double PATIENCE = 12; // seconds

    Files files;
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};

    EventPicturesTest() : GameTest(withEvent("festival1")) {}
    void SetUp() override
    {
        announce(7);
        GameTest::SetUp();
        for (int level = 1; level <= 12; ++level)
            CallsMap::current().saveUserData({.levelNo = level, .score = 500, .stars = 1});
        run->play(2);
    }
    void announce(int revision)
    {
        server.announce(Value::record(
            {{"assetsPath", files.address() + "/"}, {"revisions", Value::record({{"graphicsRev", revision}})}}));
    }
    /// Between the device and the pictures.
    void setNetwork(Network network)
    {
        files.network = network;
        Http::current().setDelay(std::chrono::hours(network == Network::SILENT ? 1 : 0), files.address());
    }
    void goToMap(Network network = Network::GOOD, const char* command = "network on")
    {
        run.reset();
        run = std::make_unique<GameRun>(server.address(), folder);
        run->command(command);
        setNetwork(network);
        run->play(4);
        EXPECT_TRUE(player.playUntil(
            [this] {
                run->tap("Just play"); // a newcomer is asked
                return isShown(ScreensMap::MAP_SCREEN);
            },
            PATIENCE));
        run->play(1);
        EXPECT_FALSE(PopUpManager::current().getPanel<ServerErrorAlert>());
    }
    static bool isShown(const char* screen)
    {
        const Screen* current = ScreensManager::current().getScreen(screen);
        return GameRun::screen() == screen && current && current->isShow();
    }
    bool hasButton() const { return run->sees("festival1Button"); }
};

TEST_F(EventPicturesTest, the_map_opens_without_an_event_and_shows_it_later)
{
    for (const Network network : {Network::ONE_IS_MISSING, Network::WANTS_A_LOGIN, Network::SILENT}) {
        SCOPED_TRACE(static_cast<int>(network));
        std::filesystem::remove_all(folder.path() + "/copies");
        goToMap(network);
        EXPECT_FALSE(hasButton());
        setNetwork(Network::GOOD);
        run->play(65);
        EXPECT_TRUE(hasButton());
    }
}

/// The server has new pictures, and the network breaks before they are here.
TEST_F(EventPicturesTest, old_pictures_serve_until_the_new_ones_are_here)
{
    goToMap();
    EXPECT_TRUE(hasButton());
    announce(8);
    goToMap(Network::SILENT);
    EXPECT_TRUE(hasButton());
    goToMap(Network::GOOD, "network off");
    EXPECT_TRUE(hasButton());
}

TEST_F(EventPicturesTest, after_a_failed_download_nothing_stays_on_the_screen)
{
    goToMap();
    const auto above = [] { return Window::current().overlay().childCount(); };
    const size_t usual = above();
    std::filesystem::remove_all(folder.path() + "/copies");
    setNetwork(Network::WANTS_A_LOGIN);
    LiveOpsModel& events = LiveOpsModel::current();
    events.openEvent(events.getActiveOpsByType(LiveOpVO::TYPE_REGULAR).at(0)->event_id);
    const auto alert = [] { return PopUpManager::current().getPanel<ServerErrorAlert>(); };
    ASSERT_TRUE(player.playUntil(alert, PATIENCE));
    EXPECT_EQ(above(), usual) << "only testers read the log";
    setNetwork(Network::GOOD);
    alert()->close();
    EXPECT_TRUE(player.playUntil([] { return isShown(ScreensMap::LIVE_OP_MAP_SCREEN); }, PATIENCE));
    run->play(1);
    EXPECT_EQ(above(), usual);
}

} // namespace
