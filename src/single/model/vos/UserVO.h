#pragma once

#include "utils/Fields.h"

#include <array>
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
    std::array<std::optional<AttemptVO>, 3> stages;
    bool isPlayed = false; // to its end, at least once

    // Of its boards on this device, by the server's time; 0 before the first.
    int64_t firstStart = 0;
    int64_t lastStart = 0;

    int sessionFails = 0; // of this run of the game alone
};

/// The player: who it is, what it has, how far it got. The server tells the results of all levels in lists side by
/// side, and so did the stores of earlier versions. The device keeps them in a few bytes each, since whatever a player
/// does writes them all.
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
    using Levels = std::map<int, LevelResultVO>;
    Levels levels; // by number

    UserVO() = default;
    explicit UserVO(const Value& source);
    /// With its levels, which take long to read: `Workers` can do it.
    UserVO(const Value& source, Levels levels);
    static Levels readLevels(std::string_view packed);
    /// What `readLevels` reads, of a record in the device's own form.
    static std::string_view packedLevels(const Value& record);
    /// As the device keeps it.
    Value toObject() const;
    /// Puts what the server has told, or an earlier version has stored, into the device's own form. `Workers` can do
    /// it.
    static void shorten(const Value& record);
    /// Whether the first level that it tells of has a score.
    static bool hasScore(const Value& record);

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
