/*
 * Runs the complete game against a local game server and checks how it starts: for the first time,
 * again, without a usable network, and after records or game data have changed. A test creates a
 * `GameRun` with a server address and a folder that stands for the device, lets time pass with
 * `play`, and then compares the models, the device's storage and the server's record. A second
 * `GameRun` with the same folder is a restart, so the earlier one has to end first, by its block
 * or by `reset`. Simulated troubles come from network commands, from delayed responses and from
 * two small servers that answer in the place of the game server.
 */
#include "LevelMonitor.h"
#include "MapPlayer.h"
#include "codec/XorCipher.h"
#include "controller/AutoPopController.h"
#include "display/Stage.h"
#include "events/OpenPanelEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/StorageManager.h"
#include "model/DailyBonusModel.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/ProductsModel.h"
#include "model/ProfileModel.h"
#include "net/Http.h"
#include "services/CallsMap.h"
#include "services/EventsMap.h"
#include "single/GameTest.h"
#include "single/LocalServer.h"
#include "single/PlayerSummary.h"
#include "utils/AlignUtil.h"
#include "view/alerts/InfoAlert.h"
#include "view/alerts/OfflineAlert.h"
#include "view/alerts/ServerErrorAlert.h"
#include "view/alerts/UpdateAppAlert.h"

namespace {

// The tests play for a few seconds while this delay applies, so a response held back by it counts
// as one that does not arrive until the delay is changed or lifted.
constexpr auto LONG_DELAY = std::chrono::hours(1);
constexpr const char* GAME_DATA = "mobileData"; // part of the address of the game data

/// Start values with which the server announces this revision of the game data.
Value responseWithRevision(int number)
{
    // For 500 this gives {"revisions": {"dataRev": 500}}. The number sits one level deeper than
    // the other start values, such as the address of the assets.
    return Value::record({{"revisions", Value::record({{"dataRev", number}})}});
}

/// Returns the same text for every request.
struct FixedResponseServer : LocalServer {
    // Both handlers are registered before the server is opened, so the first request already finds
    // them.
    explicit FixedResponseServer(const std::string& text)
    {
        // The text is captured by value, since the handlers outlive the constructor's parameter. A
        // caller that passes a string literal creates a temporary string, which is gone after the
        // constructor has returned.
        const auto say = [text](const httplib::Request&, httplib::Response& response) {
            response.set_content(text, "text/plain");
        };
        // The pattern matches any path, so start values, game data and saved records all get the
        // same answer, whichever of the two methods the game uses.
        http.Get(".*", say);
        http.Post(".*", say);
        open();
    }
    // Closes here, while the handlers in the base class still exist.
    ~FixedResponseServer() { close(); }
};

/// Decrypts requests and encrypts responses, for a game server that does not use encryption.
struct EncryptionProxy : LocalServer {
    // Keeps copies of the port and the cipher, not references. The game server itself still has to
    // run as long as requests come in, as the fixture's server does, because it outlives the
    // objects of a test body.
    EncryptionProxy(const GameServer& server, const XorCipher& cipher)
    {
        http.Post(".*", [port = server.port(), cipher](const httplib::Request& request, httplib::Response& response) {
            httplib::Headers headers;
            // Only these headers are passed on. They are not encrypted, so they are copied as they
            // are; for a header that the game did not send, the server receives an empty value.
            for (const char* name : {"USERID", "MESSAGEID", "SECRET"})
                headers.emplace(name, request.get_header_value(name));
            // Data that cannot be decrypted becomes an empty text. The game server then gets a
            // request without usable data, so a wrong key shows up as a failed call and not as a
            // crash of the proxy.
            const std::string said = cipher.decrypt(request.get_param_value("data")).value_or("");
            const auto answer =
                httplib::Client("127.0.0.1", port).Post(request.path, headers, httplib::Params{{"data", said}});
            // The status goes back unchanged and apart from the body, so the game sees the game
            // server's errors as such. The body is encrypted whatever the status is.
            response.status = answer->status;
            response.set_content(cipher.encrypt(answer->body), "text/plain");
        });
        open();
    }
    ~EncryptionProxy() { close(); }
};

// GoogleTest creates a new fixture for each test, so every test begins with its own folder and its
// own server. Runs that a test body creates are destroyed before both of them. Tests that need
// several devices add further folders.
struct StartTest : testing::Test {
    TestFolder folder;
    GameServer server{SERVER_OPTIONS};

