#pragma once

#include "base/Ref.h"
#include "display/Geometry.h"
#include "utils/Fields.h"

#include <array>
#include <optional>
#include <string>
#include <vector>

/// A level of a live event: how it is generated, its rewards, and where it lies on the event's map.
struct LiveOpLevelVO {
    struct GuidePosition {
        Point position;
        int dir = 1; // -1 to mirror the guide's picture
    };
    struct Chest {
        std::string artId; // ends the name of the chest's animation; empty for the event's own chest
        Point offset;
        double scale = 0; // 0 for the default
        bool isMirrored = false;

        std::string clipName() const { return "chest" + artId; }
        std::string bundleName(const std::string& category) const { return artId.empty() ? category : "LiveOps"; }
    };

    int id = 0;                                // number of the level in the whole event, from 1
    std::vector<double> difficultyProbability; // weights of the five level pools, easiest first
    std::vector<double> taskProbability;       // weights of the tasks: golden pair, gems, all tiles
    Value rewards = Value::list();             // contents of the chest, which only the last level of a stage has
    Point pos;
    GuidePosition character;             // the guide's position, seen from the level's button
    std::optional<GuidePosition> endPos; // where the guide goes when the chest is won
    std::optional<Chest> chest;
    std::optional<Point> lanternPosition; // foot of the lamp that a victory lights, seen from the button
    int type = 0;                         // number of the picture of the platform on which the level's button lies
    Point holder;                         // where the button lies on the platform

    LiveOpLevelVO(int id, const Value& source);
    bool isChestLevel() const { return rewards.size() > 0; }
};

/// A live event and the player's progress in it, as the server sends it and the device stores it. All times are server
/// times in seconds. Until the player joins, `event_end` is the last moment to join. Afterwards it is the end of the
/// event for this player.
class LiveOpVO : public RefCounted {
public:
    static constexpr const char *TYPE_REGULAR = "regular", *TYPE_TRAINING = "training",
                                *TYPE_COUNTER = "counter"; // the merchant on the world map

    bool ack = false;       // the server knows that the event is over for the player
    bool awarded = false;   // the player has won the last level
    bool optin = false;     // the player has joined
    bool completed = false; // the event is over for the player, won or not
    Value data;             // the configuration of the event, with its levels
    int event_id = 0;
    int64_t duration = 0; // seconds from joining to the end
    int64_t event_end = 0;
    int64_t event_start = 0;
    Value helpers;
    Value lives;       // the event's energy: amount, slots, time of the last change, seconds of unlimited energy
    Value progress;    // the numbers in `ProgressIndex` for each level that was played
    uint32_t seed = 0; // decides which levels are drawn
    int tier = 0;
    std::string type;
    std::string category; // the theme; part of the names of pictures, texts and animations

    // The player has not seen the panel for the event's start or end yet. Only the device knows this.
    bool showIntro = false, showEnd = false;

    explicit LiveOpVO(const Value& source);
    Value toObject() const { return writeFields(*this); }

    // ---- state

    bool isActiveAvailable() const { return event_end > now() && !optin && !completed && !awarded; }
    bool isActiveStarted() const { return isRunning() && !completed && !awarded; }
    bool isActivePassed() const { return isRunning() && completed && awarded; }
    bool isActiveFailed() const { return isRunning() && completed && !awarded; }
    /// The time has run out, and the end was not handled yet.
    bool isInactiveStarted() const { return hasTimedOut() && !completed && !ack; }
    /// The player has won the last level, but the game was closed before it showed the panel for that.
    bool isVictoryUnseen() const { return optin && awarded && !ack; }
    bool isEndPanelSeen() const { return ack && !showEnd; }
    /// The end of the event for a player who has joined.
    int64_t endTimeForPlayer() const { return event_start + duration; }
    /// The seconds that are left to join the event or, after that, to play it.
    int64_t timeToOut() const;
    /// The player's time has run out. Returns false until the server has told the time, since the device's clock may be
    /// wrong.
    bool hasTimedOut() const;

    // ---- kind and pictures

