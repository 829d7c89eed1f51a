#pragma once

#include "controller/CallsMap.h"
#include "controller/CheatController.h"
#include "single/GameTest.h"

/// Mara has played on another phone, and signs in on this one.
struct NewPhoneTest : GameTest {
    using GameTest::GameTest;

    /// So far she has come there.
    void playElsewhere(int won)
    {
        CallsMap::current().loginUser();
        run->play(4);
        for (int level = 1; level <= won; ++level)
            CallsMap::current().saveUserData(
                {.levelNo = level, .score = level == won ? CheatController::MARK : 5000, .stars = 1});
        run->play(3);
        start();
        run->play(3);
        ASSERT_EQ(UserModel::current().maxCompletedLevel(), won);
    }
    void takeNewPhone()
    {
        run.reset();
        std::filesystem::remove_all(folder.path());
        std::filesystem::create_directories(folder.path());
        start();
    }
};
