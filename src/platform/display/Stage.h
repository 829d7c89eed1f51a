#pragma once

#include "base/Current.h"
#include "display/Container.h"

/// Sent by the display stage in every frame before it is drawn.
struct FrameEvent {
    static constexpr EventType<FrameEvent> FRAME{"frame"};
    double seconds = 0; // since the last frame
};

/// The root of the display list. Its size is in stage units, which don't depend on the window's resolution.
class Stage final : public Container, public Current<Stage> {
public:
    Stage(double width, double height);

    double stageWidth() const { return _width; }
    double stageHeight() const { return _height; }
    void setSize(double width, double height);

    Color color() const { return _color; }
    void setColor(Color color);

    /// Returns the stage itself where there is no other touchable object, so that its listeners get every touch.
    DisplayObject* hitTest(Point local) override;

private:
    double _width;
    double _height;
    Color _color = 0;
};
