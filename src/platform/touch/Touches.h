#pragma once

#include "base/Current.h"
#include "time/Clock.h"
#include "touch/Touch.h"

/// Turns fingers and the mouse into touch events. A touch goes to the topmost visible touchable object at its place and
/// stays with it until it ends.
class Touches : public Current<Touches> {
public:
    explicit Touches(Stage& stage);

    // What the device tells, in stage units, and when that was, in seconds. It takes effect with the next `update`.

    void begin(int id, Point place, double time = Clock::current().seconds());
    void move(int id, Point place, double time = Clock::current().seconds());
    void end(int id, Point place, double time = Clock::current().seconds());
    /// The system took the touch away: its target is never told that it ended.
    void cancel(int id);
    void cancelAll();
    /// A pointer that is not pressed; only devices with a mouse have one.
    void hover(Point place);
    void leave();

    /// Sends the events of all that has come in since the last time.
    void update();

    /// From now on the touch belongs to this object, one of the parents of its target, such as a list that begins to
    /// scroll. What lies below hears that the touch is gone.
    void claim(int id, DisplayObject& object);
    /// Takes all fingers off the object and off everything in it, which hears that its touches are gone. They stay with
    /// its parents.
    void letGo(const DisplayObject& object);

    const std::vector<Touch>& present() const { return _touches; }

private:
    enum class Kind { BEGIN, MOVE, END, CANCEL, HOVER };
    struct Report {
        Kind kind;
        int id;
        Point place;
        double time = 0;
    };
    static constexpr int POINTER = -1;

    Stage& _stage;
    std::vector<Report> _reports;
    std::vector<Touch> _touches;

    std::vector<Touch>::iterator find(int id);
    std::vector<Ref<DisplayObject>> pathAt(Point place) const;
    void take(const Report& report, std::vector<Ref<DisplayObject>>& told);
    void tell(const std::vector<Ref<DisplayObject>>& told);
    void takeOff(Touch& touch, std::vector<Ref<DisplayObject>>::iterator end);
};
