// Pictures of live events that arrive late or can't be downloaded. The map has to open without them.
#include "LevelPlayer.h"
#include "app/Window.h"
#include "events/MapInit.h"
#include "events/ScreenEvent.h"
#include "model/LiveOpsModel.h"
#include "net/Http.h"
#include "services/CallsMap.h"
#include "single/GameTest.h"
#include "single/LocalServer.h"
#include "view/alerts/ServerErrorAlert.h"

#include <fstream>
#include <httplib.h>

namespace {

// Runs the game against two local servers: the one of GameTest for its calls, and a FileServer
// that hands out the content folder and can fail in the ways listed here. The start response names
// the file server and a graphics revision, so a test steers what the game finds by the announced
// revision, the chosen failure and the downloaded copies left in the folder. goToMap starts a new
// game on the same folder, which is how copies pass from one start to the next. Each test then
// checks within a time limit which screen, button or alert has come.
enum class Network { GOOD, ONE_FILE_MISSING, NO_LEVEL_BACKGROUND, LOGIN_PAGE, NO_RESPONSE };

/// A server with the game's files for download, which can simulate problems of the network.
struct FileServer : LocalServer {
    // Atomic because the test writes it while httplib reads it on threads of its own.
    std::atomic<Network> network = Network::GOOD;

    FileServer()
    {
        http.Get(".*",
                 [this](const httplib::Request& request, httplib::Response& response) { respond(request, response); });
        // The server opens after the handler is registered, so no request can arrive before there
        // is an answer for it.
        open();
    }
    // Closing has to happen here and not in the base: the handler reads network, which is gone by
    // the time the base destructor runs.
    ~FileServer() { close(); }

private:
    void respond(const httplib::Request& request, httplib::Response& response) const
    {
        // No status is set, so this goes out as a successful download; only the content shows that
        // it isn't the wanted picture.
        if (network == Network::LOGIN_PAGE)
            return response.set_content("<html>Welcome to our hotel</html>", "text/html");
        // What stands before "/assets" in the path is cut off: "/x/assets/a.png" is read from
        // CONTENT_FOLDER + "/assets/a.png".
        std::ifstream file(CONTENT_FOLDER + request.path.substr(request.path.find("/assets")), std::ios::binary);
        // A file that can't be opened gives a 404 like a simulated loss. The two losses go by the
        // end of the path and leave the other files available.
        if (!file || (network == Network::ONE_FILE_MISSING && request.path.ends_with("Button.png")) ||
            (network == Network::NO_LEVEL_BACKGROUND && request.path.ends_with("Board.jpg")))
            response.status = 404;
        else
            response.set_content(std::string(std::istreambuf_iterator<char>(file), {}), "application/octet-stream");
    }
};

struct EventPicturesTest : GameTest {
    static constexpr double MAX_LOADING_SECONDS = 12; // seconds until a screen or an alert has to be open

    FileServer fileServer;
    // The lambda looks up run at each call, so the player also works after goToMap has replaced
    // the game.
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};

    EventPicturesTest() : GameTest(optionsWithEvent("festival1")) {}
    void SetUp() override
    {
        // Comes before the base's SetUp so that a game started there is already told about the
        // file server.
        announceGraphics(7);
        GameTest::SetUp();
        for (int level = 1; level <= 12; ++level)
            CallsMap::current().saveUserData({.levelNo = level, .score = 500, .stars = 1});
        run->play(2);
    }
    void announceGraphics(int revision)
    {
        server.changeGameStartResponses(Value::record(
            {{"assetsPath", fileServer.address() + "/"}, {"revisions", Value::record({{"graphicsRev", revision}})}}));
    }
    void setNetwork(Network network)
    {
        fileServer.network = network;
        // NO_RESPONSE is made on the side of the client: answers from the file server's address
        // are held back for an hour, longer than a test plays. The other values set the delay to
        // 0, which also ends an earlier silence.
        Http::current().setResponseDelay(std::chrono::hours(network == Network::NO_RESPONSE ? 1 : 0),
                                         fileServer.address());
    }
    void goToMap(Network network = Network::GOOD, const char* command = "network on")
    {
        // The old game has to go first. A plain assignment would build the new one while the old
        // one still exists, and both would share the same current() objects.
        run.reset();
        run = std::make_unique<GameRun>(server.address(), folder);
        run->command(command);
        setNetwork(network);
        run->play(4);
        // This limit is the heart of the matter: after 4 seconds of starting, the map has 12 more
        // to open, whatever the pictures do.
        EXPECT_TRUE(player.playUntil(
            [this] {
                run->tap("Just play"); // new players choose between playing and signing in
                return isScreenOpen(ScreensMap::MAP_SCREEN);
            },
            MAX_LOADING_SECONDS));
        run->play(1);
        EXPECT_FALSE(PopUpManager::current().getPanel<ServerErrorAlert>());
    }
    static bool isScreenOpen(const char* screen)
    {
        // The name can't tell whether the screen is really there, so its object must exist and
        // report that it is shown.
        const Screen* current = ScreensManager::current().getScreen(screen);
        return GameRun::screenName() == screen && current && current->isShow();
    }
    bool hasEventButton() const { return run->isOnScreen("festival1Button"); }
    /// Opens the event's map and its next level. Returns whether the event's own picture is loaded for the board.
    bool hasLevelOwnBackground()
    {
        LiveOpsModel& events = LiveOpsModel::current();
        // Needs an active regular event, since at(0) throws on an empty list.
        events.openEvent(events.getActiveOpsByType(LiveOpVO::TYPE_REGULAR).at(0)->event_id);
        EXPECT_TRUE(player.playUntil([] { return isScreenOpen(ScreensMap::LIVE_OP_MAP_SCREEN); }, MAX_LOADING_SECONDS));
        events.generateCurrentLevel();
        events.runEvent();
        EXPECT_TRUE(player.playUntil([] { return LevelPlayer::board() != nullptr; }, MAX_LOADING_SECONDS));
        // Asked as soon as the board exists, without further waiting, so false means that the
        // level began without the picture.
        return AssetsManager::current().hasTexture("festival1Board");
    }
    void returnToMap()
    {
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{1}});
        EXPECT_TRUE(player.playUntil([] { return isScreenOpen(ScreensMap::MAP_SCREEN); }, MAX_LOADING_SECONDS));
    }
};