    bool isRegular() const { return type == TYPE_REGULAR; }
    bool isCounter() const { return type == TYPE_COUNTER; }
    bool isTraining() const { return type == TYPE_TRAINING; }
    bool isSky() const { return hasTheme("sky_reset"); }
    bool isCart() const { return hasTheme("cart_reset"); }
    bool isCave() const { return hasTheme("cave_reset"); }
    bool hasOwnChest() const { return isSky() || isCart() || isCave(); }
    bool hasCharacter() const { return isTraining(); }
    std::string artName() const { return category + (isRegular() ? firstLevel()["artNo"].text() : ""); }
    std::string localeName() const { return category + (isCounter() ? "" : firstLevel()["localeNo"].text()); }
    std::string titleKey() const { return "panel_start_liveop_event_title_" + localeName(); }
    /// Numbers of the pictures in the panels for the event's start, victory and end. Each can be empty.
    std::array<std::string, 3> panelArt() const;
    /// Numbers of the map's background pictures, one for each stage.
    std::vector<int> bgArt() const { return fromValue<std::vector<int>>(firstLevel()["bgArt"]); }
    int maxPlatformNo() const;

    // ---- levels and progress. "training" events have several stages, each of which ends with a chest; others have
    // one.

    const std::vector<LiveOpLevelVO>& levels() const { return _levels; }
    int levelCount() const { return static_cast<int>(_levels.size()); }
    /// Returns nullptr if there is no such level.
    const LiveOpLevelVO* level(int id) const;
    bool isChestLevel(int id) const;
    /// The highest level that was won and not reset afterwards; 0 if there is none.
    int maxCompletedLevel() const;
    /// The last level with a chest up to `maxCompletedLevel`; 0 if there is none.
    int lastReachedChestLevel() const;
    std::vector<const LiveOpLevelVO*> getLevelsForStage() const;
    int getCurrentStageNo() const;
    /// Takes the victories of the current stage away, so that the player begins it again. Only "training" events.
    void resetCurrentStage();

    /// The numbers in `progress` for each level, in their order.
    enum ProgressIndex {
        LAST_START_INDEX,
        FAILS_INDEX,
        UNUSED,
        CLOSE_FAILS_INDEX,
        RESET_INDEX,
        FIRST_START_INDEX,
        WINS_INDEX,
        PROGRESS_SIZE
    };
    /// Makes `updateLevelProgress` set a number to 0. The server writes it to `RESET_INDEX` to have the stage begun
    /// again.
    static constexpr int RESET_NO = -1;
    /// The progress of a level; created if it is missing.
    Value getOrCreateLevelProgress(int id);
    Value findLevelProgress(int id) const { return progress[std::to_string(id)]; }
    /// Adds `changes` to the level's numbers.
    void updateLevelProgress(int id, const std::array<int, PROGRESS_SIZE>& changes);
    void recordLevelVictory(int id) { updateLevelProgress(id, {RESET_NO, 0, 0, 0, RESET_NO, 0, 1}); }

    static void fields(auto&& field)
    {
        field("ack", &LiveOpVO::ack);
        field("awarded", &LiveOpVO::awarded);
        field("optin", &LiveOpVO::optin);
        field("completed", &LiveOpVO::completed);
        field("data", &LiveOpVO::data);
        field("event_id", &LiveOpVO::event_id);
        field("duration", &LiveOpVO::duration);
        field("event_end", &LiveOpVO::event_end);
        field("event_start", &LiveOpVO::event_start);
        field("helpers", &LiveOpVO::helpers);
        field("lives", &LiveOpVO::lives);
        field("progress", &LiveOpVO::progress);
        field("seed", &LiveOpVO::seed);
        field("tier", &LiveOpVO::tier);
        field("type", &LiveOpVO::type);
        field("category", &LiveOpVO::category);
        field("showIntro", &LiveOpVO::showIntro);
        field("showEnd", &LiveOpVO::showEnd);
    }

private:
    std::vector<LiveOpLevelVO> _levels;

    static int64_t now();
    bool isRunning() const { return optin && !ack && endTimeForPlayer() > now(); }
    bool hasTheme(std::string_view kind) const;
    Value firstLevel() const { return data["levels"][size_t{0}]; }
};
