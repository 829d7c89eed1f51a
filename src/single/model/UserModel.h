#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "events/PendingAction.h"
#include "model/vos/LevelVO.h"
#include "records/LevelResult.h"
#include "records/MoneyVO.h"
#include "records/UserVO.h"

#include <algorithm>
#include <array>
#include <functional>
#include <optional>
#include <string>
#include <utility>

/// The player record: money, results of levels and progress. It is loaded from the server or the device, and stored on
/// the device after every change.
class UserModel : public Owner, public Current<UserModel> {
public:
    static constexpr const char *COINS_CURRENCY = MoneyVO::COINS, *CASH_CURRENCY = MoneyVO::CASH, *LIVES = "lives";
    static constexpr const char* DEFAULT_LOCALE = "en";

    /// The points, cash and coins of each experience level. Without this table, players get no experience.
    inline static Static<Value> EXPERIENCE_LEVELS;
    // ---- currencies of some rewards
    static constexpr const char* LOCKS_CURRENCY = COINS_CURRENCY;
    static constexpr const char* STARS_CURRECY = COINS_CURRENCY;
    static constexpr const char* RATE_GAME_CURRENCY = COINS_CURRENCY;
    static constexpr std::string_view MERGE_GUEST_CURRENCY = COINS_CURRENCY;

    explicit UserModel(EventSender& dispatcher) : _dispatcher(dispatcher) {}

    /// Reads the record from the server's answer or the device's store. Without a record a new player begins.
    void loadUserData(const Value& source);
    /// Takes the levels of a record, which another thread has read, so that `loadUserData` finds them ready.
    void setDecodedLevels(const Value& record, UserVO::Levels&& levels)
    {
        _decodedLevels = {record, std::move(levels)};
    }
    const UserVO::Levels* decodedLevels(const Value& record) const
    {
        return record.isRecord() && record == _decodedLevels.record ? &_decodedLevels.levels : nullptr;
    }
    /// Stores the record on the device.
    void updateSO();

    /// `StorageManager::setActiveUser` changes it.
    static std::string userId();
    /// The access token of the social network. It is never stored.
    static void setToken(const std::string& token);
    static std::string token();

    /// nullptr until a record was loaded.
    UserVO* user() { return _userRecord ? &*_userRecord : nullptr; }
    std::string username() const { return _userRecord ? _userRecord->username : ""; }
    std::string photoPath() const { return _userRecord ? _userRecord->photoPath : ""; }
    std::string locale() const { return _userRecord ? _userRecord->locale : DEFAULT_LOCALE; }
    int points() const { return _userRecord ? _userRecord->points : 0; }
    int xpLevel() const { return _userRecord ? _userRecord->xpLevel : 0; }
    int coins() const { return _userRecord ? _userRecord->coins : 0; }
    int cash() const { return _userRecord ? _userRecord->cash : 0; }
    void setLocale(const std::string& locale);
    bool hasChosenLocale() const; // the player has chosen a language on this device
    /// The player has rated the game on this platform.
    bool hasRated() const;
    /// Opens the device's dialog for a rating, and rewards the player for it. Returns false if that was done before.
    bool rateGame();

    // ---- money. With `localOnly` the server is not told, because it learns of the change in another way.

