/*
 * Places a display stage in a rectangle of the window and repeats the graphics context's events to
 * its own listeners. The application calls `createRoot` at the start of each frame and passes on
 * fingers only while the renderer is running. `toStage` and `toWindow` are inverse to each other
 * and use the current viewport, so a new viewport moves and scales the picture without changing
 * the stage's units.
 */
#include "app/Renderer.h"

#include "app/Statistics.h"
#include "app/Window.h"
#include "display/DisposedViews.h"
#include "display/Stage.h"
#include "gpu/Gpu.h"
#include "touch/Touches.h"

Renderer::Renderer(MakeRoot makeRoot, Rect viewport)
    : _makeRoot(std::move(makeRoot)),
      _viewport(viewport),
      _stage(make<Stage>(viewport.width, viewport.height)),
      _touches(std::make_unique<Touches>(*_stage))
{
    // Without a `Gpu`, listeners still get the one CONTEXT_CREATED that `createRoot` sends.
    if (!Gpu::exists())
        return;
    listen(Gpu::current(), GpuEvent::CONTEXT_RENEWED, &Renderer::onContextRenewed);
    listen(Gpu::current(), GpuEvent::TEXTURES_RESTORED, &Renderer::onTexturesRestored);
}

Renderer::~Renderer()
{
    _stage->dispose();
    DisposedViews::current().release();
}

/// Called in each frame; the first call creates the root view. The constructor doesn't, so that its caller can add
/// listeners first.
void Renderer::createRoot()
{
    if (!_makeRoot)
        return;
    // The function is taken out before it is called, so a nested or later call returns at once and
    // there is only one root.
    const MakeRoot makeRoot = std::exchange(_makeRoot, nullptr);
    _root = _stage->addChild(makeRoot());
    send(RendererEvent::CONTEXT_CREATED);
}

void Renderer::onContextRenewed()
{
    send(RendererEvent::CONTEXT_CREATED);
}
void Renderer::onTexturesRestored()
{
    send(RendererEvent::TEXTURES_RESTORED);
}

void Renderer::setViewport(const Rect& viewport)
{
    // `toStage` divides by both lengths, so an empty viewport is ignored and the last one stays.
    if (viewport.width >= 1 && viewport.height >= 1)
        _viewport = viewport;
}

void Renderer::stop()
{
    _isRunning = false;
    _touches->cancelAll();
}

Point Renderer::toStage(Point pixel) const
{
    // With a viewport at x = 100 that is 384 wide and a stage 768 wide, pixel 292 becomes (292 -
    // 100) * 768 / 384 = 384.
    return {(pixel.x - _viewport.x) * _stage->stageWidth() / _viewport.width,
            (pixel.y - _viewport.y) * _stage->stageHeight() / _viewport.height};
}

Point Renderer::toWindow(Point place) const
{
    return {_viewport.x + place.x * _viewport.width / _stage->stageWidth(),
            _viewport.y + place.y * _viewport.height / _stage->stageHeight()};
}

void Renderer::showStatistics(bool isShown, double scale)
{
    if (_statistics)
        _statistics->dispose();
    _statistics = isShown ? make<Statistics>() : nullptr;
    if (!_statistics)
        return;
    _statistics->setScale(scale);
    _stage->addChild(_statistics);
}
