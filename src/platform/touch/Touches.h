#pragma once

#include "base/Current.h"
#include "time/Clock.h"
#include "touch/Touch.h"

/// Turns input of fingers and the mouse into touch events. A touch belongs to the topmost visible, touchable object at
/// the position of the press until it ends.
class Touches : public Current<Touches> {
public:
    explicit Touches(Stage& stage);

    // Input of the device. Positions are in stage units, times in seconds. The next `update` sends the events.

    void begin(int id, Point place, double time = Clock::current().seconds());
    void move(int id, Point place, double time = Clock::current().seconds());
    void end(int id, Point place, double time = Clock::current().seconds());
    /// Call this if the system cancels a touch. Its target gets an event without the touch, and no `ENDED`.
    void cancel(int id);
    void cancelAll();
    /// The mouse has moved without a pressed button.
    void hover(Point place);
    void onPointerLeave();

    /// Sends the events for all input since the last call.
    void update();

    /// Passes the touch to `object`, one of the parents of its target, for example a list that begins to scroll. The
    /// target and the parents in between get an event without the touch.
    void claimTouch(int id, DisplayObject& object);
    /// Takes all touches away from the object and its children, which get an event without them. The object's parents
    /// keep the touches.
    void releaseTouches(const DisplayObject& object);

    const std::vector<Touch>& touches() const { return _touches; }

private:
    enum class Kind { BEGIN, MOVE, END, CANCEL, HOVER };
    struct Input {
        Kind kind;
        int id;
        Point place;
        double time = 0;
    };
    static constexpr int MOUSE_POINTER_ID = -1;

    Stage& _stage;
    std::vector<Input> _pendingInputs;
    std::vector<Touch> _touches;

    std::vector<Touch>::iterator find(int id);
    std::vector<Ref<DisplayObject>> objectPathAt(Point place) const;
    void applyInput(const Input& report, std::vector<Ref<DisplayObject>>& told);
    void sendTouchEvents(const std::vector<Ref<DisplayObject>>& told);
    void removeFromPath(Touch& touch, std::vector<Ref<DisplayObject>>::iterator end);
};
