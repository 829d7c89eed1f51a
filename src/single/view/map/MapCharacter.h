#pragma once

#include "clip/Clip.h"
#include "events/MapCharacterInit.h"
#include "view/map/Dialogue.h"

#include <functional>
#include <optional>
#include <string>

class IMapControl;

/// The bird that leads the way. It stands where the player is, is glad or sad after a level, flies on, and now and then
/// says something.
class MapCharacter : public Owner {
public:
    static constexpr double OFFSET_Y = 92; // it stands so much lower before a house
    static constexpr double FLY_DURATION = 1;

    /// In the parent, with the clips of a map.
    MapCharacter(Container& parent, int mapNo, double scale = 1);
    ~MapCharacter() override;

    using Callback = std::function<void()>;

    /// Stands there idle. With `speaks` it has something to say soon.
    void toControl(const IMapControl* node, bool speaks = false, bool setLevel = false);
    void toControlAndStop(const IMapControl* node);
    /// If he was told to stand still.
    void moveAgain();
    void toLastPos();
    /// He stands elsewhere on the stage: the camera has moved, or the device was turned.
    void onMapMoved();

    // What it does when it is done, or at once, as the timing says. Nobody is called before this returns.

    virtual void emotion(const IMapControl* node, bool isWon, Callback callBack = {},
                         const std::string& timing = MapCharacterInit::WHEN_DONE);
    virtual void fly(const IMapControl* node, Callback callBack = {},
                     const std::string& timing = MapCharacterInit::WHEN_DONE);
    virtual double flyDuration() const { return FLY_DURATION; }

    /// Places of the stage that his bubbles do not hide, and buttons at its sides that would hide them.
    struct Kept {
        std::vector<Rect> rooms = {}, sides = {};
    };
    std::function<Kept()> keptFree;
    /// Nobody would see its bubble now, or not for long: it speaks after that.
    std::function<bool()> hasToWait;

    bool isPlayingEndLevelEmotions() const { return state == GLAD || state == SAD; }
    /// He himself, or the place where he lands, is in that part of the stage.
    bool isFlyingIn(const Rect& window) const;
    bool isSpeaking() const { return static_cast<bool>(dialogue); }
    /// Seconds that the last bubble stayed.
    double dialogueDelay() const { return _dialogueDelay; }
    Clip* view() const { return clip.get(); }
    /// Where he stands, or is flying to; empty before he is there.
    Rect room() const;
    /// The same beside another place.
    Rect roomAt(const IMapControl& node) const { return roomAt(placeAt(node)); }
    void clear();

protected:
    static constexpr const char *IDLE = "idle", *FLY = "fly", *SAD = "sad", *GLAD = "glad";

    std::string state; // one of these; none before the first
    Container& root;
    const int mapNo;
    const double scale;
    const Ref<Container> container;
    Ref<Clip> clip;
    Ref<Dialogue> dialogue;
    Point place;
    int direction = 1; // 1 or -1

    /// Shows another of its clips, at its place.
    virtual void addAnimation(const std::string& name);
    virtual Ref<Clip> createClip(const std::string& name) const;
    virtual void chargeIdleDialogue(bool charge = true);
    virtual void showDialogue(Callback callBack);
    virtual void checkDialogue();
    /// Two letters: on which side of it a bubble has room.
    virtual std::string dialogueDirection() const;
    void removeDialogue();
    void setCallBack(Callback callBack) { _callBack = std::move(callBack); }
    /// In a moment, and once.
    void runCallBack();
    /// He shakes, and says something.
    void onPress();

private:
    Callback _callBack;
    double _dialogueDelay = 0;

    static Rect roomAt(Point feet);
    Point placeAt(const IMapControl& node) const;
    void moveTo(const IMapControl& node);
    void onAnimationComplete();
    void removeAnimation();
    void fallSilent();
    /// Where a bubble hangs: on which side, in two letters, how far its paper has moved along the tip, and how far the
    /// tip is away from his head.
    struct Hold {
        std::string direction;
        double slide = 0;
        Point away = {};
    };
    struct Speech {
        std::string text;
        int64_t end = 0; // by the clock
        Callback then = {};
    };
    Speech _speech;
    void speak(double seconds);
    void hang(const Hold& hold);
    std::optional<Hold> freeHold();
    void takeOff(Point target, int levelNo, bool callsInTheAir);
    static void arrive(int levelNo);
    static void report(const char* poiStep, const char* levelStep);
};
