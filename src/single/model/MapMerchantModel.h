#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "model/vos/RewardVO.h"
#include "records/StatsContext.h"
#include "tween/Tween.h"

#include <optional>
#include <string>
#include <vector>

class LiveOpVO;

/// The merchant who sometimes stands on the map. The player gets his parcels by winning the next new levels in time. A
/// merchant is a live event of type "counter", which has no levels of its own. The event's record contains how many
/// levels were won since the merchant has come. The level after which he came follows from that and the player's
/// highest level. Parcels are numbered from 1, in the order of their levels.
class MapMerchantModel : public Owner, public Current<MapMerchantModel> {
public:
    explicit MapMerchantModel(EventSender& dispatcher) : _dispatcher(dispatcher) {}

    /// Called when the live events are loaded.
    void loadData();
    /// Chooses the merchant's event after a start without the server.
    void loadStoredEvent();
    /// Called when the player has joined a merchant's event. It begins as soon as the last merchant has left.
    void startMerchant();
    /// Called when a merchant has left: begins the next one.
    void checkNewEventAfterFinished();

    /// The merchant's event, or nullptr. Do not keep the pointer, because a sign-in replaces all events.
    LiveOpVO* activeEvent() const;
    int getEventId() const;
    bool isActivated() const;
    bool haveFinished() const;
    /// All levels of the merchant were won, and he has not left yet.
    bool isMerchantFinishedButNotRemoved() const;
    /// Enough released levels are left for all of the merchant's parcels.
    bool farFromTheEndLevel() const;
    static bool farFromTheEndLevel(const LiveOpVO& event);

    bool shouldShowStartPanel() const;
    /// Like `canStartEvent`, but false if too few released levels are left for all parcels.
    bool willStartMerchantPanel() const;
    /// The merchant has come, but has not introduced himself yet.
    bool canStartEvent() const;
    /// Tutorials on the map wait while this is true.
    bool areParcelsFalling() const { return _parcelsFallDelay.isPending(); }
    bool canShowTime() const;
    /// The text for the time that the merchant stays.
    std::string getTimeLabel() const;
    /// The level is one of the merchant's levels, and his event has not ended.
    bool shouldShowDisabled(int level) const;
    /// The start panel of this level shows the merchant instead of the guide.
    bool showMaskot(int level) const;
    /// For developers: the game data can name levels at which the map always shows a parcel.
    static bool checkTestLevel(int level);
    void setIntroWasShown();
    /// Called after the merchant has introduced himself: his parcels fall onto the map.
    void dropParcels();
    static constexpr double PARCELS_FALL_SECONDS = 2; // until all parcels have landed

    /// The number of the level's parcel, or 0.
    int isLevelHasReward(int level) const;
    std::optional<RewardVO> getReward(int index) const;
    std::optional<RewardVO> getLevelReward(int level) const { return getReward(isLevelHasReward(level)); }
    int getGiftLevel(int index) const;
    int totalRewards() const;
    int passedRewards() const;
    /// How many levels were won since the last parcel, and how many the next parcel takes.
    int progress() const;
    int progressTotal() const;

    int merchantLevel() const;
    int totalLevels() const;
    void startGame(int levelNo);
    /// Called for a level that was started before the game was closed.
    void resumeGame(int levelNo);
    void endGame(int levelNo, bool isWon, bool isFuuu);
    /// The last parcel was won and not opened yet.
    bool waitingReward() const;
    /// The level whose parcel was won and not opened yet, or 0.
    static int unopenedParcelLevel();
    /// Called when the player has opened a parcel.
    void onGetReward();

    /// The merchant leaves the map, and the server is told that his event is over.
    void removeMerchantLevel();
    /// Called when the time of a merchant's event has run out. The next merchant may already be on the map.
    void onEventTimeOut(int eventId);
    /// Reports that the merchant's event has ended before the player has won all of its levels.
    void sentFailStats() const;

    StatsContext::SpecialEvent eventStats() const;

private:
    EventSender& _dispatcher;
    std::optional<int> _eventId;
    int _playedLevel = 0; // the level in play, if a victory counts for the merchant; otherwise 0
    DelayedCall _parcelsFallDelay;

    Value levels() const;
    /// The index of the level among the merchant's levels, or none.
    std::optional<size_t> indexOfLevel(int level) const;
    int wonLevelCount() const;
    LiveOpVO* chooseEvent() const;
    static bool hasBegun(const LiveOpVO& event);
    void beginEvent(LiveOpVO& event);
    void reloadLives();
};