    // Gives null if no alert of this type is open, so the result also serves as a yes or no.
    template <class Alert>
    static Alert* openAlert()
    {
        return PopUpManager::current().getPanel<Alert>();
    }
    /// Opens the map for a guest who has won twelve levels.
    static void openMap(GameRun& run)
    {
        // The guest account has to exist before levels can be saved for it, hence the first six
        // seconds.
        run.play(6);
        // After twelve victories level 13 is the next one, which some callers open. The number is
        // also clearly different from the 0 that a deleted player falls back to.
        for (int level = 1; level <= 12; ++level)
            UserModel::current().saveUserScore("endSuccess", {.levelNo = level, .score = 500, .stars = 2});
        // Gives the calls time to reach the server, so that the victories are part of the record
        // that callers delete there.
        run.play(2);
        run.tap("Just play");
        run.play(6);
        // Callers open panels right afterwards, without waiting for their assets.
        run.loadPanelAssets();
    }
};

TEST_F(StartTest, the_first_start_creates_a_guest_account)
{
    // Declared outside the block, because the name of the guest is compared after the first run
    // has ended.
    std::string guest;
    {
        GameRun run(server.address(), folder);
        run.play(6);
        guest = run.userId();
        EXPECT_TRUE(guest.starts_with("GUEST")) << guest;
        EXPECT_TRUE(SetupMap::DATA_LOADED);
        EXPECT_TRUE(SetupMap::FIRST_RUN);
        EXPECT_EQ(run.screenName(), ScreensMap::START_SCREEN);
        EXPECT_EQ(UserModel::current().coins(), 500);
        EXPECT_EQ(StorageManager::current().gameDataVersion(), SetupMap::VERSION);
        EXPECT_FALSE(openAlert<ServerErrorAlert>());
    }
    // The folder is the same, so the account has to come from what the first run stored on the
    // device. A run that registered anew would get another guest name.
    GameRun run(server.address(), folder);
    run.play(6);
    EXPECT_EQ(run.userId(), guest) << "a restart keeps the account";
}

/// Some devices lose all textures when they are rotated.
TEST_F(StartTest, a_rotation_only_hides_the_game_if_textures_were_lost)
{
    // Sends the renderer's events by hand, since no textures are really lost here. The game may
    // disappear only between the loss and the restoration, and for a limited time.
    GameRun run(server.address(), folder);
    run.play(6);
    const DisplayObject& game = *Renderer::current().root();
    // Swaps width and height, so each call turns the window by a quarter. The short play lets the
    // game react, but is far too short for the time limit checked at the end.
    const auto turn = [&run] {
        Window::current().resize(Window::current().height(), Window::current().width());
        run.play(0.02);
    };
    // A turn without a loss comes first. The window starts upright, so it is landscape afterwards,
    // and the game stays visible.
    turn();
    EXPECT_TRUE(game.isVisible());
    EXPECT_TRUE(AlignUtil::isLandscape());
    Renderer::current().send(RendererEvent::CONTEXT_CREATED);
    turn();
    EXPECT_FALSE(game.isVisible());
    Renderer::current().send(RendererEvent::TEXTURES_RESTORED);
    // No time passes between the event and this check: the game must come back at once, not with
    // the time limit.
    EXPECT_TRUE(game.isVisible());
    // This time nobody reports that the textures are back. After 1.9 seconds the game is still
    // hidden, after 1.9 + 0.2 = 2.1 seconds it is visible, which encloses the limit of two
    // seconds.
    Renderer::current().send(RendererEvent::CONTEXT_CREATED);
    run.play(1.9);
    EXPECT_FALSE(game.isVisible());
    run.play(0.2);
    EXPECT_TRUE(game.isVisible()) << "after two seconds at the latest";
}

TEST_F(StartTest, a_server_with_a_key_only_accepts_games_with_the_same_key)
{
    GameServer::Options options = SERVER_OPTIONS;
    options.signingKey = "0123456789abcdef0123456789abcdef";
    const GameServer closed(options);
    // The run whose key differs from the server's has to come first. Both runs share the folder,
    // so after a successful registration even a rejected game would find a guest account on the
    // device, and the check would fail.
    for (const std::string& key : {std::string(), options.signingKey}) {
        GameRun run(closed.address(), folder, {.signingKey = key});
        run.play(6);
        EXPECT_EQ(run.userId().starts_with("GUEST"), !key.empty());
    }
}

TEST_F(StartTest, a_game_with_a_cipher_key_encrypts_its_requests)
{
    const std::string key = "0123456789abcdef";
    // The game server behind the proxy works with plain text. A guest account therefore shows that
    // the game encrypts what it sends and decrypts what it receives, both with this key.
    const EncryptionProxy interpreter(server, XorCipher(key));
    GameRun run(interpreter.address() + "/api", folder, {.cipherKey = key});
    run.play(6);
    EXPECT_TRUE(run.userId().starts_with("GUEST"));
    UserModel::current().credit({.coins = 45});
    run.play(2);
    // The record is read directly from the game server, not through the proxy, so it proves that
    // the new coins arrived there in readable form.
    EXPECT_EQ(server.playerRecord(run.userId())["userData"]["coins"].integer(), UserModel::current().coins());
}

// The first tap opens a panel with languages, and the remaining taps land on whatever is now at
// the same place.
TEST_F(StartTest, repeated_taps_on_play_do_not_change_the_language)
{
    GameRun run(server.address(), folder);
    run.play(6);
    const std::string before = LangManager::current().locale();
    const std::string play = LangManager::current().getLang("button_missOut");
    // The place is determined once, before the first tap, because the button may be gone when the
    // later taps follow.
    const Point place = run.find(Context::stage(), play)->bounds(Context::stage()).center();
    // Each tap takes 0.05 seconds down and 0.05 up, so the four are over after 0.4 seconds, while
    // the panel is still new.
    for (int tap = 0; tap < 4; ++tap) {
        Touches::current().begin(1, place);
        run.play(0.05);
        Touches::current().end(1, place);
        run.play(0.05);
    }
    run.play(1);
    // Confirms the language that is chosen in the panel. If a stray tap had chosen another one, it
    // would take effect now and show in the locale.
    ASSERT_TRUE(run.tap("Select"));
    run.play(1);
    EXPECT_EQ(LangManager::current().locale(), before);
}

TEST_F(StartTest, a_first_start_without_a_network_waits_for_it)
{
    // The folder is empty, so there is no stored account with which the game could go on. That is
    // the difference to a known player, who may start offline without an alert.
    GameRun run(server.address(), folder);
    run.command("network off");
    run.play(6);
    ServerErrorAlert* alert = openAlert<ServerErrorAlert>();
    ASSERT_TRUE(alert);
    // The network returns before the alert is closed, so that the attempt which follows can
    // succeed.
    run.command("network on");
    alert->close();
    run.play(3);
    EXPECT_TRUE(run.userId().starts_with("GUEST"));
    EXPECT_FALSE(openAlert<ServerErrorAlert>());
}

/// The game is suspended while it waits for the server's first response.
TEST_F(StartTest, the_first_start_continues_after_an_absence)
{
    // Ten seconds, five minutes and a whole day, so that short and long absences are both covered.
    for (const int64_t away : {10, 300, 86'400}) {
        // A new folder in each round, otherwise the second round would find an account and no
        // longer be a first start.
        const TestFolder device;
        GameRun run(server.address(), device);
        run.command("network slow 2");
        // One second on a network slowed by two seconds leaves the first response outstanding when
        // the game is suspended.
        run.play(1);
        run.suspend(away);
        run.play(6);
        EXPECT_FALSE(openAlert<ServerErrorAlert>()) << away;
        EXPECT_TRUE(run.isOnScreen("Just play")) << away;
    }
}

TEST_F(StartTest, a_known_player_can_start_offline_and_keeps_all_coins)
{
    {
        // The first run leaves 500 + 70 = 570 coins on the device and on the server, and one
        // second for sending them.
        GameRun run(server.address(), folder);
        run.play(6);
        UserModel::current().addCoins(70);
        run.play(1);
    }
    GameRun run(server.address(), folder);
    run.command("network off");
    run.play(6);
    EXPECT_EQ(UserModel::current().coins(), 570);
    UserModel::current().addCoins(30);
    EXPECT_FALSE(openAlert<ServerErrorAlert>());
    const std::string user = run.userId();
    // The 30 coins won offline are only on the device: it has 600, the server still 570. This
    // difference must be settled in favour of the device once the network is back.
    EXPECT_EQ(server.playerRecord(user)["userData"]["coins"].integer(), 570);
    run.command("network on");
    LoadController::current().loadInitEndpoint(); // as after a sign-in
    run.play(3);
    EXPECT_EQ(server.playerRecord(user)["userData"]["coins"].integer(), 600);
    EXPECT_EQ(UserModel::current().coins(), 600);
}

/// The responses of the server are lost during the start, but not afterwards.
TEST_F(StartTest, what_the_start_could_not_load_is_loaded_on_the_map)
{
    {
        // Makes the player known to the device, so that the next start can reach the start screen
        // without any response.
        GameRun run(server.address(), folder);
        run.play(6);
        for (int level = 1; level <= 12; ++level) {
            UserModel::current().saveUserScore("endSuccess", {.levelNo = level, .score = 500, .stars = 1});
        }
        run.play(1);
    }
    GameRun run(server.address(), folder);
    run.command("network deaf");
    // Long enough for the start to give up waiting, so "Just play" can be tapped although nothing
    // was loaded.
    run.play(10);
    EXPECT_TRUE(run.tap("Just play"));
    run.play(0.3);
    run.command("network on");
    // Three things that come from the server in separate ways: the start values, the products for
    // sale and the daily spin. One of them alone would not show that the game catches up on
    // everything.
    const auto hasAll = [] {
        return LoadController::IS_ENDPOINT_INITED && ProductsModel::current().paymentsServiceReady() &&
               DailyBonusModel::current().freeSpin();
    };
    // Confirms the premise. If something had been loaded before the network returned, the check
    // after the map has opened would prove nothing.
    EXPECT_FALSE(hasAll());
    run.play(4);
    EXPECT_EQ(run.screenName(), ScreensMap::MAP_SCREEN);
    EXPECT_TRUE(hasAll());
}

/// Removes the merchant's entries, since he may come as soon as the map is open.
std::string withoutMerchantLines(std::string sum)
{
    // Cuts from the found name up to and including the end of its line, until no such entry is
    // left. In "a\nmerchant_level 3\nb\n" the name is found at 2 and the line ends at 18, so 18 +
    // 1 - 2 = 17 characters go and "a\nb\n" remains. Entries have to end with a line break.
    for (size_t line; (line = sum.find("merchant_level")) != sum.npos;)
        sum.erase(line, sum.find('\n', line) + 1 - line);
    return sum;
}

/// The server's database is lost. A guest gets a new account, a member keeps the same one.
TEST_F(StartTest, devices_restore_the_records_that_a_server_has_lost)
{
    // A guest and a member differ in the account they get afterwards, but must both keep the same
    // belongings.
    for (const bool isMember : {false, true}) {
        const TestFolder device;
        std::string had;
        {
            GameRun run(server.address(), device);
            run.play(6);
            if (isMember) {
                CallsMap::current().loginUser();
                run.play(4);
            }
            // The stars vary with the level: levels 1, 2 and 3 get 2, 3 and 1 stars. Equal numbers
            // would hide a restoration that mixes up the levels.
            for (int level = 1; level <= 12; ++level) {
                UserModel::current().saveUserScore("endSuccess",
                                                   {.levelNo = level, .score = 500, .stars = 1 + level % 3});
            }
            ItemsModel::current().addItem("item1", 1, "1");
            HelpersModel::current().addHelpers("lamp", 2);
            ProfileModel::current().setStory(2);
            UserModel::current().setLocale("de");
            UserModel::current().credit({.coins = 45});
            ProductsModel::current().purchaseProduct("6002"); // with three hours of lives
            run.play(2);
            run.command("network off"); // the old server never received what follows
            UserModel::current().pay(20);
            UserModel::current().saveUserScore("endSuccess", {.levelNo = 13, .score = 500, .stars = 3});
            run.play(1);
            // Taken while the run still exists, since the summary is made from what the device has
            // at this moment, including what was done offline.
            had = deviceSummary();
        }
        // A server with an empty database takes the place of the old one, while the device folder
        // stays the same.
        const GameServer anew(SERVER_OPTIONS);
        GameRun run(anew.address(), device);
        run.play(8);
        EXPECT_TRUE(LoadController::IS_ENDPOINT_INITED);
        EXPECT_EQ(withoutMerchantLines(deviceSummary()), had) << isMember;
        // Three hours are 10800 seconds. The tolerance is needed because the time runs on: the
        // game plays for 2 + 1 + 8 = 11 seconds between the purchase and this check.
        EXPECT_NEAR(anew.playerRecord(run.userId())["lives"]["freeLives"].number(), 3 * 3600, 60) << isMember;
        // The device has already been compared above. This compares the new server's record with
        // the same text, so both sides must agree with what the player had.
        EXPECT_EQ(withoutMerchantLines(summarize(anew.playerRecord(run.userId()))), had) << isMember;
    }
}

/// A new field of `UserVO` or `ProfileVO` has to be restored by `Restoration`, or needs an entry in this list with the
/// reason why not.
TEST_F(StartTest, every_field_of_a_lost_record_is_restored)
{
    // The names are looked up for both kinds of records, so an entry here exempts a field of this
    // name in the user's data as well as in the profile.
    const std::map<std::string_view, std::string_view> notRestored{
        {"userId", "a guest gets a new account"},
        {"username", "comes from the social network"},
        {"photoPath", "comes from the social network"},
        {"points", "the server counts them anew from the levels"},
        {"xpLevel", "follows from the points"},
        {"chests", "always empty"},
        {"ratings", "the player may rate the game again"},
        {"lastPackagePurchased", "tells what this server has sold last"},
        {"specialSale", "the server knows only its own offers"},
        {"progressiveSale", "the server knows only its own offers"},
    };
    // Walks through the fields that the record itself lists, so that a new field takes part
    // without a change here. A field that holds a list gets [7000], the locale gets "de" since it
    // has to be a language, and the others get 7000. Exempt fields keep their value.
    const auto changeFields = [&]<class Record>(Record& record) {
        Record::fields([&]<class Field>(std::string_view name, Field Record::*field) {
            const Value sample = name == "locale" ? Value("de") : Value(7000);
            if (!notRestored.contains(name))
                record.*field = fromValue<Field>(toValue(record.*field).isList() ? Value::list({sample}) : sample);
        });
    };
    Value stored;
    {
        GameRun run(server.address(), folder);
        run.play(6);
        // Without a network no response can overwrite the changed fields before they are stored.
        run.command("network off");
        changeFields(*UserModel::current().user());
        ProfileVO profile;
        changeFields(profile);
        // The profile is filled as a separate object and then loaded in its serialized form,
        // whereas the user's fields are changed in place.
        ProfileModel::current().loadProfile(toValue(profile));
        // The fields above were set directly, past the methods that report changes. Winning a
        // level is an ordinary event after which the game stores the record.
        UserModel::current().saveUserScore("endSuccess", {.levelNo = 1, .score = 500, .stars = 1});
        // A copy, so that the expected values stay as they are when the run ends and the next one
        // changes the record.
        stored = StorageManager::current().getUserData().copy();
    }
    const GameServer anew(SERVER_OPTIONS);
    GameRun run(anew.address(), folder);
    run.play(8);
    const Value restored = anew.playerRecord(run.userId());
    // Compares one part of the stored record with the same part on the new server, field by field
    // and as JSON text, so that numbers, texts and lists can be treated alike.
    const auto expectRestored = [&]<class Record>(const char* part, const Record& untouched) {
        Record::fields([&](std::string_view name, auto field) {
            if (notRestored.contains(name))
                return;
            const std::string text = Json::write(stored[part][name]);
            // Guards the test itself: a field that still has its default value would look restored
            // even if nobody had restored it. The untouched record supplies these defaults.
            EXPECT_NE(text, Json::write(toValue(untouched.*field))) << name << " must be set to another value above";
            EXPECT_EQ(Json::write(restored[part][name]), text) << name << " was not restored";
        });
    };
    expectRestored("userData", UserVO());
    expectRestored("profile", ProfileVO());
}

/// The player is deleted on the server while the game is open or closed. Afterwards another device is used that still
/// has the old record.
TEST_F(StartTest, a_deleted_player_starts_from_scratch_on_all_devices)
{
    // The levels won before the deletion. A result of 0 or 1 afterwards can therefore not be
    // confused with the old progress.
    constexpr int WON_LEVELS = 12;
    const auto win = [](int level) {
        UserModel::current().saveUserScore("endSuccess", {.levelNo = level, .score = 500, .stars = 2});
    };
    // Checks the progress on the device, the agreement of device and server, and that the old
    // coins are gone.
    const auto expectLevels = [this](const GameRun& run, int won) {
        EXPECT_EQ(UserModel::current().maxCompletedLevel(), won);
        EXPECT_EQ(withoutMerchantLines(summarize(server.playerRecord(run.userId()))),
                  withoutMerchantLines(deviceSummary()));
        // The old record had at least 500 + 1000 coins, so a sum below 1000 cannot stem from it,
        // while a new player with one victory stays below.
        EXPECT_LT(UserModel::current().coins(), 1000);
    };
    for (const bool isMember : {false, true})
        for (const bool isOpen : {false, true})
            for (const std::string network : {"on", "slow 3", "slow 8"}) {
                SCOPED_TRACE((isMember ? "member, " : "guest, ") + network + (isOpen ? ", open" : ""));
                const TestFolder device, unusedDevice;
                // Held by a pointer, so that the game can be ended and started again in the middle
                // of a round.
                auto run = std::make_unique<GameRun>(server.address(), device);
                run->play(6);
                if (isMember)
                    CallsMap::current().loginUser();
                run->play(4);
                for (int level = 1; level <= WON_LEVELS; ++level)
                    win(level);
                UserModel::current().addCoins(1000);
                run->play(2);
                const std::string user = run->userId();
                Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
                run->play(6);
                // The copy is made before the deletion. It is the other device, which still has
                // the twelve levels and does not learn of the deletion by itself.
                unusedDevice.copyFrom(device);
                server.deletePlayer(user);
                EXPECT_TRUE(server.playerRecord(user).isNone());
                if (!isOpen) {
                    // The old run has to end before the next statement. Assigning alone would
                    // create the new game first, while the old one still exists.
                    run.reset();
                    run = std::make_unique<GameRun>(server.address(), device);
                }
                run->command("network " + network);
                run->play(3);
                // Goes on winning until the game has learned of the deletion and its progress is
                // back at 0. It wins level 13 first and level 60 at the latest, which limits the
                // loop to 48 victories if the news does not arrive.
                for (int level = WON_LEVELS; level < 5 * WON_LEVELS && UserModel::current().maxCompletedLevel() > 0;
                     ++level) {
                    win(level + 1); // the game does not know of the deletion yet
                    run->play(2);
                }
                // On the slow networks calls and responses are still under way. None of them may
                // bring back old levels after this time.
                run->play(100);
                // A member returns to the same account, now empty, whereas a guest is registered
                // under a new name.
                EXPECT_EQ(run->userId() == user, isMember);
                expectLevels(*run, 0);
                win(1);
                run->play(20);
                expectLevels(*run, 1);
                run.reset();

                // The first game has ended above. The second device starts offline with the old
                // record and wins level 13 on top of it, so it has something to send when the
                // network returns.
                GameRun other(server.address(), unusedDevice);
                other.command("network off");
                other.play(6);
                win(WON_LEVELS + 1);
                other.play(1);
                other.command("network " + network);
                other.play(100);
                // A member finds the single level that was won on the first device after the
                // deletion. A guest has an account per device from now on, so here nothing has
                // been won yet.
                expectLevels(other, isMember ? 1 : 0);
            }
}

/// The start panel of an old level would lead away from the first level, with which a deleted player starts again.
TEST_F(StartTest, deleting_a_player_closes_the_start_panel_of_an_old_level)
{
    GameRun run(server.address(), folder);
    openMap(run);
    // Level 13 is the next one after the twelve that were won, so the panel is one that the player
    // could really have open.
    Context::dispatcher().send(OpenPanelEvent::LEVEL_START_PANEL, {.initObj = {13}});
    run.play(2);
    ASSERT_TRUE(EventsMap::isPanelOpen(OpenPanelEvent::LEVEL_START_PANEL.name));
    server.deletePlayer(run.userId());
    UserModel::current().addCoins(1); // the server refuses this call, which tells the game of the deletion
    run.play(100);
    ASSERT_EQ(UserModel::current().maxCompletedLevel(), 0);
    // The progress alone is not enough: an open panel would still offer level 13 to a player who
    // now has to begin with level 1.
    EXPECT_FALSE(EventsMap::isPanelOpen(OpenPanelEvent::LEVEL_START_PANEL.name));
}

/// The map is about to open the panel about a house that was just lost.
TEST_F(StartTest, deleting_a_player_cancels_the_panel_about_the_last_level)
{
    GameRun run(server.address(), folder);
    openMap(run);
    PopUpManager::current().closeAllPanels();
    // Leaves the map, so that it opens anew further down. That is the moment when it would show
    // the panel about the last level.
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::WORLDS_SCREEN});
    run.play(4);
    server.deletePlayer(run.userId());
    // Registers the lost house as if the player had just come from it. The deletion has happened
    // on the server, but the game has not heard of it yet.
    AutoPopController::current().registerGameEndData(
        {.levelNo = LevelsModel::MIN_POI_NO + 1, .mode = GameModel::POI_MODE, .ending = GameModel::END_TIMEOUT});
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    // Lets the game learn of the deletion while the map is still opening, before the waiting panel
    // has appeared.
    LoadController::current().loadInitEndpoint();
    run.play(5);
    EXPECT_EQ(UserModel::current().maxCompletedLevel(), 0);
    // The choice of a language is what a new player sees first, so this panel must have replaced
    // the one about the house.
    EXPECT_TRUE(EventsMap::isPanelOpen(OpenPanelEvent::LOCALES_PANEL.name));
    EXPECT_FALSE(EventsMap::isPanelOpen(OpenPanelEvent::POI_END_PANEL.name));
}

