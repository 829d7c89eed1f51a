#pragma once

#include "base/Current.h"
#include "display/Container.h"

/// Sent by the stage at the start of every frame, before it is drawn.
struct FrameEvent {
    static constexpr EventType<FrameEvent> FRAME{"frame"};
    double seconds = 0; // since the last frame
};

/// The root of all that is on the screen. Its size is in stage units, whatever the size of the window in pixels.
class Stage final : public Container, public Current<Stage> {
public:
    Stage(double width, double height);

    double stageWidth() const { return _width; }
    double stageHeight() const { return _height; }
    void setSize(double width, double height);

    Color color() const { return _color; }
    void setColor(Color color);

    /// The stage itself takes what nothing on it takes, so that its listeners see every touch.
    DisplayObject* hitTest(Point local) override;

private:
    double _width;
    double _height;
    Color _color = 0;
};
