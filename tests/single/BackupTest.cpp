// A new phone that was set up from the old one's backup, while the old one may be played on.
#include "events/OpenAlertEvent.h"
#include "events/ScreenEvent.h"
#include "single/NewPhoneTest.h"
#include "single/OtherDevice.h"

#include <fstream>

namespace {

struct BackupTest : NewPhoneTest {
    TestFolder newPhone;

    static void name(const TestFolder& device, const char* id)
    {
        std::ofstream(device.path() + "/device.json") << R"({"uniqueId": ")" << id << "\"}";
    }
    void SetUp() override
    {
        name(folder, "old");
        GameTest::SetUp();
    }
    void backUp() const
    {
        newPhone.copy(folder);
        name(newPhone, "new");
    }
    void takeNewPhone()
    {
        run.reset();
        run = std::make_unique<GameRun>(server.address(), newPhone);
    }
};

/// The server has to hear first what waited then.
TEST_F(BackupTest, shows_no_map_of_a_month_ago)
{
    playElsewhere(14);
    run->command("network off");
    UserModel::current().addCoins(5);
    run->play(1);
    backUp();
    run->command("network on");
    run->play(20);
    for (int level = 15; level <= 44; ++level)
        OtherDevice{server}.win(level);
    takeNewPhone();
    run->command("network slow 3");
    do
        run->play(0.1);
    while (run->screen() == ScreensMap::START_SCREEN);
    EXPECT_EQ(run->screen(), ScreensMap::MAP_SCREEN);
    EXPECT_EQ(UserModel::current().maxCompletedLevel(), 44);

    takeNewPhone();
    run->command("network silent");
    run->play(6);
    EXPECT_TRUE(SetupMap::DATA_LOADED) << "by now the record is its own";
}

/// It is made while the game lies in a pocket.
TEST_F(BackupTest, loses_nothing_of_what_both_phones_report)
{
    const int coins = UserModel::current().coins();
    run->command("network off");
    UserModel::current().addCoins(5);
    run->play(1);
    backUp();
    run->freeze(SetupMap::MAX_APP_SUSPENDED_TIME);
    UserModel::current().addCoins(500);
    run->play(1);
    takeNewPhone();
    run->play(6);
    EXPECT_EQ(stored()["userData"]["coins"].whole(), coins + 5);
    start();
    EXPECT_EQ(stored()["userData"]["coins"].whole(), coins + 5 + 500);
    EXPECT_EQ(UserModel::current().coins(), coins + 5 + 500);
}

/// On the old phone he has signed in since, for the first time.
TEST_F(BackupTest, promises_no_coins_that_he_has_had)
{
    UserModel::current().saveUserScore("endSuccess", {.levelNo = 1, .score = 900, .stars = 3}); // or a story comes
    run->play(1);
    backUp();
    CallsMap::current().loginUser();
    run->play(4);
    const int coins = UserModel::current().coins();
    takeNewPhone();
    run->play(6);
    EXPECT_TRUE(run->tap("Just play"));
    run->play(6);
    run->loadPanels();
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
