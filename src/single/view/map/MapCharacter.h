#pragma once

#include "clip/Clip.h"
#include "events/MapCharacterInit.h"
#include "view/map/Dialogue.h"

#include <functional>
#include <optional>
#include <string>

class IMapControl;

/// The guide of a map, a bird. He stands where the player is, celebrates or is sad after a level, flies to the next one
/// and sometimes says something.
class MapCharacter : public Owner {
public:
    static constexpr double OFFSET_Y = 92; // how much lower the guide stands at a house than at a level
    static constexpr double FLY_DURATION = 1;

    /// Adds the guide of world `mapNo` to the parent.
    MapCharacter(Container& parent, int mapNo, double scale = 1);
    ~MapCharacter() override;

    using Callback = std::function<void()>;

    /// Puts the guide at a node, idle. With `speaks` he will say something there, with `setLevel` his lines are about
    /// that level from now on.
    void toControl(const IMapControl* node, bool speaks = false, bool setLevel = false);
    /// Puts the guide at a node without any animation.
    void toControlAndStop(const IMapControl* node);
    /// Continues the animation that `toControlAndStop` has stopped.
    void resumeAnimation();
    /// Makes the guide idle where he is.
    void toLastPos();
    /// Called after the camera has moved or the display stage has changed its size. An open speech bubble may need
    /// another position then.
    void onMapMoved();

    // `timing` is one of the constants of `MapCharacterInit` and decides when the callback runs, but never before these
    // functions have returned.

    virtual void emotion(const IMapControl* node, bool isWon, Callback callBack = {},
                         const std::string& timing = MapCharacterInit::CALLBACK_AT_ANIMATION_END);
    virtual void fly(const IMapControl* node, Callback callBack = {},
                     const std::string& timing = MapCharacterInit::CALLBACK_AT_ANIMATION_END);
    virtual double flyDuration() const { return FLY_DURATION; }

    /// Areas on the display stage that a speech bubble must not cover (`areas`), or that would cover the bubble
    /// (`buttons`). The bubble has to be in the area `areaBetweenBars`.
    struct SpeechBubbleObstacles {
        Rect areaBetweenBars;
        std::vector<Rect> areas = {}, buttons = {};
    };
    std::function<SpeechBubbleObstacles()> findSpeechBubbleObstacles;
    /// While this returns true, the guide waits before he speaks, because his speech bubble would be hidden, or soon
    /// would be.
    std::function<bool()> isSpeechBlocked;

    bool isPlayingEndLevelEmotions() const { return state == GLAD || state == SAD; }
    /// The guide is flying, and he or his destination lies in this area of the display stage.
    bool isFlyingInArea(const Rect& window) const;
    bool isSpeaking() const { return static_cast<bool>(dialogue); }
    /// For how many seconds the last speech bubble was shown.
    double dialogueDelay() const { return _dialogueDelay; }
    Clip* view() const { return clip.get(); }
    /// The area that the guide occupies on the map, at his destination if he is flying. Empty before he is shown.
    Rect occupiedArea() const;
    Rect occupiedAreaAt(const IMapControl& node) const { return guideAreaAt(positionAt(node)); }
    void clear();

protected:
    static constexpr const char *IDLE = "idle", *FLY = "fly", *SAD = "sad", *GLAD = "glad";

    std::string state; // `IDLE`, `FLY`, `SAD` or `GLAD`; empty before the guide is shown
    Container& root;
    const int mapNo;
    const double scale;
    const Ref<Container> container;
    Ref<Clip> clip;
    Ref<Dialogue> dialogue;
    Point position;    // of the guide's feet on the map, at his destination if he is flying
    int direction = 1; // 1 if the guide looks to the right, -1 if to the left

    /// Shows the clip for a state: `IDLE`, `FLY`, `SAD` or `GLAD`.
    virtual void addAnimation(const std::string& name);
    virtual Ref<Clip> createClip(const std::string& name) const;
    /// Starts the wait for the next time that the idle guide speaks. `charge` also chooses what he will say.
    virtual void chargeIdleDialogue(bool charge = true);
    virtual void showDialogue(Callback callBack);
    virtual void checkDialogue();
    /// The side of the guide on which a speech bubble normally has room, as two letters: "L" or "R" for left or right,
    /// then "T" or "B" for above or below his head.
    virtual std::string dialogueDirection() const;
    void removeDialogue();
    void setCallBack(Callback callBack) { _arrivalCallback = std::move(callBack); }
    /// Runs the callback after a very short delay, and only once.
    void runCallBack();
    /// Called when the player touches the guide: he shakes and says something.
    void onPress();

private:
    Callback _arrivalCallback;
    double _dialogueDelay = 0;

    static Rect guideAreaAt(Point feet);
    Point positionAt(const IMapControl& node) const;
    void moveTo(const IMapControl& node);
    void onAnimationComplete();
    void removeAnimation();
    void endSpeech();
    /// The position of a speech bubble. `direction` is "LT", "RT", "LB" or "RB": left or right of the guide, and above
    /// (top) or below (bottom) his head. `paperOffset` is how far the bubble's paper is shifted sideways, towards the
    /// guide. `tipOffset` is how far the bubble's tip is moved away from his head.
    struct SpeechBubblePlacement {
        std::string direction;
        double paperOffset = 0;
        Point tipOffset = {};
    };
    struct Speech {
        std::string text;
        int64_t end = 0; // when the bubble closes, as a time of `Clock` in milliseconds
        Callback onEnd = {};
    };
    Speech _speech;
    void showSpeechBubble(double seconds);
    void createSpeechBubble(const SpeechBubblePlacement& hold);
    std::optional<SpeechBubblePlacement> findSpeechBubblePlacement();
    void startFlight(Point target, int levelNo, bool callsInTheAir);
    static void reportArrival(int levelNo);
    static void reportFunnelStep(const char* poiStep, const char* levelStep);
};
