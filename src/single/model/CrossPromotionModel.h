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

/// Promotes our other games. A separate server decides which games are shown in which slot, and how often.
class CrossPromotionModel : public Owner, public Current<CrossPromotionModel> {
public:
    static constexpr const char *OUT_OF_LIVES_SLOT = "out_of_lives", *MORE_GAMES_SLOT = "more_games",
                                *START_GAME_SLOT = "in_game"; // shown on the map as soon as the games are loaded

    /// Whether `AutoPopController` offers our other games on the map.
    inline static Static<bool> ENABLE_CROSS_PROMOTION{false};

    explicit CrossPromotionModel(EventSender& dispatcher) : _dispatcher(dispatcher) {}

    /// Loads the games for this player. Without an address or an answer there are none.
    void loadCrossPromoData(const std::string& endpoint);
    /// Reads a JSON document with a list of games for each slot. Slots that it lacks stay unchanged.
    void readGames(const std::string& document);

    /// Whether the slot has a game; with `multiple`, more than one.
    bool hasPromoGames(const std::string& slot, bool multiple = false) const;

    // ---- the shown game. Its texture is set in `picture` as soon as it is loaded. Functions return the name of the
    // game, or "" if the slot is empty.

    /// Chooses a game at random.
    std::string getPromoGame(const std::string& slot, Image& picture);
    /// Shows the next game if `direction` is positive, otherwise the previous one.
    std::string getNextGame(const std::string& slot, Image& picture, int direction);
    /// Opens the page of the shown game in the device's store.
    void gotoPromoGame(const std::string& slot) const;

private:
    struct Game;
    using Games = std::vector<std::shared_ptr<const Game>>;

    EventSender& _dispatcher;
    std::map<std::string, Games> _gamesBySlot;
    std::shared_ptr<const Game> _currentGame;
    bool _wasPanelShownOnMap = false; // the games were shown on the map since the start

    const Games& gamesForSlot(const std::string& slot) const;
    void preloadPromoImages();
    std::string show(std::shared_ptr<const Game> game, Image& picture);
};