/// The game learns of the deletion just when the player taps "Play", or a moment later.
TEST_F(StartTest, a_player_deleted_while_a_level_opens_starts_with_the_first_one)
{
    for (const bool isHouse : {false, true})
        for (const double moment : {0., 0.1, 0.2, 0.4, 0.8, 1.5, 3.}) {
            SCOPED_TRACE((isHouse ? "house, " : "level, ") + std::to_string(moment));
            const TestFolder device;
            GameRun run(server.address(), device);
            openMap(run);
            PopUpManager::current().closeAllPanels();
            run.play(1);
            Context::dispatcher().send(isHouse ? OpenPanelEvent::POI_START_PANEL : OpenPanelEvent::LEVEL_START_PANEL,
                                       {.initObj = {isHouse ? LevelsModel::MIN_POI_NO + 1 : 13}});
            run.play(2);
            // The deletion comes after the panel has opened and before the tap, so the game starts
            // the level in good faith.
            server.deletePlayer(run.userId());
            ASSERT_TRUE(run.tap("playButton"));
            run.play(moment);
            LoadController::current().loadInitEndpoint();
            run.play(10);
            EXPECT_EQ(UserModel::current().maxCompletedLevel(), 0);
            EXPECT_TRUE(EventsMap::isPanelOpen(OpenPanelEvent::LOCALES_PANEL.name));
            // Plays on like a new player would, with the test's clock. Reaching a touchable board
            // shows that no leftover panel or half-open level blocks the way.
            MapPlayer newcomer([&run](double seconds) { run.play(seconds); });
            EXPECT_TRUE(newcomer.playUntil(LevelMonitor::isBoardTouchable, 200)) << newcomer.log();
            // The board that was reached must be the first level, not level 13 or the house that
            // was being opened.
            EXPECT_EQ(GameModel::current().levelNo(), 1);
        }
}

