#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "events/TutorialEvent.h"
#include "model/vos/TutorialVO.h"

#include <deque>
#include <map>
#include <optional>
#include <string>
#include <vector>

class DisplayObject;

/// What the game teaches, and how far the player has come with it. Whoever sees an occasion for it says so
/// (`TutorialEvent`); the first step of the table that waits for it, is due and was not seen yet shows, one at a time.
/// An occasion that finds another step there waits for its end, as long as what it speaks of is still so. While a step
/// shows, a level stands still. Without this model nothing is taught.
class TutorialsModel : public Owner, public Current<TutorialsModel> {
public:
    /// Off for programs that play by themselves.
    inline static Static<bool> TUTORIALS_ENABLED{true};

    explicit TutorialsModel(EventSender& dispatcher);
    ~TutorialsModel() override;

    void loadTutorials(const Value& entries);
    /// A record whose keys are the steps that were seen before.
    void loadCompletedTutorials(const Value& finished);

    /// None when there is no such step.
    static const TutorialVO* getTutorial(const std::string& id);
    /// The player has seen it, now or before.
    static bool hasCompletedTutorial(const std::string& id);
    /// It was neither seen nor put off.
    static bool isToCome(const std::string& id);
    /// This one, or any.
    static bool isTutorialDisplayed(const std::string& id = "");
    /// Its id; "" when none shows.
    static std::string displayedTutorial();
    /// The step that teaches a booster and is still to come: until then the booster takes no coins.
    static const TutorialVO* lessonOf(const std::string& booster);
    /// The booster comes with that step, which has not come yet.
    static bool isAwaited(const std::string& booster);
    /// A step that was seen has brought it.
    static bool hasBrought(const std::string& booster);
    /// Whoever reaches for a booster before its lesson has that now. False when there is none to come.
    static bool teach(const std::string& booster);
    /// The first step that waits for this trigger and for nothing more that the player has to reach; none when there is
    /// nothing to teach. What it speaks of may still have to come.
    static const TutorialVO* lessonAt(const std::string& trigger);
    /// As the bus does, and tells whether a step shows for it or waits for the one that does. When there is none,
    /// nobody is called back.
    static bool teachAt(const TutorialEvent& occasion);
    /// What shows came for this trigger.
    static bool isTeachingAt(const std::string& trigger);
    /// While one shows, the game takes touches only where it allows them.
    static bool isLocationPermitted(Point place);

    static constexpr const char* BOARD = "board";
    /// Steps that name it place what they light on this view, wherever it has moved; those that count in tiles do so on
    /// the board.
    static void registerOrigin(const std::string& name, DisplayObject& view);

    // The boosters that are being taught; their first use is reported step by step.
    inline static Static<bool> isBoosterReshuffleStart{false}, isBoosterBombStart{false};

private:
    struct Shown {
        TutorialVO step;                       // as the table had it: another login may replace that meanwhile
        TutorialEvent event;                   // that it came for
        std::vector<BubbleVO> openPlaces = {}; // where touches reach the game
        bool isOpen = false;                   // until it is, nobody can close it
        bool isRead = false;
    };

    EventSender& _dispatcher;
    std::vector<TutorialVO> _tutorials;
    Value _completedTutorials = Value::record();
    std::map<std::string, Weak<DisplayObject>> _originsRegister;
    std::optional<Shown> _current;
    std::deque<TutorialEvent> _waiting;

    TutorialVO* find(const std::string& id);
    void storeCompleted() const;
    /// The step itself, and the one that it stands for.
    static std::vector<std::string> taughtWith(const std::string& id);
    void markViewed(const std::string& id, bool isViewed);

    void onOccasion(const TutorialEvent& event) { teachAt(event); }
    const TutorialVO* findFor(const TutorialEvent& occasion, bool mustBeDue) const;
    void onLeave();
    void takeWaiting();

    void show(const TutorialVO& step, const TutorialEvent& event);
    void open(bool isSilent);
    TutorialVO prepare(const TutorialVO& step) const;
    const DisplayObject* origin(const std::string& name) const;
    void checkDue();
    void onRead(const TutorialEvent& event);
    void hideTutorial(const TutorialEvent& event);
    void finish(const Shown& shown);
    void onResize();
    void showAgain();
};
