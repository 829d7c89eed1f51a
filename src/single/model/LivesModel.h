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

/// The player's lives. An attempt costs one, a victory gives it back, and time brings new ones until all slots are
/// full. For some time a player may have as many as he likes.
///
/// The server counts on its own, by the same rules and the same clock. Each change is made here at once and reported;
/// what the server gives by itself is only noted here, until the next answer replaces all.
class LivesModel : public Owner, public Current<LivesModel> {
public:
    /// The device tells the player when all lives are back.
    inline static Static<bool> ENABLE_LOCAL_NOTIFICATIONS{false};

    explicit LivesModel(EventSender& dispatcher);

    /// The server has told his whole record.
    void loadPlayer(const Value& record);
    /// From the server or the device. None gives a new player's.
    void loadLives(const Value& record);
    /// Asks the server for them.
    void getLives();

    /// Those that can be spent.
    int fullLives() const { return _count.now().full(); }
    int lifeSlots() const { return _count.now().slots; }
    int timeToNextLife() const { return _count.secondsToNext(); }
    bool hasUnlimitedLives() const { return _count.now().isUnlimited(); }
    bool hasMaximumLives() const { return _count.now().isFull(); }
    bool hasMaximumSlots() const { return _count.hasMaximumSlots(); }
    std::string timeLeftForUnlimitedLives() const { return getTimeLeft(shownLives().unlimitedSeconds); }
    /// How the whole game writes how long something lasts, rather less than more: "2 d", "36 h", "12:05".
    static std::string getTimeForLives(int seconds);
    /// How long it lasts still: what has only just begun shows whole.
    static std::string getTimeLeft(int64_t seconds);

    // Levels.

    /// Opens the panel from which it begins, or tells the player that he has no life. Then the level waits for one, as
    /// long as it is there.
    void openLevel(
        const EventType<OpenPanel<LevelInit>>& startPanel, int levelNo = 0,
        const std::function<bool()>& isThere = [] { return true; });
    /// An attempt begins: `difficulty` is its stage.
    void removeLife(int levelNo, bool isEasyModeCandidate, int difficulty, int rigMode);
    /// Whoever gives up the attempt that is on loses a life by it.
    bool isAtStake() const { return _isAttemptPaid && !hasUnlimitedLives(); }
    /// It was won.
    void addLife();

    // What the player is given.

    /// Up to all slots.
    void refillLives();
    /// What the server gives by itself: lives, or seconds without end of them.
    void awardOfflineLives(int lives, int unlimitedSeconds = 0);
    /// The same for what is shown to the player as it lands. Time begins then.
    void earnLives(int lives, int unlimitedSeconds = 0);
    /// A friend's, which is shown as it lands, too.
    void acceptLife();
    void landLives(int lives);
    void landAllLives();
    /// Time that was earned begins, if it has not.
    void openTime();
    bool areLivesUnderWay() const;
    /// As their bar tells them.
    LifeCounter shownLives() const;
    void awardMapPrize(int lives) { change(lives); }
    /// What the server has counted already, up to a few more than there are slots. They are shown as they land. With
    /// `callUpdate` its count follows.
    void alterLives(int lives, bool callUpdate = false);

    // Packages that are paid for with coins.

    /// It would bring something now.
    bool isUseful(const std::string& productId) const;
    /// Asked for again after an answer was lost, a package is still the same purchase. It has succeeded once the lives
    /// are there.
    void buyLives(const std::string& productId, std::function<void()> onSuccess = {},
                  std::function<void()> onFail = {});

private:
    EventSender& _dispatcher;
    CurrentLives _count;
    int _livesUnderWay = 0; // earned, but not shown yet
    int _changes = 0;
    bool _isAttemptPaid = false;                 // with a life
    std::map<std::string, std::string> _orders;  // whose lives have not come yet, by package
    std::vector<std::function<void()>> _waiting; // for the server's answer
    Timer _notificationPlan;

    void tick();
    void change(double lives, int unlimitedSeconds = 0);
    void tellLanding();
    static int64_t closedTimeLeft();
    void store();

    void takeAnswer(const Value& record, int changes);
    void tellWhoWaits();
    void endOrders(const Value& known);
    void endOrder(const std::string& productId, const std::string& order);
    void onHelper(const struct HelperEvent& event);

    void planNotification();
    void notify();
};