/// The game learns of the deletion when the board has no pair left, or some seconds after the last pair was taken.
TEST_F(StartTest, a_player_deleted_during_a_level_leaves_it)
{
    for (const bool isWon : {false, true})
        for (const double moment : {0., 1., 3., 6.}) {
            SCOPED_TRACE((isWon ? "won, " : "without pairs, ") + std::to_string(moment));
            const TestFolder device;
            GameRun run(server.address(), device);
            openMap(run);
            PopUpManager::current().closeAllPanels();
            LevelPlayer player([&run](double seconds) { run.play(seconds); });
            ASSERT_TRUE(player.openLevel(12));
            if (isWon) {
                ASSERT_TRUE(player.takeAllTiles());
            } else {
                // The board is left in a state without a possible move, and then the model is told
                // that it is stable, so that it looks at the new situation.
                LevelPlayer::leaveNoFreePair();
                GameModel::current().boardStable();
            }
            run.play(moment);
            server.deletePlayer(run.userId());
            LoadController::current().loadInitEndpoint();
            run.play(30);
            EXPECT_EQ(UserModel::current().maxCompletedLevel(), 0);
            // The reward for the level in progress must not reach the new account, so the sum is
            // exactly that of a new player.
            EXPECT_EQ(UserModel::current().coins(), 500);
            // One panel belongs to the new beginning. A second one would be a remainder of the
            // level, such as its result.
            EXPECT_EQ(PopUpManager::current().panelsNo(), 1);
            MapPlayer newcomer([&run](double seconds) { run.play(seconds); });
            EXPECT_TRUE(newcomer.playUntil(LevelMonitor::isBoardTouchable, 200)) << newcomer.log();
            EXPECT_EQ(GameModel::current().levelNo(), 1);
            // Checked once more after the newcomer has reached a board, because a late result of
            // the old level could otherwise have been counted in the meantime.
            EXPECT_EQ(UserModel::current().maxCompletedLevel(), 0);
        }
}

