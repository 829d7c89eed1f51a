#pragma once

#include "base/Current.h"
#include "codec/Value.h"
#include "records/GameEndVO.h"
#include "services/MapQueue.h"

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

/// Decides what opens by itself when a map is shown, and in which order: chests, offers, the flight of the guide. The
/// entries of the queue wait until the panel before them has closed, and only then check whether they are due. What
/// depends on the last attempt comes from `GameEndVO`; everything else depends on stored data, so that it is still
/// shown after a restart. The server sends a rule for each offer that limits how often it is shown.
class AutoPopController : public MapQueue, public Current<AutoPopController> {
public:
    using Current<AutoPopController>::current;

    explicit AutoPopController(EventSender& dispatcher);

    /// Reads the server's rules: a record with the name of each offer and its rule.
    void setOfferRules(const Value& rules);

    void registerGameEndData(const GameEndVO& game);
    void clearGameEndData() { _gameEnd.reset(); }
    const std::optional<GameEndVO>& gameEndData() const { return _gameEnd; }
    /// The player has just won level 1 for the first time.
    bool isFirstVictoryEver() const;

    /// Called when the loading curtain has opened above a map: fills the queue with everything that may be due there,
    /// and starts it.
    void showAutoPopElements();
    /// Called as soon as a map is opened, still behind the loading curtain. Shows the story after the last level, and
    /// starts time with unlimited lives that was claimed before a restart.
    void showAutoPopElementsForce();
    /// Shows the offers of a start of the game again. Called when the player returns after a long absence.
    void repeatLaunchOffers();
    /// Called when the player leaves the map: from then on, offers for the start of the game are no longer shown.
    void clearJustLaunched() { _hasJustLaunched = false; }

    /// Whether the offer may be shown now. Each call counts, since some rules allow the offer only once: ask only if it
    /// will be shown.
    bool canShowOffer(const std::string& rule, bool needsLogin = false);

private:
    struct OfferRule {
        bool showAtLaunch = false;
        int showAfterGames = 0; // shown once in this many attempts
        int showFirstAfter = 0; // with `showAfterGames`: the number of the first attempt that the offer follows
        std::vector<int> showAfterLevels = {};
        int showAfterMaxLevel = 0; // with `showAfterGames`: the level that the player must have won before
        int showEveryLevels = 0;
        double showChance = 1;
        bool showOncePerDay = false;

        bool isDueAfterLevel(int levelNo) const;
    };

    std::map<std::string, OfferRule> _offerRules;
    std::optional<GameEndVO> _gameEnd;
    bool _hasJustLaunched = true;
    /// Rules with `showAtLaunch` are checked only once per launch.
    std::set<std::string> _rulesCheckedAtLaunch;

    void onAttemptRecorded(const GameEndVO& game);
    void queueFirstVictoryEvents();
    void queueEndlessLevelEndEvents(const GameEndVO& game);
    void queueLiveOpLevelEndEvents(const GameEndVO& game);
    void queueLevelEndEvents(const GameEndVO& game);
    void queueMissedTutorials();
    void queueUnseenRewards();
    void queueOffers();
    void queueDailyPanels();
    void queueLiveOpPanels();
    void queuePassedFriendPanel(const GameEndVO& game);
    void queueNextLevelEvents(const GameEndVO& game);
    void queueCrossPromotionPanel();
    bool canOfferSubscription(const std::string& rule, const std::optional<GameEndVO>& game);
    bool isFirstOfferCheckAtLaunch(const std::string& name);
    bool isOfferDue(const std::string& name, const OfferRule& rule);
    static bool isFirstOfferCheckSinceVictory(const std::string& name);
    static bool isFirstOfferCheckToday(const std::string& name);
};
