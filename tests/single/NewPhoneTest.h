#pragma once

#include "controller/CheatController.h"
#include "services/CallsMap.h"
#include "single/GameTest.h"

/// The player has an account from an old phone, and signs in on a new one.
struct NewPhoneTest : GameTest {
    using GameTest::GameTest;

    /// Signs in and wins the first `won` levels, on the old phone.
    void signInAndWinLevels(int won)
    {
        CallsMap::current().loginUser();
        run->play(4);
        for (int level = 1; level <= won; ++level)
            CallsMap::current().saveUserData(
                {.levelNo = level, .score = level == won ? CheatController::CHEAT_SCORE : 5000, .stars = 1});
        run->play(3);
        start();
        run->play(3);
        ASSERT_EQ(UserModel::current().maxCompletedLevel(), won);
    }
    void switchToNewPhone()
    {
        run.reset();
        std::filesystem::remove_all(folder.path());
        std::filesystem::create_directories(folder.path());
        start();
    }
};
