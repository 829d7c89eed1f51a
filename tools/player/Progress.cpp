/*
 * Gives progress by writing results straight into the user's data, with no level played. Level
 * results come first, then the check of completed levels that builds on them, then the story
 * pages.
 */
#include "Progress.h"

#include "controller/CheatController.h"
#include "model/ProfileModel.h"
#include "model/UserModel.h"
#include "services/Context.h"

void Progress::winLevelsUpTo(int levelNo)
{
    UserVO& user = *UserModel::current().user();
    // Stars cycle through 2, 3, 1 for levels 1, 2, 3. Only the last level gets the cheat score.
    for (int no = 1; no <= levelNo; ++no)
        user.levels[no] = {.highScore = no == levelNo ? CheatController::CHEAT_SCORE : 5'000,
                           .stars = 1 + no % 3,
                           .wins = 1,
                           .hasResult = true};
    CheatController::current().checkCompletedLevels();
    ProfileModel& profile = ProfileModel::current();
    for (int world = WorldPlan::WORLD_COUNT; world > 0; --world)
        profile.setStory(profile.unseenStoryPage(world));
}

void Progress::setLastReleasedLevel(int lastLevel)
{
    Context::config().set("LEVELS_BATCHING", Value::record({{"maxLevel", lastLevel}}));
}
