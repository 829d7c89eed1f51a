#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Ref.h"
#include "display/Geometry.h"

#include <functional>
#include <memory>

class DisplayObject;
class Stage;
class Statistics;
class Touches;

/// Sent by the renderer when the graphics context changes.
struct RendererEvent {
    /// Sent after the root view was created, and again whenever the device has released the graphics memory and created
    /// a new context.
    static constexpr EventType<RendererEvent> CONTEXT_CREATED{"contextCreated"};
    /// Sent after `CONTEXT_CREATED`, when all textures are in the graphics memory again.
    static constexpr EventType<RendererEvent> TEXTURES_RESTORED{"texturesRestored"};
};

/// Shows a display stage in a part of the window and passes touches to it. The root view is created in the first frame.
/// Touches are ignored before `start` and after `stop`.
class Renderer : public Owner, public EventSender, public Current<Renderer> {
public:
    using MakeRoot = std::function<Ref<DisplayObject>()>;

    /// The viewport is in pixels of the window. The display stage starts with the same size in its own units.
    Renderer(MakeRoot makeRoot, Rect viewport);
    ~Renderer() override;

    Stage& stage() const { return *_stage; }
    /// Null until the first frame.
    DisplayObject* root() const { return _root.get(); }

    const Rect& viewport() const { return _viewport; }
    void setViewport(const Rect& viewport);

    void start() { _isRunning = true; }
    void stop();
    bool isRunning() const { return _isRunning; }

    // Convert between pixels of the window and units of the display stage.
    Point toStage(Point pixel) const;
    Point toWindow(Point place) const;

    /// Shows frames per second, draw calls and memory in a corner.
    void showStatistics(bool isShown, double scale = 1);
    bool showsStatistics() const { return _statistics != nullptr; }

private:
    friend class Application;

    MakeRoot _makeRoot;
    Rect _viewport;
    Ref<Stage> _stage;
    Ref<DisplayObject> _root;
    std::unique_ptr<Touches> _touches;
    Ref<Statistics> _statistics;
    bool _isRunning = false;

    void createRoot();
    void onContextRenewed();
    void onTexturesRestored();
};
