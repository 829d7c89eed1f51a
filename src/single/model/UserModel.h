#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "model/vos/LevelResult.h"
#include "model/vos/LevelVO.h"
#include "model/vos/MoneyVO.h"
#include "model/vos/UserVO.h"

#include <algorithm>
#include <array>
#include <functional>
#include <optional>
#include <string>
#include <utility>

/// The player's record and all that is done with it: it is loaded from the server or the device, kept on the device
/// after every change, and asked how far the player has come.
class UserModel : public Owner, public Current<UserModel> {
public:
    static constexpr const char *COINS_CURRENCY = MoneyVO::COINS, *CASH_CURRENCY = MoneyVO::CASH, *LIVES = "lives";
    static constexpr const char* DEFAULT_LOCALE = "en";

    /// A row for each experience level: points, cash and coins. None switches experience off.
    inline static Static<Value> EXPERIENCE_LEVELS;
    // What each of these is paid in.
    static constexpr const char* LOCKS_CURRENCY = COINS_CURRENCY;
    static constexpr const char* STARS_CURRECY = COINS_CURRENCY;
    static constexpr const char* RATE_GAME_CURRENCY = COINS_CURRENCY;
    static constexpr std::string_view MERGE_GUEST_CURRENCY = COINS_CURRENCY;

    explicit UserModel(EventSender& dispatcher) : _dispatcher(dispatcher) {}

    /// From the server's answer or the device's store; none gives a new player.
    void loadUserData(const Value& source);
    /// The levels of a record that will be loaded soon: another thread has read them.
    void prepareLevels(const Value& record, UserVO::Levels&& levels) { _prepared = {record, std::move(levels)}; }
    /// None when they weren't prepared.
    const UserVO::Levels* preparedLevels(const Value& record) const
    {
        return record.isRecord() && record == _prepared.record ? &_prepared.levels : nullptr;
    }
    /// Puts the record into the store and writes that.
    void updateSO();

    /// Who plays. Another one begins by `StorageManager::setActiveUser`.
    static std::string userId();
    /// Of the social network; kept in memory only.
    void setToken(const std::string& token);
    std::string token() const;

    /// None before the first load.
    UserVO* user() { return _user ? &*_user : nullptr; }
    std::string username() const { return _user ? _user->username : ""; }
    std::string photoPath() const { return _user ? _user->photoPath : ""; }
    std::string locale() const { return _user ? _user->locale : DEFAULT_LOCALE; }
    int points() const { return _user ? _user->points : 0; }
    int xpLevel() const { return _user ? _user->xpLevel : 0; }
    int coins() const { return _user ? _user->coins : 0; }
    int cash() const { return _user ? _user->cash : 0; }
    void setLocale(const std::string& locale);
    bool hasChosenLocale() const; // on this device
    /// On this platform.
    bool hasRated() const;
    /// Pays for it and opens the device's own question; false when it was done before.
    bool rateGame();

    // Money: all that the player spends and gets goes this way. `localOnly` is for what the server learns in another
    // one.

    int balance(std::string_view currency) const;
    /// False, and nothing changed, when there is not enough.
    bool pay(int price, std::string_view currency = COINS_CURRENCY, bool localOnly = false);
    /// The server has taken this already, for what it was asked. Some may have been spent elsewhere meanwhile.
    void settle(int price, std::string_view currency = COINS_CURRENCY);
    void credit(const MoneyVO& award, bool localOnly = false);
    /// The same in silence, where something else is heard that brings it.
    void receive(const MoneyVO& award, bool localOnly = false);
    void addCoins(int coins, bool localOnly = false) { credit({.coins = coins}, localOnly); }
    /// The same for coins that are shown to the player as they land.
    void earnCoins(int coins, bool localOnly = false);
    /// These are in his record already.
    void holdBack(int coins);
    /// What he is still to be told of. Nothing lands the coins before.
    enum News : size_t { WELCOME, PURCHASE };
    void holdBackUntilTold(News news, int coins);
    void tellOfCoins(News news) { holdBack(std::exchange(_coinsUntold[news], 0)); }
    int untoldCoins(News news) const { return _coinsUntold[news]; }
    void landCoins(int coins);
    int coinsToLand() const { return _coinsUnderWay; }
    void landAllCoins() { landCoins(_coinsUnderWay); }
    int shownCoins() const
    {
        return std::max(0, coins() - _coinsUnderWay - _coinsUntold[WELCOME] - _coinsUntold[PURCHASE]);
    }

    // How far the player has come.

    /// A board of the level, or of a stage of a house, begins.
    void noteBoardStart(int levelNo);
    /// Attempts that were due to be easy don't count as the last one.
    void startAttempt(bool isEasyModeCandidate, int levelNo, int stage);
    /// A victory in the newest level ends the wait for easier boards.
    void endAttempt(const std::string& ending, int levelNo, int stage);
    /// Keeps what the attempt at the current level brought, pays for new stars and tells the server.
    void saveUserScore(const std::string& ending, const LevelResult& result);
    /// Those that the player did not have there before.
    int getStarsWon(int levelNo, int stars) const;
    static int getStarsPrize(int starsWon);
    bool isLevelFinished(int levelNo) const;
    int getBestScore(int levelNo) const;
    int getLevelStars(int levelNo) const;
    int getLevelWins(int levelNo) const;
    int getOverallScore() const;
    int getTotalStars() const;
    int getTotalStarsByMap(int map) const;
    int getTotalStarsByZone(int zone) const;
    /// The last designed level that is out.
    static int releasedLevels();
    /// Designed levels alone, as far as they are released.
    int maxCompletedLevel() const;
    int nextLevel() const;
    /// The end of the released levels, points of interest included.
    bool isMaxLevelLatest() const;
    bool areZoneLevelsPassed(int zone, const std::string& mode) const;
    bool isZonePassed(int zone) const;
    bool isZonePassedByLevel(int levelNo) const;
    bool isZoneCurrent(int zone) const;
    /// How often its levels were won, all together.
    int zoneLevelsPassed(int zone, const std::string& mode = LevelVO::NORMAL) const;
    /// The same once all were won; until then how many were.
    int uniqueZoneLevelsPassed(int zone) const;
    /// What was collected in its levels fills the zone's chest.
    int getAllKeysByZone(int zone) const;
    bool isLockOpened(int lockNo) const;
    bool isLockCurrent(int lockNo) const { return !isLockOpened(lockNo) && isLockOpened(lockNo - 1); }
    bool isMapFinished(int map) const;
    /// The highest map that the player may enter.
    int maxMap() const;
    bool hasOpenedChest(int chestNo) const;

private:
    EventSender& _dispatcher;
    std::optional<UserVO> _user;
    struct {
        Value record;
        UserVO::Levels levels;
    } _prepared;
    std::string _token;
    int _coinsUnderWay = 0;            // earned, but not shown yet; never more than there are
    std::array<int, 2> _coinsUntold{}; // the same, beside them

    int countStars(const std::function<bool(int levelNo)>& isCounted) const;
    void change(const MoneyVO& money);
    void addPoints(int score);
    void noteZone(const LevelVO& level, bool wasPassed) const;
    void tellChange();
};
