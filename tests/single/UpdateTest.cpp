// The game has to load what earlier versions have stored on devices and on the server. Each folder in `earlier` holds
// these files of one player, whose game was killed while many things were unfinished, and a text with the progress that
// they contain. Never change these folders. This command adds a new one:
//
//     KELMARA_LEAVE=NAME build/play/tests/single_tests --gtest_filter='UpdateTest.*kill*'
#include "LevelPlayer.h"
#include "controller/SoundsMap.h"
#include "events/LiveOpsEvent.h"
#include "events/SoundEvent.h"
#include "managers/StorageManager.h"
#include "model/CustomDataModel.h"
#include "model/EndGameLoopModel.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/ItemsModel.h"
#include "model/LiveOpsModel.h"
#include "model/LivesModel.h"
#include "model/MapMerchantModel.h"
#include "model/ProductsModel.h"
#include "model/ProfileModel.h"
#include "services/CallsMap.h"
#include "single/PlayerSummary.h"

#include <cstdlib>
#include <fstream>
#include <sstream>

namespace {

namespace fs = std::filesystem;

// Checks that a player's progress survives a kill of the game and can be read from stored files.
// One test builds a player through the models, cuts the network in two stages, kills the game and
// compares a text of the progress before and after. The other puts each stored folder in place of
// the device's and server's files and compares with the text kept there. Both start offline first,
// so that the text shows what the device holds, and then online, where the waiting calls and the
// purchase have to reach the server exactly once.
const fs::path SAMPLES_FOLDER = "tests/single/earlier";
constexpr const char *DESCRIPTION_FILE = "player.txt", *DATABASE_FILE = "server.db", *PURCHASES_FILE = "store.json";
constexpr int WON_LEVELS = 14; // levels that were won when the merchant came
constexpr const char *PRODUCT = "1001", *COMPLETED_TUTORIAL = "level2_2_play";
constexpr int64_t SAMPLE_TIME = 1'700'001'200'000; // milliseconds since 1970; the stored events still run then

/// Describes the player's progress in the running game, as in the texts of the folders.
std::string describeProgress()
{
    // The text is compared as a whole with the stored ones, so a changed label, order or number
    // format here makes every folder in `earlier` fail.
    std::ostringstream text;
    UserVO& user = *UserModel::current().user();
    const LivesModel& lives = LivesModel::current();
    const EndGameLoopModel& loop = EndGameLoopModel::current();
    const MapMerchantModel& merchant = MapMerchantModel::current();
    CustomDataModel& times = CustomDataModel::current();
    // The failed attempts are read at level 16, which `lose` has played, and the chests below at
    // level 14. Both have to match `playWithUnfinishedCalls`.
    text << "player: " << UserModel::current().userId() << "\n"
         << summarize(Value::record({{"userData", user.toObject()}}))
         << "fails at the next level: " << user.attempt(WON_LEVELS + 2, 0).fails << "\n"
         << "lives: " << lives.fullLives() << " of " << lives.lifeSlots() << "\n";
    for (const char* name : {"key", "item1", "item2", "merchant_level"})
        text << name << ": " << ItemsModel::current().getAmount(name) << " from "
             << ItemsModel::current().getItem(name)->info << "\n";
    for (const char* name : {"lamp", "bomb", "undo"})
        text << name << ": " << HelpersModel::current().getAmount(name) << "\n";
    text << "story: " << ProfileModel::current().storyNo()
         << ", trophies: " << ProfileModel::current().trophies().size() << "\n"
         << "sounds: " << SoundsMap::soundsActive() << ", music: " << SoundsMap::musicActive() << "\n"
         << "taught: " << TutorialsModel::hasCompletedTutorial(COMPLETED_TUTORIAL) << "\n"
         << "chests of the last level: " << Json::write(StorageManager::current().getOpenedChests(WON_LEVELS)) << "\n"
         << "time for the second house: " << times.getPoiTime(2).time << "\n"
         << "zone finished: " << times.finishedZoneTimestamp() << "\n"
         << "loop: set " << loop.currentSet() << ", level " << loop.currentLevel() << "\n"
         << "merchant: after level " << merchant.merchantLevel() << ", " << merchant.progress() << " of "
         << merchant.progressTotal() << " towards the parcel of level " << merchant.getGiftLevel(1) << "\n";
    // An event that the player has not joined adds no line.
    for (const auto& event : LiveOpsModel::current().getOpsByType(LiveOpVO::TYPE_TRAINING))
        if (event->optin)
            text << event->category << ": " << event->maxCompletedLevel() << " levels won\n";
    // These lines stay the same after a kill only if the next start is offline, since a connected
    // game would empty both queues.
    text << "calls wait: " << ServiceCaller::current().hasCallsInQueue() << "\n"
         << "purchases wait: " << UncheckedPurchases::all().size() << "\n";
    return text.str();
}

// Reads the bytes unchanged. A file that can't be opened gives an empty text, so the comparison
// with it fails.
std::string readFile(const fs::path& file)
{
    std::ifstream stream(file, std::ios::binary);
    return {std::istreambuf_iterator<char>(stream), {}};
}

// Members are destroyed in reverse order: the game goes first, then the server, and the folders
// with their files last.
struct UpdateTest : testing::Test {
    TestFolder folder, serverFolder;
    std::unique_ptr<GameServer> server;
    std::unique_ptr<GameRun> run;