/// The server does not know of the purchase yet, nor of the victory in a level whose last tile was just taken. The
/// cases on a slow network have no such level.
TEST_F(StartTest, a_deleted_player_gets_only_what_was_paid_for)
{
    // Guests and members, each on a good and on a slow network. The network named here applies
    // after the restart; the purchase itself is made offline in each case.
    for (const auto& [isMember, network] :
         {std::pair{false, "on"}, {false, "slow 8"}, {true, "on"}, {true, "slow 8"}}) {
        SCOPED_TRACE((isMember ? "member, " : "guest, ") + std::string(network));
        const TestFolder device;
        auto run = std::make_unique<GameRun>(server.address(), device);
        run->play(6);
        for (int level = 1; level <= 12; ++level)
            UserModel::current().saveUserScore("endSuccess", {.levelNo = level, .score = 500, .stars = 2});
        if (isMember)
            CallsMap::current().loginUser();
        run->play(6);
        run->command("network off");
        ProductsModel::current().purchaseProduct("1001");
        run->play(10);
        ASSERT_TRUE(run->tap("OK")); // closes the alert about the unfinished purchase
        // The comparison needs a string object, since two plain character pointers would be
        // compared by address.
        if (network == std::string("on")) {
            LevelPlayer player([&run](double seconds) { run->play(seconds); });
            ASSERT_TRUE(player.openLevel(13));
            ASSERT_TRUE(player.takeAllTiles());
            // Only a tenth of a second after the last tile, so the victory is not yet settled when
            // the player is deleted and the game ends.
            run->play(0.1);
        }
        server.deletePlayer(run->userId());
        for (const GameServer::Call& call : server.receivedCalls())
            EXPECT_NE(call.endpoint, "single/saveUserData") << "the server must not keep calls of a deleted player";
        // The game ends abruptly, so the next run has to rely on what the device had stored by
        // then: the unfinished purchase and the old record.
        GameRun::kill(run, device);

        run = std::make_unique<GameRun>(server.address(), device);
        run->command(std::string("network ") + network);
        run->play(6);
        run->tap("Just play");
        run->play(60);
        EXPECT_EQ(UserModel::current().maxCompletedLevel(), 0);
        // The start coins plus one award, for guests and members alike. A smaller sum would mean a
        // lost purchase, a larger one a second delivery or coins from the deleted progress.
        EXPECT_EQ(UserModel::current().coins(), 500 + ProductsModel::current().getProductById("1001")->award.coins);
        EXPECT_EQ(server.playerRecord(run->userId())["userData"]["coins"].integer(), UserModel::current().coins());
    }
}

