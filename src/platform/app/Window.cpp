/*
 * Keeps the size of the program's window and an overlay stage that covers it. `_gpuWindow` can be
 * null; then the size is just what was asked for, and calls that need a real window do nothing or
 * fall back to that size. With a real window, `updateSize` is the one place that takes over its
 * size in pixels, whether the program or the user changed it.
 */
#include "app/Window.h"

#include "codec/Picture.h"
#include "display/Stage.h"
#include "gpu/GpuWindow.h"

#include <SDL.h>
#include <algorithm>

Window::Window(const Options& options)
    : _gpuWindow(GpuWindow::open(options.title, options.width, options.height, {.isHidden = options.isHidden})),
      _overlay(make<Stage>(options.width, options.height)),
      _width(options.width),
      _height(options.height)
{
    _overlay->setTouchable(false);
    updateSize();
    // The last argument 0 keeps a driver that the environment already names. This has to happen
    // before the sound device is opened; the application creates its mixer after the window.
    if (!hasDisplay()) // no sound either: a machine without a sound card would report that in eight lines
        SDL_setenv("SDL_AUDIODRIVER", "dummy", 0);
}

Window::~Window() = default;

bool Window::hasDisplay() const
{
    // The window is checked first, because SDL returns null as the driver's name while video isn't
    // initialised, and a `string_view` can't be made from null.
    return _gpuWindow && SDL_GetCurrentVideoDriver() != std::string_view("offscreen");
}

void Window::keepScreenOn(bool isLit)
{
    isLit ? SDL_DisableScreenSaver() : SDL_EnableScreenSaver();
}

bool Window::isScreenKeptOn() const
{
    return _gpuWindow && !SDL_IsScreenSaverEnabled();
}

Container& Window::overlay() const
{
    return *_overlay;
}

int Window::fullScreenWidth() const
{
    SDL_DisplayMode mode;
    return _gpuWindow && SDL_GetCurrentDisplayMode(SDL_GetWindowDisplayIndex(_gpuWindow->window()), &mode) == 0
               ? mode.w
               : _width;
}

int Window::fullScreenHeight() const
{
    SDL_DisplayMode mode;
    return _gpuWindow && SDL_GetCurrentDisplayMode(SDL_GetWindowDisplayIndex(_gpuWindow->window()), &mode) == 0
               ? mode.h
               : _height;
}

void Window::resize(int width, int height)
{
    if (width < 1 || height < 1)
        return;
    if (_gpuWindow) {
        SDL_SetWindowSize(_gpuWindow->window(), width, height);
        updateSize();
    } else {
        _width = width;
        _height = height;
        send(WindowEvent::RESIZE);
    }
}

// Scales the window to the largest size that fits the screen with its borders, keeping its
// proportions; a window that is too large shrinks. With 1920 x 1000 left inside the borders, a
// window of 1000 x 2000 gets the scale min(1.92, 0.5) = 0.5, so it becomes 500 x 1000 and starts
// 710 from the left of that room.
void Window::enlargeToScreen()
{
    SDL_Rect room;
    if (!_gpuWindow || SDL_GetDisplayUsableBounds(SDL_GetWindowDisplayIndex(_gpuWindow->window()), &room) != 0)
        return;
    SDL_PumpEvents(); // otherwise the size of the window's borders is not known yet
    int top = 0, left = 0, bottom = 0, right = 0, width = 0, height = 0;
    if (SDL_GetWindowBordersSize(_gpuWindow->window(), &top, &left, &bottom, &right) != 0 || top == 0)
        top = 40; // a usual title bar, if the desktop doesn't report its height
    SDL_GetWindowSize(_gpuWindow->window(), &width, &height);
    const double wide = room.w - left - right, high = room.h - top - bottom;
    const double scale = std::min(wide / width, high / height);
    const auto scaled = [scale](int length) { return static_cast<int>(length * scale); };
    // SDL places the content of the window, not its frame, so the left and top borders are added.
    SDL_SetWindowPosition(_gpuWindow->window(), room.x + left + static_cast<int>(wide - scaled(width)) / 2,
                          room.y + top);
    SDL_SetWindowSize(_gpuWindow->window(), scaled(width), scaled(height));
    updateSize();
}

// The result tells whether the picture could be read, even if there is no window to show it.
bool Window::setIcon(std::string_view file)
{
    std::optional<Pixels> icon = Picture::read(file, Picture::Alpha::AS_IN_FILE);
    if (!icon || !_gpuWindow)
        return icon.has_value();
    // The surface uses the pixels of `icon` without copying them, so `icon` has to live until the
    // surface is freed. Each row takes 4 bytes per pixel.
    SDL_Surface* const surface = SDL_CreateRGBSurfaceWithFormatFrom(icon->rgba.data(), icon->width, icon->height, 32,
                                                                    4 * icon->width, SDL_PIXELFORMAT_RGBA32);
    SDL_SetWindowIcon(_gpuWindow->window(), surface);
    SDL_FreeSurface(surface);
    return true;
}

/// Reads the window's size. A minimised window reports no size; then the last one stays.
void Window::updateSize()
{
    if (!_gpuWindow || _gpuWindow->pixelWidth() < 1 || _gpuWindow->pixelHeight() < 1)
        return;
    // After `resize`, SDL also reports the change as an event, which leads here again. This check
    // keeps listeners from getting a second RESIZE for the same size.
    if (_width == _gpuWindow->pixelWidth() && _height == _gpuWindow->pixelHeight())
        return;
    _width = _gpuWindow->pixelWidth();
    _height = _gpuWindow->pixelHeight();
    // The overlay is adjusted before the event is sent, so listeners already find its new size.
    _overlay->setSize(_width, _height);
    send(WindowEvent::RESIZE);
}