    // The database file stays the same at each call, so a new server continues with the players of
    // the previous one.
    void startServer()
    {
        GameServer::Options options = SERVER_OPTIONS;
        options.databaseFile = serverFolder.path() + "/" + DATABASE_FILE;
        options.event = "training";
        server = std::make_unique<GameServer>(options);
    }
    void start(bool isOnline = true)
    {
        // The old game has to be gone before the new one opens the same folder. The assignment
        // alone would destroy it only after the new one was constructed.
        run.reset();
        run = std::make_unique<GameRun>(server->address(), folder);
        // Time never runs backwards: the game continues at the moment of the last kill, or at
        // `SAMPLE_TIME` if there was none.
        Clock::current().setUnixTime(std::max(Clock::current().unixTime(), _now));
        TutorialsModel::TUTORIALS_ENABLED = true;
        if (!isOnline)
            run->command("network off");
        run->play(6);
    }
    void kill()
    {
        // The time is read while the game still runs, for the next `start`.
        _now = Clock::current().unixTime();
        GameRun::kill(run, folder);
    }

    // Wins a level without playing it, by telling each model what it has to know. Level 14, for
    // example, gets 414 points and 1 + 14 % 3 = 3 stars. The life taken at the start is given back
    // at the end.
    static void win(int levelNo)
    {
        UserModel& user = UserModel::current();
        MapMerchantModel::current().startGame(levelNo);
        LivesModel::current().removeLife(levelNo, false, 0, 0);
        user.endAttempt(GameModel::END_SUCCESS, levelNo, 0);
        user.saveUserScore(GameModel::END_SUCCESS,
                           {.levelNo = levelNo, .score = 400 + levelNo, .stars = 1 + levelNo % 3, .ttf = 60});
        MapMerchantModel::current().endGame(levelNo, true, false);
        LivesModel::current().addLife();
    }
    // In contrast to `win`, the life is not given back, and the merchant hears nothing of the
    // attempt.
    static void lose(int levelNo)
    {
        UserModel& user = UserModel::current();
        LivesModel::current().removeLife(levelNo, false, 0, 0);
        user.startAttempt(false, levelNo, 0);
        user.saveUserScore(GameModel::END_MOVESOUT, {.levelNo = levelNo, .isLost = true});
    }
    void winEventLevel()
    {
        LiveOpsModel& events = LiveOpsModel::current();
        const auto training = events.getOpsByType(LiveOpVO::TYPE_TRAINING);
        ASSERT_TRUE(!training.empty() && training.front()->optin);
        events.openEvent(training.front()->event_id);
        run->play(6);
        // Closes what has opened over the event, so that the tap reaches the level's button.
        PopUpManager::current().closeAllPanels();
        run->play(1);
        ASSERT_TRUE(run->tap("level1"));
        run->play(1.5);
        ASSERT_TRUE(run->tap("Play"));
        LevelPlayer player([this](double seconds) { run->play(seconds); });
        ASSERT_TRUE(player.playUntil([] { return GameModel::current().playing && LevelPlayer::board(); }));
        ASSERT_TRUE(player.winLevel());
        run->play(3);
    }
    /// Plays until the responses to some calls are lost, others are not sent yet, and the server does not know a
    /// purchase.
    void playWithUnfinishedCalls()
    {
        start();
        for (int level = 1; level <= WON_LEVELS; ++level)
            win(level);
        CallsMap::current().setTutorialStep(COMPLETED_TUTORIAL);
        CallsMap::current().startEndGame(7, 10);
        CallsMap::current().completeEndGame(7, 1, Value::record({{"coins", 10}}), false);
        CallsMap::current().awardTrophy(3);
        run->play(2);
        start();
        Context::dispatcher().send(LiveOpsEvent::CHECK_NEW_EVENTS);
        run->play(2);
        winEventLevel();

        ItemsModel::current().addItem("item1", 1, "1");
        ItemsModel::current().addItem("item2", 1, "2");
        HelpersModel::current().addHelpers("lamp", 2);
        ProfileModel::current().setStory(2);
        UserModel::current().setLocale("de");
        Context::dispatcher().send(SoundEvent::TOGGLE_SOUNDS);
        StorageManager::current().setOpenedChests(WON_LEVELS, Value::list({"item1", 0, 0}));
        CustomDataModel::current().updatePoiTime({.levelId = 2, .time = 33, .entries = 1});
        run->play(2);

        // From here on the server gets the calls, but the game never hears the responses. It has
        // to send them again after the kill, and the server must not count the coins and level 15
        // twice.
        run->command("network deaf");
        UserModel::current().addCoins(45);
        win(WON_LEVELS + 1);
        // Leaves time for the calls to go out before the network is off. Otherwise they would
        // belong to the unsent ones that follow.
        run->play(0.5);
        run->command("network off");
        UserModel::current().pay(20);
        HelpersModel::current().addHelpers("bomb", 1);
        lose(WON_LEVELS + 2);
        ProductsModel::current().purchaseProduct(PRODUCT);
        run->play(5);
    }
    // Needs a killed game, so that the files of the device no longer change.
    void writeSample(const fs::path& place, const std::string& words)
    {
        server.reset(); // completes its database file
        fs::create_directories(place);
        std::ofstream(place / DESCRIPTION_FILE) << words;
        for (const fs::path& file :
             {folder.path() / fs::path(SetupMap::STORAGE_NAME), folder.path() / fs::path(PURCHASES_FILE),
              serverFolder.path() / fs::path(DATABASE_FILE)})
            fs::copy(file, place);
        // The test goes on after the sample is written, with a server on the same database.
        startServer();
    }
    void expectAllArrivesOnce()
    {
        // Taken before the connection is back, while the purchase has not been credited yet.
        const int coins = UserModel::current().coins();
        start();
        run->play(10);
        EXPECT_FALSE(ServiceCaller::current().hasCallsInQueue());
        EXPECT_TRUE(UncheckedPurchases::all().empty());
        // A lost purchase would leave the sum too low, and one that is credited twice would make
        // it too high by the same award.
        EXPECT_EQ(UserModel::current().coins(), coins + ProductsModel::current().getProductById(PRODUCT)->award.coins);
        EXPECT_EQ(deviceSummary(), summarize(server->playerRecord(run->userId())));
        // Reads the file itself, not the model, to see that the storage has been written again in
        // the present format.
        const auto file = Amf3::read(Files::current().writableFolder.read(SetupMap::STORAGE_NAME).value_or(""));
        EXPECT_EQ((*file)["version"].integer(), StorageManager::VERSION);
    }

private:
    int64_t _now = SAMPLE_TIME;
};

TEST_F(UpdateTest, a_kill_with_unfinished_calls_loses_nothing)
{
    startServer();
    playWithUnfinishedCalls();
    const std::string before = describeProgress();
    kill();
    // Without the variable nothing is written, and the test only checks the kill.
    if (const char* name = std::getenv("KELMARA_LEAVE"))
        writeSample(SAMPLES_FOLDER / name, before);
    // Offline, the server can't fill in anything that the device has lost.
    start(false);
    EXPECT_EQ(describeProgress(), before);
    expectAllArrivesOnce();
}

TEST_F(UpdateTest, everything_that_earlier_versions_have_stored_is_loaded)
{
    for (const fs::directory_entry& left : fs::directory_iterator(SAMPLES_FOLDER)) {
        SCOPED_TRACE(left.path());
        // Both have to let go of their files before these are replaced, the game before the server
        // that it talks to.
        run.reset();
        server.reset();
        // Files of the previous folder are overwritten, so the order of the folders doesn't
        // matter.
        fs::copy(left, folder.path(), fs::copy_options::overwrite_existing | fs::copy_options::recursive);
        fs::copy(left.path() / DATABASE_FILE, serverFolder.path(), fs::copy_options::overwrite_existing);
        startServer();
        start(false);
        EXPECT_EQ(describeProgress(), readFile(left.path() / DESCRIPTION_FILE));
        expectAllArrivesOnce();
    }
}

} // namespace
