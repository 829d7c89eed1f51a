// A new phone is set up from the backup of an old one. The player may go on playing on the old phone.
#include "events/OpenAlertEvent.h"
#include "events/ScreenEvent.h"
#include "single/NewPhoneTest.h"
#include "single/OtherDevice.h"

#include <fstream>

namespace {

struct BackupTest : NewPhoneTest {
    TestFolder newPhone;

    static void setDeviceId(const TestFolder& device, const char* id)
    {
        std::ofstream(device.path() + "/device.json") << R"({"uniqueId": ")" << id << "\"}";
    }
    void SetUp() override
    {
        setDeviceId(folder, "old");
        GameTest::SetUp();
    }
    void backUp() const
    {
        newPhone.copyFrom(folder);
        setDeviceId(newPhone, "new");
    }
    void startNewPhone()
    {
        run.reset();
        run = std::make_unique<GameRun>(server.address(), newPhone);
    }
};

/// The backup contains a call that was not sent yet. The server has to receive it before it returns the player's
/// record.
TEST_F(BackupTest, the_map_shows_levels_that_were_won_after_the_backup)
{
    signInAndWinLevels(14);
    run->command("network off");
    UserModel::current().addCoins(5);
    run->play(1);
    backUp();
    run->command("network on");
    run->play(20);
    for (int level = 15; level <= 44; ++level)
        OtherDevice{server}.winLevel(level);
    startNewPhone();
    run->command("network slow 3");
    do
        run->play(0.1);
    while (run->screenName() == ScreensMap::START_SCREEN);
    EXPECT_EQ(run->screenName(), ScreensMap::MAP_SCREEN);
    EXPECT_EQ(UserModel::current().maxCompletedLevel(), 44);

    startNewPhone();
    run->command("network silent");
    run->play(6);
    EXPECT_TRUE(SetupMap::DATA_LOADED)
        << "the new phone has stored the record, so this start does not wait for the server";
}

/// The game is in the background while the backup is made.
TEST_F(BackupTest, coins_from_both_phones_are_added)
{
    const int coins = UserModel::current().coins();
    run->command("network off");
    UserModel::current().addCoins(5);
    run->play(1);
    backUp();
    run->suspend(SetupMap::MAX_APP_SUSPENDED_TIME);
    UserModel::current().addCoins(500);
    run->play(1);
    startNewPhone();
    run->play(6);
    EXPECT_EQ(storedRecord()["userData"]["coins"].integer(), coins + 5);
    start();
    EXPECT_EQ(storedRecord()["userData"]["coins"].integer(), coins + 5 + 500);
    EXPECT_EQ(UserModel::current().coins(), coins + 5 + 500);
}

/// After the backup, the player has signed in on the old phone and got the coins for the first sign-in.
TEST_F(BackupTest, the_coins_for_the_first_sign_in_are_offered_once)
{
    // Without a victory the game would begin with its story.
    UserModel::current().saveUserScore("endSuccess", {.levelNo = 1, .score = 900, .stars = 3});
    run->play(1);
    backUp();
    CallsMap::current().loginUser();
    run->play(4);
    const int coins = UserModel::current().coins();
    startNewPhone();
    run->play(6);
    EXPECT_TRUE(run->tap("Just play"));
    run->play(6);
    run->loadPanelAssets();
    PopUpManager::current().closeAllPanels();
    CallsMap::current().loginUser();
    for (int moment = 0; moment < 50; ++moment) {
        run->play(0.2);
        EXPECT_FALSE(PopUpManager::current().getPanel(OpenAlertEvent::AWARD_COIN_ALERT.name));
    }
    EXPECT_TRUE(Context::isFBConnected());
    EXPECT_EQ(UserModel::current().coins(), coins);
}

} // namespace
