/*
 * Prepares the device folder and the server's database that a benchmark then opens through
 * folders. First the real game is played as member0 until the server has received all wins. Then
 * the same database is opened directly to copy that record to the friends. This order is needed
 * because the second step reads what the first has written.
 */
#pragma once

#include "Accounts.h"
#include "GameScene.h"
#include "Progress.h"
#include "managers/StorageManager.h"
#include "model/UserModel.h"
#include "native/DebugCommands.h"
#include "service/ServiceCaller.h"
#include "services/CallsMap.h"

/// A player who has won nearly all levels, with several attempts at each, and has 50 friends who have done the same.
/// Three more such players use the same device. The first start of the program creates all of them with the real game
/// and server.
struct Veteran {
    static constexpr int LEVELS = 2500, FRIEND_COUNT = 50, PLAYERS_ON_DEVICE = 4, GIFT_COUNT = 100;

    // The database is a file and not in memory, so GameScene leaves the device folder in place
    // when it is destroyed, and later scenes find the progress.
    static GameScene::Folders folders()
    {
        const std::string folder = (std::filesystem::temp_directory_path() / "kelmara-veteran").string();
        return {folder + "/device", folder + "/server.db"};
    }
    static void create()
    {
        const std::filesystem::path device = folders().device;
        std::filesystem::remove_all(device.parent_path());
        std::filesystem::create_directories(device);
        winLevels();
        makeFriends();
    }
    static void removeFolders() { std::filesystem::remove_all(std::filesystem::path(folders().device).parent_path()); }

private:
    static std::string memberId(int number) { return "member" + std::to_string(number); }

    static void winLevels()
    {
        GameScene scene(folders());
        scene.player.play(6);
        DebugCommands::current().run("login as " + memberId(0));
        CallsMap::current().loginUser();
        scene.player.play(10);
        Progress::winLevelsUpTo(LEVELS);
        UserVO& user = *UserModel::current().user();
        const int64_t now = ServerClock::current().now();
        for (auto& [number, level] : user.levels)
            for (int stage = 0; stage < 3; ++stage) {
                // Higher levels lie further back: the times of level 10 are now - 10000 and now -
                // 9000, those of level 2500 are now - 2500000 and now - 2250000.
                user.attempt(number, stage) = {stage, 1, now - 1000 * number, now - 900 * number, stage, 90};
                level.firstStartTime = level.lastStartTime = now - 1000 * number;
                StorageManager::current().setOpenedChests(number, Value::list({"item1", "undo", "coins"}));
                CallsMap::current().saveUserData({.levelNo = number,
                                                  .score = level.highScore,
                                                  .stars = level.stars,
                                                  .difficulty = stage,
                                                  .ttf = 90});
            }
        UserModel::current().updateSO();
        while (ServiceCaller::current().hasCallsInQueue())
            scene.player.play(1);
        StorageManager& storage = StorageManager::current();
        const Value record = storage.getUserData();
        // Starts at 1, since number 0 is the player who is signed in.
        for (int number = 1; number < PLAYERS_ON_DEVICE; ++number)
            for (const auto [key, value] : record.members())
                storage.getUserData(memberId(number)).set(key, value.copy());
        storage.flushData();
        scene.player.play(1);
    }
    static void makeFriends()
    {
        Accounts accounts({.databaseFile = folders().database, .now = [] { return int64_t{0}; }});
        const Value record = accounts.find(memberId(0)), gifts = record["server"]["gifts"];
        for (int number = 1; number <= FRIEND_COUNT; ++number) {
            // One record serves for all friends: store writes it as text, so changing the id later
            // does not affect those already stored.
            record["userData"].set("userId", memberId(number));
            accounts.store(memberId(number), record);
        }
        // Added after the friends are stored, so that only member0 gets these gifts. The remainder
        // spreads the senders over member1 to member50: gifts 0 and 50 both come from member1.
        for (int number = 0; number < GIFT_COUNT; ++number)
            gifts.add(Value::record(
                {{"id", "gift" + std::to_string(number)},
                 {"from", Value::record({{"id", memberId(number % FRIEND_COUNT + 1)}, {"name", memberId(number)}})},
                 {"to", Value::record({{"id", memberId(0)}, {"name", memberId(0)}})},
                 {"data", Value::record({{"gift", "life"}, {"qty", 1}})}}));
        // The loop above has left the last friend's id in the record.
        record["userData"].set("userId", memberId(0));
        accounts.store(memberId(0), record);
    }
};
