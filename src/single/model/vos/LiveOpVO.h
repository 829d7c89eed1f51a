#pragma once

#include "base/Ref.h"
#include "display/Geometry.h"
#include "utils/Fields.h"

#include <array>
#include <optional>
#include <string>
#include <vector>

/// A level of a live event: what it is drawn from, what it gives, and where it lies on the event's map.
struct LiveOpLevelVO {
    /// Where a character stands, and whether it looks one way or, with -1, the other.
    struct Spot {
        Point place;
        int dir = 1;
    };
    struct Chest {
        std::string artId; // empty: the event's own
        Point offset;
        double scale = 0; // 0 for the usual one
        bool isMirrored = false;

        std::string clip() const { return "chest" + artId; }
        std::string bundle(const std::string& category) const { return artId.empty() ? category : "LiveOps"; }
    };

    int id = 0;                                // from 1, through the whole event
    std::vector<double> difficultyProbability; // of the five pools, easiest first
    std::vector<double> taskProbability;       // of the three tasks
    Value rewards = Value::list();             // in its chest; the last level of a stage has one
    Point pos;
    Spot character;             // seen from the button
    std::optional<Spot> endPos; // to which the character goes when the chest is won
    std::optional<Chest> chest;
    std::optional<Point> lantern; // the foot of a lamp that its victory lights, seen from the button
    int type = 0;                 // of its platform
    Point holder;                 // of the button on the platform

    LiveOpLevelVO(int id, const Value& source);
    bool isChestLevel() const { return rewards.size() > 0; }
};

/// A live event and how far the player has come in it, in the form in which the server sends it and the device keeps
/// it. All times are the server's, in seconds.
///
/// Before the player joins, `event_end` is the end of the time to do so; from then on it is the player's own end.
class LiveOpVO : public Counted {
public:
    static constexpr const char *TYPE_REGULAR = "regular", *TYPE_TRAINING = "training",
                                *TYPE_COUNTER = "counter"; // the merchant of the world map

    bool ack = false;       // the server knows that it is over for the player
    bool awarded = false;   // the last level was won
    bool optin = false;     // joined
    bool completed = false; // over for the player
    Value data;             // has the levels
    int event_id = 0;
    int64_t duration = 0; // from joining
    int64_t event_end = 0;
    int64_t event_start = 0;
    Value helpers;
    Value lives;    // the event's own energy: its amount, its slots, when that was, seconds without end of it
    Value progress; // a cell of seven numbers for each level that was played
    uint32_t seed = 0;
    int tier = 0;
    std::string type;
    std::string category; // names its pictures, texts and clips

    // The player has still to see its start or its end. The device knows it.
    bool showIntro = false, showEnd = false;

    explicit LiveOpVO(const Value& source);
    Value toObject() const { return writeFields(*this); }

    // How it stands.

    bool isActiveAvailable() const { return event_end > now() && !optin && !completed && !awarded; }
    bool isActiveStarted() const { return isRunning() && !completed && !awarded; }
    bool isActivePassed() const { return isRunning() && completed && awarded; }
    bool isActiveFailed() const { return isRunning() && completed && !awarded; }
    /// Its time ran out while nobody looked.
    bool isInactiveStarted() const { return isOver() && !completed && !ack; }
    /// The last level was won, and the game ended before it said so.
    bool isVictoryUnseen() const { return optin && awarded && !ack; }
    /// The player has read of its end.
    bool isEndSeen() const { return ack && !showEnd; }
    /// For whoever has joined.
    int64_t ownEnd() const { return event_start + duration; }
    /// In seconds: to join it, then to play it.
    int64_t timeToOut() const;
    /// It has ended for the player. While the device can only guess the time, none does.
    bool isOver() const;

    // What it is.

    bool isRegular() const { return type == TYPE_REGULAR; }
    bool isCounter() const { return type == TYPE_COUNTER; }
    bool isTraining() const { return type == TYPE_TRAINING; }
    bool isSky() const { return isOfKind("sky_reset"); }
    bool isCart() const { return isOfKind("cart_reset"); }
    bool isCave() const { return isOfKind("cave_reset"); }
    bool hasOwnChest() const { return isSky() || isCart() || isCave(); }
    bool hasCharacter() const { return isTraining(); }
    std::string artName() const { return category + (isRegular() ? firstLevel()["artNo"].text() : ""); }
    std::string localeName() const { return category + (isCounter() ? "" : firstLevel()["localeNo"].text()); }
    std::string titleKey() const { return "panel_start_liveop_event_title_" + localeName(); }
    /// The numbers of the pictures at its start, for its victory and for its end; any may be empty.
    std::array<std::string, 3> panelArt() const;
    /// The numbers of its backgrounds, stage by stage.
    std::vector<int> bgArt() const { return fromValue<std::vector<int>>(firstLevel()["bgArt"]); }
    int maxPlatformNo() const;

    // Levels and progress. A journey ("training") has stages, each of which ends with a chest; all else is one stage.

    const std::vector<LiveOpLevelVO>& levels() const { return _levels; }
    int levelsNo() const { return static_cast<int>(_levels.size()); }
    /// None when there is no such level.
    const LiveOpLevelVO* level(int id) const;
    bool isChestLevel(int id) const;
    /// The highest that was won and still counts; 0 for none.
    int maxCompletedLevel() const;
    /// Of the last chest at or below it; 0 for none.
    int lastChest() const;
    std::vector<const LiveOpLevelVO*> getLevelsForStage() const;
    int getCurrentStageNo() const;
    /// Back to its first level.
    void clearStage();

    /// What a cell holds, in its order.
    enum Cell { LAST_START, FAILS, UNUSED, CLOSE_FAILS, RESET, FIRST_START, WINS, CELL_SIZE };
    static constexpr int RESET_NO = -1;
    /// Made when it is missing.
    Value cell(int id);
    Value findCell(int id) const { return progress[std::to_string(id)]; }
    /// Adds to each number of the cell; `RESET_NO` sets one to 0.
    void updateCell(int id, const std::array<int, CELL_SIZE>& changes);
    void noteVictory(int id) { updateCell(id, {RESET_NO, 0, 0, 0, RESET_NO, 0, 1}); }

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
    bool isRunning() const { return optin && !ack && ownEnd() > now(); }
    bool isOfKind(std::string_view kind) const;
    Value firstLevel() const { return data["levels"][size_t{0}]; }
};
