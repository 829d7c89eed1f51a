#pragma once

#include "gpu/Gpu.h"

#include <memory>
#include <string>

struct SDL_Window;

/// A window with the graphics card behind it. It works without a display too (SDL_VIDEODRIVER=offscreen).
class GpuWindow {
public:
    struct Options {
        bool isResizable = true;
        bool isHidden = false;
    };

    /// None when the device has no display or no OpenGL ES 3; `SDL_GetError` tells why.
    static std::unique_ptr<GpuWindow> open(const std::string& title, int width, int height, Options options);
    static std::unique_ptr<GpuWindow> open(const std::string& title, int width, int height);
    ~GpuWindow();

    int pixelWidth() const;
    int pixelHeight() const;
    /// Shows what was drawn since the last time.
    void swap();
    /// What was drawn since the last swap.
    Pixels read() const;
    /// Makes a new context after the device has lost the old one, and has everything on it made again.
    bool renewContext();

    SDL_Window* window() const { return _window; }

private:
    SDL_Window* _window = nullptr;
    void* _context = nullptr;
    std::unique_ptr<Gpu> _gpu;

    GpuWindow() = default;
};