TEST_F(EventPicturesTest, the_map_opens_without_the_pictures_and_shows_the_event_later)
{
    for (const Network network : {Network::ONE_FILE_MISSING, Network::LOGIN_PAGE, Network::NO_RESPONSE}) {
        SCOPED_TRACE(static_cast<int>(network));
        // SetUp and the earlier turns may have left copies, and with them the button would show in
        // spite of the failure.
        std::filesystem::remove_all(folder.path() + "/copies");
        goToMap(network);
        EXPECT_FALSE(hasEventButton());
        setNetwork(Network::GOOD);
        // No restart in between: the running game has to fetch the pictures by itself within 65
        // seconds.
        run->play(65);
        EXPECT_TRUE(hasEventButton());
    }
}

/// The server announces new pictures, but the network fails before they are loaded.
TEST_F(EventPicturesTest, old_pictures_are_used_until_the_new_ones_are_loaded)
{
    // Fills the folder with the pictures of revision 7. Unlike in the other tests the copies are
    // kept, as the next two starts depend on them.
    goToMap();
    EXPECT_TRUE(hasEventButton());
    announceGraphics(8);
    goToMap(Network::NO_RESPONSE);
    EXPECT_TRUE(hasEventButton());
    goToMap(Network::GOOD, "network off");
    EXPECT_TRUE(hasEventButton());
}

/// A level of the event can come from any world, whose background does not suit the event's map.
TEST_F(EventPicturesTest, levels_of_an_event_have_its_own_background_as_soon_as_that_is_downloaded)
{
    std::filesystem::remove_all(folder.path() + "/copies");
    // Only paths ending in "Board.jpg" are refused, so the event itself can be opened while its
    // level lacks the background.
    goToMap(Network::NO_LEVEL_BACKGROUND);
    EXPECT_FALSE(hasLevelOwnBackground()) << "a level must not wait for the picture";
    returnToMap();
    setNetwork(Network::GOOD);
    run->play(65);
    EXPECT_TRUE(hasLevelOwnBackground());
    returnToMap();
    EXPECT_FALSE(AssetsManager::current().hasTexture("festival1Board")) << "the picture needs much memory";
}

TEST_F(EventPicturesTest, a_failed_download_leaves_no_message_on_the_screen)
{
    goToMap();
    const auto above = [] { return Window::current().overlay().childCount(); };
    // Counted before anything fails, as the measure for both later comparisons.
    const size_t usual = above();
    // Removed while the map is open, so that opening the event has to download again and meets the
    // login page.
    std::filesystem::remove_all(folder.path() + "/copies");
    setNetwork(Network::LOGIN_PAGE);
    LiveOpsModel& events = LiveOpsModel::current();
    events.openEvent(events.getActiveOpsByType(LiveOpVO::TYPE_REGULAR).at(0)->event_id);
    const auto alert = [] { return PopUpManager::current().getPanel<ServerErrorAlert>(); };
    // Has to be fatal, because alert() is dereferenced below.
    ASSERT_TRUE(player.playUntil(alert, MAX_LOADING_SECONDS));
    EXPECT_EQ(above(), usual) << "the log on the screen is only for testers";
    // The network recovers before the alert is closed, because closing must lead to the event's
    // map without opening the event again.
    setNetwork(Network::GOOD);
    alert()->close();
    EXPECT_TRUE(player.playUntil([] { return isScreenOpen(ScreensMap::LIVE_OP_MAP_SCREEN); }, MAX_LOADING_SECONDS));
    run->play(1);
    EXPECT_EQ(above(), usual);
}

} // namespace
