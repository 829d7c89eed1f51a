#include "app/Window.h"

#include "display/Stage.h"
#include "gpu/GpuWindow.h"

#include <SDL.h>

Window::Window(const Options& options)
    : _gpu(GpuWindow::open(options.title, options.width, options.height,
                           {.isFullScreen = options.isFullScreen, .isHidden = options.isHidden})),
      _overlay(make<Stage>(options.width, options.height)),
      _width(options.width),
      _height(options.height),
      _isFullScreen(options.isFullScreen)
{
    _overlay->setTouchable(false);
    takeSize();
}

Window::~Window() = default;

bool Window::isSeen() const
{
    return _gpu && SDL_GetCurrentVideoDriver() != std::string_view("offscreen");
}

Container& Window::overlay() const
{
    return *_overlay;
}

int Window::fullScreenWidth() const
{
    SDL_DisplayMode mode;
    return _gpu && SDL_GetCurrentDisplayMode(SDL_GetWindowDisplayIndex(_gpu->window()), &mode) == 0 ? mode.w : _width;
}

int Window::fullScreenHeight() const
{
    SDL_DisplayMode mode;
    return _gpu && SDL_GetCurrentDisplayMode(SDL_GetWindowDisplayIndex(_gpu->window()), &mode) == 0 ? mode.h : _height;
}

void Window::setFullScreen(bool isFullScreen)
{
    if (_gpu && SDL_SetWindowFullscreen(_gpu->window(), isFullScreen ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0) == 0)
        _isFullScreen = isFullScreen;
    takeSize();
}

void Window::resize(int width, int height)
{
    if (width < 1 || height < 1)
        return;
    if (_gpu) {
        SDL_SetWindowSize(_gpu->window(), width, height);
        takeSize();
    } else {
        _width = width;
        _height = height;
        send(WindowEvent::RESIZE);
    }
}

/// A minimised window has no size: the last one stays.
void Window::takeSize()
{
    if (!_gpu || _gpu->pixelWidth() < 1 || _gpu->pixelHeight() < 1)
        return;
    if (_width == _gpu->pixelWidth() && _height == _gpu->pixelHeight())
        return;
    _width = _gpu->pixelWidth();
    _height = _gpu->pixelHeight();
    _overlay->setSize(_width, _height);
    send(WindowEvent::RESIZE);
}
