#pragma once

#include "utils/Fields.h"

#include <array>
#include <map>
#include <optional>
#include <string>
#include <vector>

/// The player's attempts at one of the three tasks of a level. They decide how difficult the next deal is. Times are
/// server times in seconds.
struct AttemptVO {
    int fails = 0;
    int closeFails = 0; // lost with only a few tiles left
    int64_t firstAttemptTime = 0;
    int64_t lastAttemptTime = 0;
    int rigMode = 0;      // of the last attempt, see `PredictionLevelSystem::RigMode`
    int timeToFinish = 0; // estimated seconds for the whole board, from the last attempt; 0 if it was lost

    friend bool operator==(const AttemptVO&, const AttemptVO&) = default;
};

struct LevelResultVO {
    int highScore = 0;
    int stars = 0;
    int wins = 0;
    int fails = 0;
    int closeFails = 0;
    std::array<std::optional<AttemptVO>, 3> attempts;
    bool hasResult = false; // at least one attempt was played to its end

    // When the level was first and last started on this device, in seconds of server time; 0 if it never was.
    int64_t firstStartTime = 0;
    int64_t lastStartTime = 0;

    int sessionFails = 0; // lost attempts since the game was started
};

/// The player record: name, money, and the results of all levels. The server sends the results as parallel lists, and
/// earlier versions stored them like that. Now the device packs them into a few bytes for each level, because every
/// change writes the whole record.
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
    std::vector<int> chests;         // numbers of the opened chests
    Value ratings = Value::record(); // true for each platform on which the player has rated the game
    int64_t firstAttempt = 0;        // server time of the first attempt since the player won a new level
    int64_t lastAttempt = 0;
    int lastPackagePurchased = 0;
    using Levels = std::map<int, LevelResultVO>;
    Levels levels; // by level number

    UserVO() = default;
    explicit UserVO(const Value& source);
    /// Uses levels that were read before on a worker thread, since that takes long.
    UserVO(const Value& source, Levels levels);
    static Levels readLevels(std::string_view packed);
    /// The part of a stored record that `readLevels` reads.
    static std::string_view packedLevels(const Value& record);
    /// The record as it is stored on the device.
    Value toObject() const;
    /// Packs the levels of a record from the server or from an earlier version, unless they are packed. Takes long, so
    /// it can run on a worker thread.
    static void packLevelsInRecord(const Value& record);
    /// Returns true if the first level in the record has a score.
    static bool hasFirstLevelScore(const Value& record);

    /// Returns nullptr if the level was never tried.
    const LevelResultVO* level(int number) const;
    /// The attempts at a task of the level; created if they are missing.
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
