#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "records/HelperVO.h"
#include "records/MessageVO.h"

#include <string>
#include <vector>

struct HelperEvent;
struct UserEvent;

/// The boosters: their prices, how many the player has, and how one is used or bought. This class does not know what a
/// booster does: the board and other models do that when the event "activateHelper" comes. It also holds the gifts of
/// friends (boosters and lives) until the player accepts them.
class HelpersModel : public Owner, public Current<HelpersModel> {
public:
    static constexpr const char *SHUFFLE = "shuffle", *BOMB = "bomb", *UNDO = "undo", *MAG_GLASS = "magnifyingGlass",
                                *LAMP = "lamp", *CLOCK = "clock", *GET_ALL_GEMS = "getAllGems",
                                *UNLOCK_ALL_LOCKS = "unlockAllLocks", *LIFE_GIFT = "life", *EXTRA_TIME = "extraTime",
                                *EXTRA_TIME_RESHUFFLE = "extraTimeReshuffle", *INFINITY_TIME = "infinityTime",
                                *REFILL_LIVES = "refillLives", *REFILL_ENERGY = "refillEnergy";
    /// Types of boosters: in the booster bar, offered elsewhere in a level, chosen before a level, or owned for ever.
    static constexpr const char *IN_GAME_TYPE = "inGame", *FIXED_GAME_TYPE = "fixed", *PRE_LEVEL_TYPE = "preLevel",
                                *PERMANENT_TYPE = "permanent";

    inline static Static<double> HELPER_TOOLTIP_DELAY{0}; // seconds that a press takes to show a tooltip
    inline static Static<bool> ENABLE_LIFE_GIFT{false};   // lives may be sent to friends

    explicit HelpersModel(EventSender& dispatcher);

    void loadHelpers(const Value& rows);
    /// Reads how many boosters the player has, from the server or the device.
    void loadUserHelpers(const Value& list);

    /// Returns nullptr if there is no such booster. Pointers are valid until game data is read again, so views keep the
    /// name.
    const HelperVO* getHelper(const std::string& name) const;
    int getAmount(const std::string& name) const;
    /// In the order of the booster bar.
    std::vector<const HelperVO*> inGameHelpers() const;
    std::vector<const HelperVO*> permanentHelpers() const;
    /// Boosters that friends can send each other.
    std::vector<const HelperVO*> giftHelpers() const;

    // ---- use and purchase

    struct UseOptions {
        bool localOnly = false; // don't tell the server, which learns of it in another way
        bool fromOOM = false;   // used because no match was left ("out of moves")
        bool isFree = false;
        bool fromBar = false;      // the player has tapped the booster in the bar
        bool isBoardStuck = false; // all tiles lay in one pile, so nothing could be matched
    };
    /// Uses a booster that the player has, or buys one. If coins are missing, the player can get some in the store, and
    /// the booster is bought as soon as there are enough.
    bool useHelper(const std::string& name, const UseOptions& how);
    bool useHelper(const std::string& name) { return useHelper(name, UseOptions()); }

    /// The player has got enough coins for a booster, which is used as soon as all panels are closed.
    bool isHelperPending() const { return !_pendingHelper.empty(); }
    /// Cancels the use of the booster for which the player has got enough coins.
    void dischargeHelper();

    /// Gives boosters back that were taken from the player but never took effect, such as a bomb that was armed and not
    /// thrown.
    void refundUnusedHelpers();

    /// The booster would refill lives or energy, and these are full.
    static bool isRefillUseless(const std::string& name);

    /// The player has bought a booster since the level began.
    bool hasBoughtHelpers() const { return _hasBoughtHelpers; }
    void clearBoughtHelpers() { _hasBoughtHelpers = false; }

    // ---- rewards

    void addHelpers(const std::string& name, int amount);
    /// Like `addHelpers`, but without telling the server, which learns of the boosters together with the rest of the
    /// reward.
    void awardHelper(const std::string& name, int amount);
    void addPermanentHelper(const std::string& name);

    // ---- prices. They rise with each purchase in a level.

    void makeZeroCost(const std::string& name);
    void restoreAllCosts();

    // ---- locked boosters

    /// The player has reached the level from which the booster can be used.
    bool isUnlocked(const std::string& name) const;
    /// The player has seen the bomb's tutorial, or has come so far that it is not needed.
    bool bombIsUnlocked() const;

    // ---- gifts of friends

    /// Replaces the list of gifts by that of the server.
    void registerMessages(const Value& requests);
    const std::vector<MessageVO>& messages() const { return _messages; }
    int giftsPendingAccept() const;
    bool isGiftAccepted(const std::string& requestId) const;
    /// Seconds until the player can accept another gift of this kind.
    int getCooldown(const std::string& gift) const;
    /// The player has the maximum number of boosters or lives of this kind, so no further gift can be accepted.
    bool maxReached(const std::string& gift) const;
    /// Gives the player what a friend has sent. Does nothing if that was done before.
    void acceptGift(const std::string& gift, const std::string& requestId);
    /// Sends the same gift to the friend who has sent this one. The message is removed when the gift has gone.
    void sendGiftBack(const std::string& requestId);
    bool canSendGiftBack(const std::string& requestId) const;
    void clearMessages();

private:
    EventSender& _dispatcher;
    std::vector<HelperVO> _helpers;
    bool _hasBoughtHelpers = false;
    std::string _pendingHelper;
    std::vector<MessageVO> _messages;

    HelperVO* find(const std::string& name);
    template <class Test>
    std::vector<const HelperVO*> select(Test test) const;
    static bool isUseful(const std::string& name);
    static bool canSenderGetGift(const MessageVO& message);
    void subtractHelper(HelperVO& helper, const UseOptions& how);
    bool buyHelper(HelperVO& helper, const UseOptions& how);
    void chargeHelper(const HelperVO& helper);
    void activateHelper(const HelperVO& helper, int paid, int quantity, const UseOptions& how);
    static void reportHelperUse(const HelperVO& helper, int paid, int quantity, const UseOptions& how);
    static void raiseCost(HelperVO& helper, bool fromBar);
    void usePendingHelper();
    static void addUnusedHelper(const std::string& name);
    static bool removeUnusedHelper(const std::string& name);
    void onHelperStarted(const HelperEvent& event);
    void onHelperRefused(const HelperEvent& event);
    void updateGiftCooldowns();
    void store() const;
    void notifyHelpersChange();
};
