#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "model/vos/HelperVO.h"

#include <map>

/// The boosters: what they cost, how many the player has, and what it takes to use one. What they do is the matter of
/// the board, which hears "activateHelper".
class HelpersModel : public Owner, public Current<HelpersModel> {
public:
    static constexpr const char *SHUFFLE = "shuffle", *BOMB = "bomb", *UNDO = "undo", *MAG_GLASS = "magnifyingGlass",
                                *LAMP = "lamp", *CLOCK = "clock", *EXTRA_TIME = "extraTime",
                                *EXTRA_TIME_RESHUFFLE = "extraTimeReshuffle", *INFINITY_TIME = "infinityTime";
    static constexpr const char *IN_GAME_TYPE = "inGame", *FIXED_GAME_TYPE = "fixed";

    explicit HelpersModel(EventSender& dispatcher) : _dispatcher(dispatcher) {}

    void loadHelpers(const Value& rows);
    /// What the player has, from the server or the device.
    void loadUserHelpers(const Value& list);

    /// None when there is no such booster.
    const HelperVO* getHelper(const std::string& name) const;
    int getAmount(const std::string& name) const;

    struct Use {
        bool localOnly = false; // the server learns of it in another way
        bool fromOOM = false;   // out of moves
        bool isFree = false;
        bool fromBar = false;
    };
    /// Takes one that the player has, or buys one. False when it could not be paid.
    bool useHelper(const std::string& name, Use how);
    bool useHelper(const std::string& name) { return useHelper(name, Use()); }

    void restoreAllCosts();
    /// Any since the level began.
    bool hasBoughtHelpers() const { return !_helpersBought.empty(); }
    void clearBoughtHelpers() { _helpersBought.clear(); }

private:
    EventSender& _dispatcher;
    std::vector<HelperVO> _helpers;
    std::map<std::string, int> _helpersBought;

    HelperVO* find(const std::string& name);
    void useOwned(HelperVO& helper, const Use& how);
    bool buy(HelperVO& helper, const Use& how);
    void execute(const HelperVO& helper, int paid, int quantity, const Use& how);
    void increaseCostOf(HelperVO& helper, bool fromBar);
    void store() const;
    void tellChange();
};
