#pragma once

#include "gpu/Gpu.h"

#include <memory>
#include <string>

struct SDL_Window;

/// A window with a graphics context. It also works without a display, with `SDL_VIDEODRIVER=offscreen`.
class GpuWindow {
public:
    struct Options {
        bool isResizable = true;
        bool isHidden = false;
    };

    /// Returns null if there is no display or no OpenGL ES 3. `SDL_GetError` gives the reason.
    static std::unique_ptr<GpuWindow> open(const std::string& title, int width, int height, Options options);
    static std::unique_ptr<GpuWindow> open(const std::string& title, int width, int height);
    ~GpuWindow();

    int pixelWidth() const;
    int pixelHeight() const;
    /// Shows the finished frame in the window.
    void swapBuffers();
    /// Returns the pixels that were drawn since the last `swapBuffers`.
    Pixels readPixels() const;
    /// Creates a new graphics context after the device has lost the old one, and restores all textures.
    bool renewContext();

    SDL_Window* window() const { return _window; }

private:
    SDL_Window* _window = nullptr;
    void* _context = nullptr;
    std::unique_ptr<Gpu> _gpu;

    GpuWindow() = default;
};
