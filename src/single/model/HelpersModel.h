#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "model/vos/HelperVO.h"
#include "model/vos/MessageVO.h"

#include <string>
#include <vector>

struct HelperEvent;
struct UserEvent;

/// The boosters: what they cost, how many the player has, and what it takes to use one. What they do is the matter of
/// the board, which hears "activateHelper". Friends give boosters and lives; their gifts wait here to be accepted.
class HelpersModel : public Owner, public Current<HelpersModel> {
public:
    static constexpr const char *SHUFFLE = "shuffle", *BOMB = "bomb", *UNDO = "undo", *MAG_GLASS = "magnifyingGlass",
                                *LAMP = "lamp", *CLOCK = "clock", *GET_ALL_GEMS = "getAllGems",
                                *UNLOCK_ALL_LOCKS = "unlockAllLocks", *LIFE_GIFT = "life", *EXTRA_TIME = "extraTime",
                                *EXTRA_TIME_RESHUFFLE = "extraTimeReshuffle", *INFINITY_TIME = "infinityTime",
                                *REFILL_LIVES = "refillLives", *REFILL_ENERGY = "refillEnergy";
    /// Those in the booster bar, those that are offered elsewhere, those that a level begins with, those that stay.
    static constexpr const char *IN_GAME_TYPE = "inGame", *FIXED_GAME_TYPE = "fixed", *PRE_LEVEL_TYPE = "preLevel",
                                *PERMANENT_TYPE = "permanent";

    inline static Static<double> HELPER_TOOLTIP_DELAY{0}; // seconds that a finger rests on a booster to read about it
    inline static Static<bool> ENABLE_LIFE_GIFT{false};   // lives may be sent to friends

    explicit HelpersModel(EventSender& dispatcher);

    void loadHelpers(const Value& rows);
    /// What the player has, from the server or the device.
    void loadUserHelpers(const Value& list);

    /// None when there is no such booster. It holds until the game data is read again: views keep the name alone.
    const HelperVO* getHelper(const std::string& name) const;
    int getAmount(const std::string& name) const;
    /// In the order of the booster bar.
    std::vector<const HelperVO*> inGameHelpers() const;
    std::vector<const HelperVO*> permanentHelpers() const;
    /// That friends may send each other.
    std::vector<const HelperVO*> giftHelpers() const;

    // Use and purchase.

    struct Use {
        bool localOnly = false; // the server learns of it in another way
        bool fromOOM = false;   // out of moves
        bool isFree = false;
        bool fromBar = false;
        bool isStuck = false; // only one pile was left of the board
    };
    /// Takes one that the player has, or buys one. When he can't pay, the store is offered, and the booster is bought
    /// as soon as the balance allows it.
    bool useHelper(const std::string& name, const Use& how);
    bool useHelper(const std::string& name) { return useHelper(name, Use()); }

    /// The player has the coins now, and gets what he wanted as soon as he sees where it goes.
    bool isOnOrder() const { return !_orderedHelper.empty(); }
    /// The player wants it no more.
    void dischargeHelper();

    /// A booster that was taken is the player's until the board begins with it: a bomb can be armed and never thrown.
    /// What an attempt leaves unused, he has again.
    void returnUnused();

    /// Lives or energy that time has brought back, so that this booster would do nothing.
    static bool isRefilled(const std::string& name);

    /// Any since the level began.
    bool hasBoughtHelpers() const { return _hasBoughtHelpers; }
    void clearBoughtHelpers() { _hasBoughtHelpers = false; }

    // What the player is given.

    void addHelpers(const std::string& name, int amount);
    /// The server learns of it together with the rest of the award.
    void awardHelper(const std::string& name, int amount);
    void addPermanentHelper(const std::string& name);

    // Prices rise with each purchase in a level.

    void makeZeroCost(const std::string& name);
    void restoreAllCosts();

    /// The player has come far enough for it.
    bool isUnlocked(const std::string& name) const;
    /// By its tutorials, or late enough in the game.
    bool bombIsUnlocked() const;

    // Gifts of friends.

    void registerMessages(const Value& requests);
    const std::vector<MessageVO>& messages() const { return _messages; }
    int giftsPendingAccept() const;
    bool isAccepted(const std::string& requestId) const;
    /// Seconds until the next one of this gift can be accepted.
    int getCooldown(const std::string& gift) const;
    /// The player has enough of it.
    bool maxReached(const std::string& gift) const;
    /// Each request gives once.
    void acceptGift(const std::string& gift, const std::string& requestId);
    /// The same for who sent it. The message goes when the gift has gone.
    void sendGiftBack(const std::string& requestId);
    bool canSendGiftBack(const std::string& requestId) const;
    void clearMessages();

private:
    EventSender& _dispatcher;
    std::vector<HelperVO> _helpers;
    bool _hasBoughtHelpers = false;
    std::string _orderedHelper;
    std::vector<MessageVO> _messages;

    HelperVO* find(const std::string& name);
    template <class Test>
    std::vector<const HelperVO*> select(Test test) const;
    static bool isUseful(const std::string& name);
    static bool canAnswer(const MessageVO& message);
    void takeOne(HelperVO& helper, const Use& how);
    bool buy(HelperVO& helper, const Use& how);
    void chargeHelper(const HelperVO& helper);
    void execute(const HelperVO& helper, int paid, int quantity, const Use& how);
    static void reportUse(const HelperVO& helper, int paid, int quantity, const Use& how);
    static void raiseCost(HelperVO& helper, bool fromBar);
    void useOrdered();
    static void noteUnused(const std::string& name);
    static bool forgetUnused(const std::string& name);
    void onBegins(const HelperEvent& event);
    void onRefused(const HelperEvent& event);
    void tick();
    void store() const;
    void tellChange();
};
