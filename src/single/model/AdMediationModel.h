#pragma once

#include "base/Current.h"
#include "base/Static.h"
#include "model/vos/AdPlacementVO.h"
#include "native/Ads.h"
#include "service/Wait.h"
#include "systems/ads/ConsentFlow.h"
#include "time/Timer.h"
#include "tween/Tween.h"

#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

/// The films that players watch for a reward: which are offered, how they run, what they bring. Also those that come
/// between two levels.
class AdMediationModel : public Owner, public Current<AdMediationModel> {
public:
    static constexpr const char* AD_COINS = "adCoins";
    static constexpr const char* AD_LIVES = "adLives";
    static constexpr const char* AD_DOUBLE_COINS = "doubleCoins";
    static constexpr const char* AD_OPEN_CHEST = "openChest";
    static constexpr const char* AD_NO_LIVES = "noLives";
    static constexpr const char* AD_UNLIM_TIME = "adUnlimTime";
    static constexpr const char* AD_NO_TIME = "adExtraTime";
    static constexpr const char* AD_NO_MOVES = "adReShuffle";
    static constexpr const char* AD_REFILL_ENERGY = "adRefillEnergy";
    static constexpr const char* AD_INTERESTIAL = "interstitial";

    /// The kit's names for this game and its places, by platform.
    struct KitIds {
        std::string application, interstitial, rewarded;
    };
    inline static Static<std::map<std::string, KitIds>> KIT_IDS;

    explicit AdMediationModel(EventSender& dispatcher);

    /// Takes the offers from the server's answer. Without one there are none.
    void load(const Value& initData);
    /// Asks for consent and prepares the first films, once in a run.
    void init();

    /// None while it is not offered.
    const AdPlacementVO* getItem(const std::string& name) const;
    /// The player can have it now: it is offered to him, and a film would come, perhaps after a moment. Whoever shows
    /// it, or a price in its place, asks again at each `AdsEvent::UPDATE_ADS_READY`.
    bool isReady(const std::string& name) const;
    static int getCoins(const AdPlacementVO& placement)
    {
        return placement.awards.empty() ? 0 : placement.awards.front().amount;
    }

    /// Runs a placement, unless another one is running. `FilmPanel` does so for whoever offers one. The first function
    /// shows what the player has earned, the second one is called when it has ended, or when there was no film. The
    /// last one gives what the placement itself does not, at the film's end: many leave the game from its last picture.
    void showAdsAndGetAward(const std::string& name, std::function<void()> callBack = {},
                            std::function<void()> callDismiss = {}, std::function<void()> earn = {});
    /// Also before its film is there.
    bool adsShowing() const { return _adsShowing; }
    /// The player waits no more: for a film that does not come, or for the end of one, which pays should it come yet.
    void leaveFilm();
    /// The device was asked for it just now, and will show it even if nobody waits any more.
    bool isFilmComing() const;
    /// None came to whoever waited last, or it broke off.
    bool hasFilmFailed() const { return _running && _running->hasFailed; }
    /// From the moment at which the device was asked to show it. The game stands still until it has ended.
    bool isFilmRunning() const { return _rewarded.isShowing || _interstitial.isShowing; }

private:
    enum class Kit {
        NOT_STARTED,
        STARTING, // the player's consent is asked for
        STARTED,
        REFUSED,
        FAILED // for a moment; then the player can be asked again
    };
    struct Running {
        AdPlacementVO placement;
        std::function<void()> callBack, callDismiss, earn;
        bool isCompleted = false, isClosed = false, isPaid = false, hasFailed = false;
    };
    struct Film {              // of one kind
        bool isWanted = false; // as soon as the kit has started and one is there
        bool isShowing = false;
        bool isSeen = false;    // its first picture has come
        bool isMissing = false; // none came; else there is one, or the next one is on its way
        double since = 0;       // seconds
        int tries = 0;
        Timer nextTry;        // to show it
        DelayedCall nextLoad; // after one that brought none
    };

    EventSender& _dispatcher;
    std::vector<AdPlacementVO> _placements;
    std::map<std::string, Wait> _waits; // for each placement to be offered again
    std::set<std::string> _told;        // those that were ready when it was last told
    ConsentFlow _consent;
    Kit _kit = Kit::NOT_STARTED;
    Timer _nextQuestion;             // to the player, for his consent
    std::optional<Running> _running; // also after its film, until the next one
    bool _adsShowing = false;
    Film _rewarded, _interstitial;
    int _interstitials = 0; // tried in this run

    void tick();
    void tellChanges();
    void onConsent(ConsentFlow::End end);
    void askAgainLater();
    void startKit();
    Film& filmOf(Ads::Kind kind) { return kind == Ads::Kind::REWARDED ? _rewarded : _interstitial; }
    void loadFilm(Ads::Kind kind);
    void show(Ads::Kind kind);
    void begin(Ads::Kind kind);
    void end(Ads::Kind kind);
    void fail(Ads::Kind kind);
    void close(Ads::Kind kind);
    void endWait();

    void onFilmReady(const Ads::Event& event);
    void onFilmFailed(const Ads::Event& event);
    void onShown(const Ads::Event& event);
    void onReturn();
    void onCompleted(const Ads::Event& event);
    void onDismissed(const Ads::Event& event);
    void onTouch();
    void onLevelEnd();

    void giveAtOnce();
    void book();
    void endPlacement();
    void checkRewardAfterComplete();
    static void addLocalReward(const AdPlacementVO::Award& award);
};
