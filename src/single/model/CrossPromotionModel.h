#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "codec/Value.h"

#include <map>
#include <memory>
#include <string>
#include <vector>

class Image;

/// Our other games, shown where a player may like another one. A server of their own tells which are shown in which
/// slot, and how often.
class CrossPromotionModel : public Owner, public Current<CrossPromotionModel> {
public:
    static constexpr const char *OUT_OF_LIVES_SLOT = "out_of_lives", *MORE_GAMES_SLOT = "more_games",
                                *START_GAME_SLOT = "in_game"; // as soon as they are known on the map

    /// Also after a level.
    inline static Static<bool> ENABLE_CROSS_PROMOTION{false};

    explicit CrossPromotionModel(EventSender& dispatcher) : _dispatcher(dispatcher) {}

    /// Asks for this player's games. Without an address, or without an answer, there are none.
    void loadCrossPromoData(const std::string& endpoint);
    /// A list of games for each slot, as JSON; slots that it lacks stay as they are.
    void readGames(const std::string& document);

    /// Any, or more than one.
    bool hasPromoGames(const std::string& slot, bool multiple = false) const;

    // One game is shown at a time. Its picture comes into the frame as soon as it is there; each answers with the
    // game's name, "" when the slot is empty.

    std::string getPromoGame(const std::string& slot, Image& picture);
    /// The one after it, or before it.
    std::string getNextGame(const std::string& slot, Image& picture, int direction);
    /// Opens its page in the device's store.
    void gotoPromoGame(const std::string& slot) const;

private:
    struct Game;
    using Games = std::vector<std::shared_ptr<const Game>>;

    EventSender& _dispatcher;
    std::map<std::string, Games> _slots;
    std::shared_ptr<const Game> _current;
    bool _hasGreeted = false; // in this run

    const Games& gamesOf(const std::string& slot) const;
    void preloadPromoImages();
    std::string show(std::shared_ptr<const Game> game, Image& picture);
};
