#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "codec/Value.h"
#include "model/CurrentLives.h"
#include "time/Timer.h"

#include <functional>
#include <map>
#include <string>
#include <vector>

struct LevelInit;
template <class Init>
struct OpenPanel;

/// The player's lives. An attempt costs one, a victory gives it back, and new lives grow over time until all slots are
/// full. For a limited time, lives can be unlimited. The server counts the lives, too, by the same rules. Each change
/// is made here at once and reported to the server. Lives that the server gives by itself are added here without a
/// report.
class LivesModel : public Owner, public Current<LivesModel> {
public:
    /// The device tells the player when all lives are back.
    inline static Static<bool> ENABLE_LOCAL_NOTIFICATIONS{false};

    explicit LivesModel(EventSender& dispatcher);

    /// Called when the server has sent the whole player record.
    void loadLivesFromServer(const Value& record);
    /// Reads the lives from the server or the device. Without a record the player gets those of a new player.
    void loadLives(const Value& record);
    /// Asks the server for the current lives.
    void getLives();

    /// How many attempts the player can begin.
    int fullLives() const { return _lives.currentCount().usableLives(); }
    int lifeSlots() const { return _lives.currentCount().slots; }
    int timeToNextLife() const { return _lives.secondsToNextLife(); }
    bool hasUnlimitedLives() const { return _lives.currentCount().isUnlimited(); }
    bool hasMaximumLives() const { return _lives.currentCount().isFull(); }
    bool hasMaximumSlots() const { return _lives.hasMaximumSlots(); }
    std::string timeLeftForUnlimitedLives() const { return formatTimeLeft(shownLives().unlimitedSeconds); }
    /// The text for a duration, rounded down: "2 d", "36 h", "12:05". The whole game uses this format.
    static std::string getTimeForLives(int seconds);
    /// The text for a remaining time. Hours are rounded up, so that a time that has just begun is shown in full.
    static std::string formatTimeLeft(int64_t seconds);

    // ---- levels

    /// Opens the start panel of a level. A player without a life is told so, and gets the panel as soon as there is
    /// one, unless `isThere` returns false by then, because the level is no longer offered.
    void openLevelStartPanel(
        const EventType<OpenPanel<LevelInit>>& startPanel, int levelNo = 0,
        const std::function<bool()>& isThere = [] { return true; });
    /// Called when an attempt begins. `difficulty` is the number of the level's task.
    void removeLife(int levelNo, bool isEasyModeCandidate, int difficulty, int rigMode);
    /// The player loses a life by leaving the current attempt.
    bool losesLifeOnExit() const { return _isAttemptPaid && !hasUnlimitedLives(); }
    /// Called after a victory: gives the life back.
    void addLife();

    // ---- rewards

    /// Fills all slots and tells the server.
    void refillLives();
    /// Adds lives, or seconds of unlimited lives, that the server adds to its own record by itself.
    void awardOfflineLives(int lives, int unlimitedSeconds = 0);
    /// Like `awardOfflineLives`, but the bar shows the lives only when they land there. Unlimited time begins when it
    /// lands.
    void earnLives(int lives, int unlimitedSeconds = 0);
    /// Adds a life from a friend. The bar shows it when it lands there.
    void addLifeFromFriend();
    void landLives(int lives);
    void landAllLives();
    /// Starts the unlimited time that was earned and has not landed yet.
    void startEarnedUnlimitedLives();
    bool hasLivesToLand() const;
    /// The lives that the bar shows: without those that have not landed yet.
    LifeCounter shownLives() const;
    void awardMapPrize(int lives) { changeLives(lives); }
    /// Adds lives that the server has already counted, up to a few more than there are slots. They are shown when they
    /// land. With `callUpdate`, the server's number is loaded as well.
    void alterLives(int lives, bool callUpdate = false);

    // ---- packages of lives, paid with coins

    /// The package would give the player something now.
    bool isPackageUseful(const std::string& productId) const;
    /// Buys a package. If an answer was lost and the player tries again, it is still the same order, which is only
    /// charged once. `onSuccess` is called when the player has the lives.
    void buyLives(const std::string& productId, std::function<void()> onSuccess = {},
                  std::function<void()> onFail = {});

private:
    EventSender& _dispatcher;
    CurrentLives _lives;
    int _livesToLand = 0;        // lives that the player has, but that the bar does not show yet
    int _livesChangeCount = 0;   // number of changes, to recognise outdated answers
    bool _isAttemptPaid = false; // the current attempt has cost a life
    std::map<std::string, std::string>
        _unconfirmedOrders; // ids of orders that the server has not confirmed, by package
    std::vector<std::function<void()>> _livesAnswerCallbacks; // called after the server's next answer
    Timer _notificationTimer;

    void updateLivesCountdown();
    void changeLives(double lives, int unlimitedSeconds = 0);
    void notifyLivesLanded();
    static int64_t unlimitedSecondsToLand();
    void store();

    void onLivesAnswer(const Value& record, int changes);
    void runLivesAnswerCallbacks();
    void completeConfirmedOrders(const Value& known);
    void completeOrder(const std::string& productId, const std::string& order);
    void onHelper(const struct HelperEvent& event);

    void scheduleFullLivesNotificationLater();
    void scheduleFullLivesNotification();
};