/// Responses that a broken server, or the login page of a network, may return.
TEST_F(StartTest, invalid_responses_do_not_prevent_a_start)
{
    {
        // Creates the account on a working server. The starts that follow then have something to
        // fall back on.
        GameRun run(server.address(), folder);
        run.play(6);
    }
    // From no text at all to an object of the right shape without content. In between are JSON of
    // the wrong type, a web page, and objects in which single parts have the wrong type.
    for (const char* answer : {"", "[]", "{}", "null", "<html>Welcome to our hotel</html>", "{\"userData\": 7}",
                               "{\"userData\": {}, \"revisions\": [], \"config\": {}}",
                               "{\"userData\": {}, \"revisions\": {}, \"config\": {}}"}) {
        const FixedResponseServer hotel(answer);
        GameRun run(hotel.address() + "/api", folder);
        run.play(6);
        EXPECT_TRUE(SetupMap::DATA_LOADED) << answer;
        EXPECT_TRUE(run.userId().starts_with("GUEST")) << answer;
        // Even the last, well-formed answer must not count as a successful start, otherwise the
        // game would take its empty record for the player's.
        EXPECT_FALSE(LoadController::IS_ENDPOINT_INITED) << answer;
        EXPECT_EQ(UserModel::current().coins(), 500) << answer;
    }
}

TEST_F(StartTest, the_start_stops_waiting_for_a_server_that_does_not_respond)
{
    {
        // The account must be known already, because a first start could not finish without a
        // response.
        GameRun run(server.address(), folder);
        run.play(6);
    }
    GameRun run(server.address(), folder);
    run.command("network silent");
    // Longer than the game is willing to wait. On this network there is not even an error that
    // would end the waiting earlier.
    run.play(40);
    EXPECT_TRUE(SetupMap::DATA_LOADED);
    EXPECT_EQ(UserModel::current().coins(), 500);
    EXPECT_FALSE(LoadController::IS_ENDPOINT_INITED);
}

TEST_F(StartTest, damaged_game_data_is_not_stored)
{
    // Only the game data comes from this server. The start values still come from the real one and
    // merely tell the game to look here.
    const FixedResponseServer files("half a file");
    server.changeGameStartResponses(Value::record({{"assetsPath", files.address() + "/"}}));
    GameRun run(server.address(), folder);
    run.play(6);
    EXPECT_TRUE(SetupMap::DATA_LOADED) << "the packaged data is used instead";
    // 0 means that no revision from the server has been stored. If the broken file had been kept
    // with its number, the game would not request it again.
    EXPECT_EQ(StorageManager::current().gameDataRev(), 0);
}

/// The server announces newer data while the first download is still running. The newer data never arrives.
TEST_F(StartTest, game_data_is_stored_with_the_revision_that_was_requested)
{
    server.changeGameStartResponses(responseWithRevision(500));
    GameRun run(server.address(), folder);
    // Applies only to addresses that contain this text, so the start values arrive at once and the
    // download of revision 500 is left hanging.
    Http::current().setResponseDelay(LONG_DELAY, GAME_DATA);
    run.play(1);
    server.changeGameStartResponses(responseWithRevision(501));
    // Fetches the start values again, so the game hears of revision 501 while it still waits for
    // 500.
    LoadController::current().loadInitEndpoint();
    run.play(1);
    // Replaces the earlier delay: the response for 500 is free to arrive now, and only that for
    // 501 is held back.
    Http::current().setResponseDelay(LONG_DELAY, "rev=501");
    run.play(3);
    // The stored number must be that of the request, not the newest one announced. Otherwise the
    // content of 500 would be kept as 501, and the real 501 would not be loaded any more.
    EXPECT_EQ(StorageManager::current().gameDataRev(), 500);
    EXPECT_TRUE(SetupMap::DATA_LOADED);
}

TEST_F(StartTest, the_start_does_not_wait_long_for_new_game_data)
{
    server.changeGameStartResponses(responseWithRevision(500));
    GameRun run(server.address(), folder);
    Http::current().setResponseDelay(LONG_DELAY, GAME_DATA);
    run.play(5);
    EXPECT_TRUE(SetupMap::DATA_LOADED);
    // After five seconds the player can already begin, with the data that the game brought along.
    EXPECT_TRUE(run.isOnScreen("Just play"));
    EXPECT_EQ(StorageManager::current().gameDataRev(), 0);
    // Lifts the delay, so the download arrives after the start has finished and must still be
    // stored.
    Http::current().setResponseDelay({});
    run.play(3);
    EXPECT_EQ(StorageManager::current().gameDataRev(), 500);
}

/// For each start: the revisions of the game data and of an experiment that the server announces, and those that the
/// device has stored afterwards.
TEST_F(StartTest, new_game_data_is_stored_if_the_server_has_some)
{
    // The starts share one folder, so the order of the rows matters. 400 is older than the stored
    // 500 and is ignored. Experiment 77 replaces 600 although its number is smaller, and stays
    // when it is announced again. Without an experiment the device returns to 600.
    const struct {
        int revision, experiment, kept, keptExperiment;
    } starts[] = {{500, 0, 500, 0},  {400, 0, 500, 0},  {600, 0, 600, 0},
                  {600, 77, 77, 77}, {600, 77, 77, 77}, {600, 0, 600, 0}};
    for (const auto& [revision, experiment, kept, keptExperiment] : starts) {
        server.changeGameStartResponses(
            Value::record({{"revisions", Value::record({{"dataRev", revision}, {"dataRevExperiment", experiment}})}}));
        GameRun run(server.address(), folder);
        run.play(6);
        EXPECT_EQ(StorageManager::current().gameDataRev(), kept) << revision << " " << experiment;
        EXPECT_EQ(StorageManager::current().experimentRev(), keptExperiment) << revision << " " << experiment;
    }
}

/// The data of another version would lack texts and tutorials. Earlier builds stored the data uncompressed.
TEST_F(StartTest, stored_game_data_is_only_used_by_the_version_that_stored_it)
{
    // An earlier version and the current one: the first must be rejected, the second must be used.
    for (const std::string version : {"v15.0.21", SetupMap::VERSION}) {
        {
            GameRun run(server.address(), folder);
            run.play(6);
            // Changes a copy, so that the data with which the running game works keeps its own
            // version.
            const Value kept = LoadController::current().gameData().copy();
            kept.set("DATA_VERSION", version);
            StorageManager& storage = StorageManager::current();
            // Replaces what the start above has stored, before the prepared data is written with
            // its version.
            storage.cacheGameData({}, 0, "", {});
            storage.cacheGameData(kept, 1, version, {});
            run.play(1);
        }
        GameRun run(server.address(), folder);
        // Offline, the game has to choose between the stored and the packaged data, and no
        // download can hide which of them it took.
        run.command("network off");
        run.play(6);
        EXPECT_TRUE(SetupMap::DATA_LOADED);
        // Both sides must agree: the stored version is in use exactly when it is the version of
        // the game.
        EXPECT_EQ(*SetupMap::DATA_VERSION == version, version == SetupMap::VERSION) << version;
    }
}

