#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "controller/PlayState.h"
#include "model/vos/RewardVO.h"
#include "tween/Tween.h"

#include <optional>
#include <string>
#include <vector>

class LiveOpVO;

/// The merchant who now and then stands on the map: whoever wins the next new levels in time gets his parcels. He is a
/// live event of the kind that is played on the designed levels.
///
/// The event's record knows how many levels were won for him. Where he began, and all else, follows from that and from
/// the highest level that was won. Parcels count from 1, in the order of their levels.
class MapMerchantModel : public Owner, public Current<MapMerchantModel> {
public:
    explicit MapMerchantModel(EventSender& dispatcher) : _dispatcher(dispatcher) {}

    /// After the live events: which merchant is here.
    void loadData();
    /// The same from the device's store.
    void loadStored();
    /// The player has joined one. He begins once the one before him has said goodbye.
    void startMerchant();
    /// The one before has gone.
    void checkNewEventAfterFinished();

    /// Looked up anew each time: a login replaces all records. None when nobody is here.
    LiveOpVO* activeEvent() const;
    int getEventId() const;
    bool isActivated() const;
    bool haveFinished() const;
    /// All his levels were won, and he still has to say goodbye.
    bool isMerchantFinishedButNotRemoved() const;
    /// There are levels enough for all his parcels.
    bool farFromTheEndLevel() const;
    /// The same for an event that is not here yet.
    static bool farFromTheEndLevel(const LiveOpVO& event);

    // What is shown of him.

    bool shouldShowStartPanel() const;
    /// His first words are still to come, and his parcels after them.
    bool willStartMerchantPanel() const;
    bool canStartEvent() const;
    /// He has just spoken, and the player looks where they land.
    bool areParcelsFalling() const { return _fall.isPending(); }
    bool canShowTime() const;
    /// How long he stays, or will stay.
    std::string getTimeLabel() const;
    /// The level is one of his.
    bool shouldShowDisabled(int level) const;
    bool showMaskot(int level) const;
    static bool checkTestLevel(int level);
    void setIntroWasShown();
    /// His first words are over: his parcels fall onto the map.
    void showGifts();
    static constexpr double ARRIVAL = 2; // seconds, until all have landed

    // Parcels.

    /// The number of the level's parcel, or 0.
    int isLevelHasReward(int level) const;
    std::optional<RewardVO> getReward(int index) const;
    std::optional<RewardVO> getLevelReward(int level) const { return getReward(isLevelHasReward(level)); }
    int getGiftLevel(int index) const;
    int totalRewards() const;
    int passedRewards() const;
    /// Levels that were won towards the next parcel, and those that it takes.
    int progress() const;
    int progressTotal() const;

    // Levels.

    int merchantLevel() const; // after which he began
    int totalLevels() const;
    void startGame(int levelNo);
    /// One that was begun before the game was closed.
    void resumeGame(int levelNo);
    void endGame(int levelNo, bool isWon, bool isFuuu);
    /// The last parcel waits to be opened.
    bool waitingReward() const;
    /// The level whose parcel was won and not opened yet, or 0.
    static int unopenedLevel();
    /// The parcel is open.
    void onGetReward();

    // His end.

    void removeMerchantLevel();
    /// His time is over. It may be that of an earlier one, while the next one is here already.
    void fail(int eventId);
    void sentFailStats() const;

    PlayState::Event playState() const;

private:
    EventSender& _dispatcher;
    std::optional<int> _eventId;
    int _newLevel = 0; // the one in play, if it is his and new
    DelayedCall _fall;

    Value levels() const;
    /// The place of the level among his, from 0, or none.
    std::optional<size_t> placeOf(int level) const;
    /// Levels of his that were won.
    int wonLevels() const;
    LiveOpVO* choose() const;
    static bool hasBegun(const LiveOpVO& event);
    void begin(LiveOpVO& event);
    void reloadLives();
};