    int balance(std::string_view currency) const;
    /// Returns false and changes nothing if the player has too little money.
    bool pay(int price, std::string_view currency = COINS_CURRENCY, bool localOnly = false);
    /// Tells the player that there are not enough coins, and calls `sell` as soon as there are. `sell` is also called
    /// if `isNeeded` returns false by then: a package from the store may have contained what the player wanted to buy.
    static void waitForCoins(
        const PendingAction::Purchase& purchase, std::function<void()> sell,
        const std::function<bool()>& isNeeded = [] { return true; });
    /// Subtracts a price that the server has taken already. If the player does not have so much here, the player record
    /// is loaded again.
    void applyServerCharge(int price, std::string_view currency = COINS_CURRENCY);
    /// Adds money and plays a sound.
    void credit(const MoneyVO& award, bool localOnly = false);
    /// Adds money without a sound.
    void creditSilently(const MoneyVO& award, bool localOnly = false);
    void addCoins(int coins, bool localOnly = false) { credit({.coins = coins}, localOnly); }
    /// Adds coins that the purse shows only when they land there.
    void earnCoins(int coins, bool localOnly = false);
    /// Lets the purse show these coins, which are in the record already, only when they land.
    void hideCoinsUntilLanded(int coins);
    /// Occasions for which the player gets coins and is told later. The coins can't land before that.
    enum CoinAnnouncement : size_t { SIGN_IN_BONUS, PURCHASE };
    void hideCoinsUntilAnnounced(CoinAnnouncement news, int coins);
    /// The player is told now, so the coins can land.
    void releaseAnnouncedCoins(CoinAnnouncement news)
    {
        hideCoinsUntilLanded(std::exchange(_unannouncedCoins[news], 0));
    }
    int unannouncedCoins(CoinAnnouncement news) const { return _unannouncedCoins[news]; }
    void landCoins(int coins);
    int coinsToLand() const { return _coinsToLand; }
    void landAllCoins() { landCoins(_coinsToLand); }
    int shownCoins() const
    {
        return std::max(0, coins() - _coinsToLand - _unannouncedCoins[SIGN_IN_BONUS] - _unannouncedCoins[PURCHASE]);
    }

    // ---- progress

    /// Records the time at which a board of this level, or of this stage of a house, begins.
    void recordBoardStartTime(int levelNo);
    /// Records the time of an attempt. For `isEasyModeCandidate`, the time of the last attempt stays.
    void startAttempt(bool isEasyModeCandidate, int levelNo, int stage);
    /// Resets the times of earlier attempts after a victory in the newest level.
    void endAttempt(const std::string& ending, int levelNo, int stage);
    /// Records the result of an attempt, gives coins for new stars and tells the server.
    void saveUserScore(const std::string& ending, const LevelResult& result, double coinsMultiplier = 1);
    /// How many of these stars the player did not have in the level before.
    int getStarsWon(int levelNo, int stars) const;
    static int getStarsPrize(int starsWon, double coinsMultiplier = 1);
    bool isLevelFinished(int levelNo) const;
    int getBestScore(int levelNo) const;
    int getLevelStars(int levelNo) const;
    int getLevelWins(int levelNo) const;
    int getOverallScore() const;
    int getTotalStars() const;
    int getTotalStarsByMap(int map) const;
    int getTotalStarsByZone(int zone) const;
    /// The last designed level that is released.
    static int lastReleasedLevel();
    /// The highest released level that the player has won, not counting houses.
    int maxCompletedLevel() const;
    int nextLevel() const;
    /// The player has won all released levels and their houses.
    bool isMaxLevelLatest() const;
    bool areZoneLevelsPassed(int zone, const std::string& mode) const;
    bool isZonePassed(int zone) const;
    bool isZonePassedByLevel(int levelNo) const;
    bool isZoneCurrent(int zone) const;
    /// The number of all victories in the zone's levels.
    int zoneLevelsPassed(int zone, const std::string& mode = LevelVO::NORMAL_LEVEL) const;
    /// The number of levels of the zone that were won or, as soon as all were won, the number of all victories in them.
    int uniqueZoneLevelsPassed(int zone) const;
    /// The number of items that the player has got in the zone's levels. They fill the zone's treasure.
    int getAllKeysByZone(int zone) const;
    bool isLockOpened(int lockNo) const;
    bool isLockCurrent(int lockNo) const { return !isLockOpened(lockNo) && isLockOpened(lockNo - 1); }
    bool isMapFinished(int map) const;
    /// The highest map that the player may enter.
    int maxMap() const;
    bool hasOpenedChest(int chestNo) const;

private:
    EventSender& _dispatcher;
    std::optional<UserVO> _userRecord;
    struct {
        Value record;
        UserVO::Levels levels;
    } _decodedLevels;
    int _coinsToLand = 0;                   // part of the coins that has not landed yet
    std::array<int, 2> _unannouncedCoins{}; // further coins that can't land yet, by `CoinAnnouncement`

    int countStars(const std::function<bool(int levelNo)>& isCounted) const;
    void changeMoney(const MoneyVO& money);
    void addExperience(int score);
    void updateZoneTimes(const LevelVO& level, bool wasPassed) const;
    void notifyUserDataChange();
};