TEST_F(StartTest, coins_won_while_game_data_is_loading_are_kept)
{
    // Larger than the revisions in the other tests, and still within a 32-bit integer, whose limit
    // is 2'147'483'647.
    constexpr int NEWEST_REVISION = 2'000'000'000;
    GameRun run(server.address(), folder);
    run.play(6);
    Http::current().setResponseDelay(LONG_DELAY, GAME_DATA);
    server.changeGameStartResponses(responseWithRevision(NEWEST_REVISION));
    LoadController::current().loadInitEndpoint(true); // as after a sign-in
    run.play(1);
    // The coins are won after the start values were requested and before the game data has come.
    // Finishing the load must not put back the older sum of 500.
    UserModel::current().addCoins(70);
    run.play(1);
    Http::current().setResponseDelay({});
    run.play(3);
    EXPECT_EQ(StorageManager::current().gameDataRev(), NEWEST_REVISION);
    EXPECT_EQ(UserModel::current().coins(), 570);
    // The server must have the 70 coins as well, since the device could otherwise lose them with
    // the next response.
    EXPECT_EQ(server.playerRecord(run.userId())["userData"]["coins"].integer(), 570);
}

TEST_F(StartTest, the_start_screen_fills_the_screen_after_a_rotation)
{
    GameRun run(server.address(), folder);
    run.play(6);
    // Landscape comes first and then portrait, so the screen has to adapt in both directions
    // within one run.
    for (const auto& [width, height] : {std::pair(960, 540), {540, 960}}) {
        Window::current().resize(width, height);
        run.play(3);
        EXPECT_TRUE(Context::root().isVisible());
        // The first child is drawn below the others, so it is the picture that has to cover the
        // stage.
        const Rect picture =
            ScreensManager::current().getScreen(ScreensMap::START_SCREEN)->childAt(0)->bounds(Context::stage());
        // The picture may be larger than the stage, hence comparisons instead of equality. An edge
        // that fell short would leave an empty strip.
        EXPECT_LE(picture.x, 0) << width;
        EXPECT_GE(picture.right(), AlignUtil::STAGE_WIDTH) << width;
        EXPECT_GE(picture.bottom(), AlignUtil::STAGE_HEIGHT) << width;
        // The stage itself must have turned too. Without this the picture could fill a stage of
        // the old shape and pass.
        EXPECT_EQ(AlignUtil::STAGE_WIDTH > AlignUtil::STAGE_HEIGHT, width > height);
    }
}

TEST_F(StartTest, alerts_tell_of_new_versions_and_notices)
{
    // The notice consists of names of texts, which the game translates: "button_ok" becomes the
    // button "OK".
    const Value notice = Value::record({{"title", "button_yes"}, {"message", "button_no"}, {"button", "button_ok"}});
    // The first row asks for nothing newer and has no notice. In the next two a newer version is
    // announced together with a notice, and the version takes precedence. In the last row only the
    // notice is left.
    const struct {
        const char *minimum, *recommended;
        Value notification;
        const char* button; // "" for no alert
    } cases[] = {{"v15.0.22", "v15.0.22", {}, ""},
                 {"v16", "v17", notice, "Update"},
                 {"", "v15.1", notice, "Update"},
                 {"", "", notice, "OK"}};
    for (const auto& [minimum, recommended, notification, button] : cases) {
        server.changeGameStartResponses(Value::record(
            {{"notification", notification},
             {"revisions", Value::record({{"minRequiredVersion", minimum}, {"recommendedVersion", recommended}})}}));
        GameRun run(server.address(), folder);
        run.play(6);
        EXPECT_EQ(openAlert<UpdateAppAlert>() != nullptr, *button != 0) << minimum << " " << recommended;
    }
}

/// The server sends the notice again when the player signs in.
TEST_F(StartTest, a_notice_that_was_closed_does_not_come_again)
{
    const Value notice = Value::record({{"title", "button_yes"}, {"message", "button_no"}, {"button", "button_ok"}});
    // An alert about a recommended version and one about a notice are closed by different buttons,
    // and both have to stay away afterwards.
    const struct {
        const char* recommended;
        Value notification;
        const char* button;
    } cases[] = {{"v17", {}, "closeButton"}, {"", notice, "OK"}};
    for (const auto& [recommended, notification, button] : cases) {
        const TestFolder device;
        server.changeGameStartResponses(Value::record(
            {{"notification", notification}, {"revisions", Value::record({{"recommendedVersion", recommended}})}}));
        GameRun run(server.address(), device);
        run.play(6);
        ASSERT_TRUE(run.tap(button));
        run.play(1);
        CallsMap::current().loginUser();
        // Looks five times per second for twelve seconds, so that an alert which appears only
        // briefly, or on the way to another screen, is noticed too.
        for (int moment = 0; moment < 60; ++moment) {
            run.play(0.2);
            ASSERT_FALSE(openAlert<UpdateAppAlert>()) << button << ", " << run.screenName();
        }
        // Without a completed sign-in the server would not have sent the notice again, and the
        // loop above would have proved nothing.
        EXPECT_EQ(run.userId(), "100200300");
    }
}

/// The game data tells that the server is in maintenance, and the device stores this data.
TEST_F(StartTest, the_game_can_be_started_after_maintenance)
{
    constexpr int MAINTENANCE_REVISION = 500, NORMAL_REVISION = 501;
    const TestFolder files;
    // The second row is the important one for the stored data: it says that there is maintenance,
    // but offline the player must be able to play. In the last two rows the newer data comes late,
    // and the old data must not raise the alert in the meantime.
    const struct {
        int revision;
        const char* network;
        bool isTold;
    } starts[] = {{MAINTENANCE_REVISION, "on", true}, {MAINTENANCE_REVISION, "off", false},
                  {MAINTENANCE_REVISION, "on", true}, {NORMAL_REVISION, "off", false},
                  {NORMAL_REVISION, "slow 3", false}, {NORMAL_REVISION, "slow 5", false}};
    for (const auto& [number, network, isTold] : starts) {
        SCOPED_TRACE(std::string(number == MAINTENANCE_REVISION ? "maintenance, " : "no maintenance, ") + network);
        GameServer::Options options = SERVER_OPTIONS;
        // Each round has a server of its own, but they share the players, so that the account on
        // the device remains known.
        options.databaseFile = files.path() + "/players";
        options.tableChanges =
            Value::record({{"CONFIG", Value::record({{"INFO_PANEL_SHOW", number == MAINTENANCE_REVISION}})},
                           {"INFO_PANEL_SHOW_CLOSE_BUTTON_ENABLED", false}});
        GameServer own(options);
        own.changeGameStartResponses(responseWithRevision(number));
        TestFolder kept;
        // The starts after the maintenance work on a copy. Each of them thus finds the data of the
        // maintenance, not the data that an earlier one of them has loaded.
        kept.copyFrom(folder);
        GameRun run(own.address(), number == MAINTENANCE_REVISION ? folder : kept);
        run.command(std::string("network ") + network);
        bool wasTold = false;
        // Remembers whether the alert was open at any of the thirty checks, so one that closes
        // again by itself still counts.
        for (int second = 0; second < 30; ++second) {
            run.play(1);
            wasTold = wasTold || openAlert<InfoAlert>();
        }
        EXPECT_EQ(wasTold, isTold);
    }
}

