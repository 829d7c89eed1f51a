#pragma once

#include "utils/Fields.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

/// How the player did at one stage of a level; by it the next deal is chosen. Times are the server's, in seconds.
struct AttemptVO {
    int fails = 0;
    int closeFails = 0; // with few tiles left
    int64_t firstTime = 0;
    int64_t lastTime = 0;
    int rigMode = 0;      // of the last one: 0 as it came, 1 rigged, 2 easy
    int timeToFinish = 0; // of the last one, in seconds; 0 when it was lost

    friend bool operator==(const AttemptVO&, const AttemptVO&) = default;
};

/// What a player has reached in a level.
struct LevelResultVO {
    int highScore = 0;
    int stars = 0;
    int wins = 0;
    int fails = 0;
    int closeLosses = 0;
    std::vector<std::optional<AttemptVO>> stages;
    bool isPlayed = false; // to its end, at least once

    // Of this run of the game alone.
    int sessionFails = 0;
    std::string rigMode = {};
};

/// The player: who it is, what it has, how far it got. The server and the device keep it in the same form, in which the
/// results of all levels are lists side by side.
class UserVO {
public:
    std::string userId;
    std::string username;
    std::string photoPath;
    std::string locale;
    int points = 0;
    int xpLevel = 0;
    int coins = 0;
    int cash = 0;
    std::vector<int> chests; // that were opened
    Value ratings = Value::record();
    int64_t firstAttempt = 0; // since the newest level was last won
    int64_t lastAttempt = 0;
    int lastPackagePurchased = 0;
    std::map<int, LevelResultVO> levels; // by number
    std::map<int, int64_t> levelFirstAttempts, levelLastAttempts;

    UserVO() = default;
    explicit UserVO(const Value& source);
    Value toObject() const;

    /// Reads the lists of any record that has them: friends come in the same form.
    static std::map<int, LevelResultVO> processLevelsData(const Value& record);

    /// None for a level that was never tried.
    const LevelResultVO* level(int number) const;
    /// Made when it is missing.
    AttemptVO& attempt(int levelNo, int stage);

    static void fields(auto&& field)
    {
        field("userId", &UserVO::userId);
        field("username", &UserVO::username);
        field("photoPath", &UserVO::photoPath);
        field("locale", &UserVO::locale);
        field("points", &UserVO::points);
        field("xpLevel", &UserVO::xpLevel);
        field("coins", &UserVO::coins);
        field("cash", &UserVO::cash);
        field("chests", &UserVO::chests);
        field("ratings", &UserVO::ratings);
        field("lastPackagePurchased", &UserVO::lastPackagePurchased);
    }
};
