/*
 * Checks that stored data reaches the disk, survives a restart and stays readable after failed
 * writes, damage or a killed process. Tests change data through one storage manager and often open
 * another with the same file name, which sees just what was saved. The application's writable
 * folder is a test folder, and application.play runs the frames in which requested writes happen.
 */
#include "TestFolder.h"
#include "app/Application.h"
#include "files/Files.h"
#include "managers/MobileStorageManager.h"

#include <csignal>
#include <fstream>
#include <gtest/gtest.h>
#include <sys/wait.h>

namespace {

struct StorageManagerTest : testing::Test {
    TestFolder folder;
    Application application{{.isClockHeld = true, .writableFolder = folder.path()}};
};

TEST_F(StorageManagerTest, data_is_still_there_after_a_restart)
{
    std::string device;
    {
        MobileStorageManager storage("store");
        EXPECT_EQ(storage.activeUser(), "unidentified");
        storage.setActiveUser("mara");
        storage.getUserData().set("music", false);
        // Stored out of order and with gaps, to show that the number is a key and not a position.
        // Number 4 was never set and yields a default list of three entries.
        storage.setOpenedChests(13, Value::list({"item2", 0, 0}));
        storage.setOpenedChests(3, Value::list({"item1", 0, 0}));
        device = storage.deviceId();
    }
    MobileStorageManager storage("store");
    EXPECT_EQ(storage.activeUser(), "mara");
    EXPECT_TRUE(storage.getUserData().has("music"));
    EXPECT_EQ(storage.getOpenedChests(3)[0].text(), "item1");
    EXPECT_EQ(storage.getOpenedChests(13)[0].text(), "item2");
    EXPECT_EQ(storage.getOpenedChests(4).size(), 3u);
    EXPECT_EQ(storage.deviceId(), device);
    EXPECT_TRUE(device.starts_with("GUDID"));
}

TEST_F(StorageManagerTest, getUserData_returns_the_stored_record_and_no_copy)
{
    MobileStorageManager storage("store");
    storage.getUserData().set("music", false);
    EXPECT_TRUE(storage.getUserData().has("music"));
}

TEST_F(StorageManagerTest, data_is_written_at_the_end_of_the_frame)
{
    MobileStorageManager storage("store");
    storage.setActiveUser("mara");
    storage.getUserData().set("coins", 20);
    // This only requests a write. The file appears when the next frame has run.
    storage.flushData();
    EXPECT_FALSE(Files::current().writableFolder.has("store"));
    application.play(0.02);
    EXPECT_TRUE(Files::current().writableFolder.has("store"));
}

/// A folder with the name of the file makes the first write fail.
TEST_F(StorageManagerTest, tries_a_failed_write_again)
{
    MobileStorageManager storage("store");
    const std::filesystem::path file = folder.path() + "/store";
    std::filesystem::create_directories(file / "in the way");
    storage.getUserData().set("coins", 20);
    storage.flushData();
    application.play(1);
    std::filesystem::remove_all(file);
    // No further flush is requested; the earlier request must still be pending and succeed now
    // that the path is free.
    application.play(5);
    EXPECT_TRUE(Files::current().writableFolder.has("store"));
}

TEST_F(StorageManagerTest, keeps_game_data_until_its_revision_or_version_changes)
{
    MobileStorageManager storage("store");
    const auto cache = [&storage](const char* data, int rev, const char* version, int graphics) {
        storage.cacheGameData(data, rev, version, Value::record({{"graphicsRev", graphics}}));
        return storage.gameData().text() + std::to_string(storage.graphicsRev());
    };
    EXPECT_EQ(storage.externalPath(), ".");
    EXPECT_EQ(cache("a", 1, "v1", 1), "a1");
    // Revision and version are unchanged, so the data stays "a", while the graphics revision is
    // taken over as 2. The new version in the next call replaces the data as well.
    EXPECT_EQ(cache("b", 1, "v1", 2), "a2");
    EXPECT_EQ(cache("c", 1, "v2", 3), "c3");
    EXPECT_EQ(MobileStorageManager("store").gameData().text(), "c");
}

TEST_F(StorageManagerTest, a_damaged_file_counts_as_missing)
{
    std::ofstream(folder.path() + "/store") << "no store at all";
    MobileStorageManager storage("store");
    EXPECT_EQ(storage.activeUser(), "unidentified");
    EXPECT_EQ(MobileStorageManager("store").activeUser(), "unidentified");
}

TEST_F(StorageManagerTest, the_file_is_complete_after_the_game_was_killed_at_any_moment)
{
    // The temporary manager is destroyed at the end of this statement, so the user is saved before
    // the first child starts.
    MobileStorageManager("store").setActiveUser("mara");
    for (int round = 0; round < 30; ++round) {
        const pid_t child = fork();
        if (child == 0) { // the child process writes until it is killed
            MobileStorageManager storage("store");
            const Value record = storage.getUserData();
            for (int i = 0;; ++i) {
                record.set("count", i);
                // The length follows from the count: 9 gives 9 % 7 = 2 and thus 40,000 characters.
                // A file that mixed two writes would break this relation, which the parent checks
                // below.
                record.set("text", std::string(static_cast<size_t>(i % 7) * 20'000, 'x'));
                storage.flushData();
                storage.flushNow();
            }
        }
        // The delay grows from 500 to 4473 microseconds over the rounds, so the kill hits
        // different moments of writing.
        usleep(static_cast<useconds_t>(500 + round * 137));
        kill(child, SIGKILL);
        // Waiting ensures that the child has ended before the parent opens the same file.
        waitpid(child, nullptr, 0);
        MobileStorageManager storage("store");
        ASSERT_EQ(storage.activeUser(), "mara") << "round " << round;
        const Value record = storage.getUserData();
        EXPECT_EQ(record["text"].view().size(), static_cast<size_t>(record["count"].integer() % 7) * 20'000);
    }
}

} // namespace