/// The player keeps the alert about the maintenance open, or returns after the maintenance has ended.
TEST_F(StartTest, the_game_continues_after_maintenance)
{
    // Publishes changed game data on the running server. The alert gets no button to close it, so
    // the game has to take it away by itself.
    const auto setMaintenance = [this](bool isOn) {
        server.releaseGameData(Value::record(
            {{"CONFIG", Value::record({{"INFO_PANEL_SHOW", isOn}})}, {"INFO_PANEL_SHOW_CLOSE_BUTTON_ENABLED", false}}));
    };
    // 0 stands for a player who keeps the game open. The others are away for a minute or an hour
    // and return to a server that works again.
    for (const int64_t away : {0, 60, 3600}) {
        SCOPED_TRACE(away);
        const TestFolder device;
        setMaintenance(true);
        GameRun run(server.address(), device);
        run.play(60);
        ASSERT_TRUE(openAlert<InfoAlert>());
        setMaintenance(false);
        if (away > 0)
            run.suspend(away);
        // Nothing tells the game directly that the maintenance is over. It needs some time to ask
        // again.
        run.play(40);
        EXPECT_FALSE(openAlert<InfoAlert>());
        // The tap only works if nothing covers the start screen any more.
        EXPECT_TRUE(run.tap("Just play"));
    }
}

/// The alert about the maintenance is open, or waits until all other panels are closed.
TEST_F(StartTest, maintenance_does_not_block_a_player_without_a_network)
{
    for (const bool isOpen : {true, false}) {
        SCOPED_TRACE(isOpen);
        const TestFolder device;
        GameRun run(server.address(), device);
        openMap(run);
        // Closing one panel can let the next one appear, so this is repeated up to ten times. It
        // stops as soon as the alert about the maintenance is open and leaves it there.
        const auto closeAll = [&run] {
            for (int others = 0; others < 10 && !openAlert<InfoAlert>(); ++others) {
                PopUpManager::current().closeAllPanels();
                run.play(2);
            }
        };
        closeAll();
        // A panel that is open when the maintenance begins, so the alert has to wait behind it.
        Context::dispatcher().send(OpenPanelEvent::GIFTS_PANEL);
        const auto setMaintenance = [this](bool isOn) {
            server.releaseGameData(Value::record({{"CONFIG", Value::record({{"INFO_PANEL_SHOW", isOn}})},
                                                  {"INFO_PANEL_SHOW_CLOSE_BUTTON_ENABLED", false}}));
        };
        setMaintenance(true);
        // The absence of eleven minutes makes the game load the changed data on its return, which
        // the check of the configuration confirms.
        run.suspend(660);
        run.play(3);
        EXPECT_TRUE(Context::config()["INFO_PANEL_SHOW"]);
        // Closing the gifts brings up the waiting alert. In the other round the panel stays, and
        // the alert keeps waiting.
        if (isOpen)
            closeAll();
        ASSERT_EQ(openAlert<InfoAlert>() != nullptr, isOpen);
        run.command("network off");
        run.play(1);
        // Without a network an open alert must have gone, and one that still waits must not come
        // up when the panel before it is closed.
        closeAll();
        EXPECT_EQ(PopUpManager::current().panelsNo(), 0);
        // The server belongs to the fixture, so the next round would otherwise begin in
        // maintenance.
        setMaintenance(false);
    }
}

TEST_F(StartTest, a_long_absence_ends_the_game)
{
    // Five minutes are tolerated and eleven are not, so the limit lies between them.
    for (const auto& [minutes, isOver] : {std::pair(5, false), std::pair(11, true)}) {
        GameRun run(server.address(), folder);
        run.play(3);
        run.application.deactivate();
        run.play(60 * minutes);
        EXPECT_EQ(run.application.isExiting(), isOver) << minutes << " minutes";
        run.application.activate();
    }
}

/// For each device: its size in pixels, and the size that the display stage must have.
TEST_F(StartTest, the_stage_fits_every_screen)
{
    // In the iOS rows the shorter side becomes 768 and the longer one follows from the shape of
    // the screen without its fraction: 768 * 2436 / 1125 = 1662.98 gives 1662. The system matters
    // as well, since the Linux device gets a different width.
    const struct {
        const char* system; // as the device reports it
        int width, height;
        double stageWidth, stageHeight;
    } cases[] = {{"iOS", 1125, 2436, 768, 1662},
                 {"iOS", 750, 1334, 768, 1366},
                 {"Linux", 1080, 1920, 759, 1351},
                 {"iOS", 2048, 1536, 1024, 768}};
    for (const auto& [system, width, height, stageWidth, stageHeight] : cases) {
        // Has to be written before the game starts from this folder. The stream is a temporary, so
        // the file is complete and closed at the end of the statement. For "iOS" it contains
        // {"systemText": "iOS"}.
        std::ofstream(folder.path() + "/device.json") << R"({"systemText": ")" << system << "\"}";
        GameRun run(server.address(), folder, {width, height});
        Window::current().resize(width, height);
        Window::current().send(WindowEvent::RESIZE);
        EXPECT_EQ(AlignUtil::STAGE_WIDTH, stageWidth) << width;
        EXPECT_EQ(AlignUtil::STAGE_HEIGHT, stageHeight) << height;
    }
}

/// A slow start uses the stored game data, and loads the new data afterwards.
TEST_F(StartTest, new_game_data_is_loaded_after_a_slow_start)
{
    // The first start stores revision 500, so that the later ones have data to start with.
    server.changeGameStartResponses(responseWithRevision(500));
    {
        GameRun run(server.address(), folder);
        run.play(6);
    }
    int newest = 500;
    // The rounds build on each other: the first goes from 500 to 501, the second from 501 to 502.
    // Each is played long enough to finish the start in spite of its trouble.
    for (const auto& [trouble, seconds] : {std::pair("network slow 5", 12.0), {"network off", 7.0}}) {
        SCOPED_TRACE(trouble);
        server.changeGameStartResponses(responseWithRevision(++newest));
        GameRun run(server.address(), folder);
        run.command(trouble);
        run.play(seconds);
        // The start was made with the stored data, one revision behind. If the new one were here
        // already, the rest of the round would not test the later download.
        EXPECT_EQ(StorageManager::current().gameDataRev(), newest - 1);
        run.command("network on");
        run.tap("Just play");
        run.play(30);
        // The new revision has to arrive while the player is already playing, without another
        // start.
        EXPECT_EQ(StorageManager::current().gameDataRev(), newest);
    }
}

} // namespace
