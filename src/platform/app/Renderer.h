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

/// What the renderer tells about the graphics card.
struct RendererEvent {
    /// The graphics card is ready: sent once after the root view was made, and again each time the card had been lost.
    static constexpr EventType<RendererEvent> CONTEXT_CREATED{"contextCreated"};
    /// After a loss: everything can be seen again.
    static constexpr EventType<RendererEvent> TEXTURES_RESTORED{"texturesRestored"};
};

/// Shows a stage in a part of the window and brings it touches. The root view is made as soon as the graphics card is
/// ready; nothing can be touched until `start`, nor after `stop`.
class Renderer : public Owner, public EventSender, public Current<Renderer> {
public:
    using MakeRoot = std::function<Ref<DisplayObject>()>;

    /// The viewport is in pixels of the window; the stage begins with the same size in its own units.
    Renderer(MakeRoot makeRoot, Rect viewport);
    ~Renderer() override;

    Stage& stage() const { return *_stage; }
    /// None until the graphics card is ready.
    DisplayObject* root() const { return _root.get(); }

    const Rect& viewport() const { return _viewport; }
    void setViewport(const Rect& viewport);

    void start() { _isRunning = true; }
    void stop();
    bool isRunning() const { return _isRunning; }

    /// From pixels of the window to units of the stage, and back.
    Point toStage(Point pixel) const;
    Point toWindow(Point place) const;

    /// Frames a second, draw calls and memory, in a corner of the stage.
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

    void begin();
    void onContextRenewed();
    void onTexturesBack();
};
