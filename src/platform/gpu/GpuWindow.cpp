/*
 * Opens an SDL window with an OpenGL ES 3 context and a `Gpu` that draws through it. The three are
 * created in the order window, context, `Gpu` and released in reverse. `renewContext` replaces
 * only the context and keeps the window and the `Gpu`.
 */
#include "gpu/GpuWindow.h"

#include <SDL.h>

std::unique_ptr<GpuWindow> GpuWindow::open(const std::string& title, int width, int height)
{
    return open(title, width, height, {});
}

std::unique_ptr<GpuWindow> GpuWindow::open(const std::string& title, int width, int height, Options options)
{
    // SDL reads these hints when the video system starts, so they must precede it.
    SDL_SetHint(SDL_HINT_VIDEO_X11_FORCE_EGL, "1");
    SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0)
        return nullptr;
    // Made only after SDL has started, because the destructor stops it again. Each early return
    // below destroys this half-built window, so the destructor has to accept null members.
    std::unique_ptr<GpuWindow> made(new GpuWindow);
    // The attributes must be set before the window is created, since they influence its pixel
    // format.
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
    SDL_GL_SetAttribute(SDL_GL_STENCIL_SIZE, 8); // for masks
    const uint32_t flags = SDL_WINDOW_OPENGL | SDL_WINDOW_ALLOW_HIGHDPI |
                           (options.isResizable ? SDL_WINDOW_RESIZABLE : 0) |
                           (options.isHidden ? SDL_WINDOW_HIDDEN : 0);
    made->_window =
        SDL_CreateWindow(title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width, height, flags);
    if (!made->_window)
        return nullptr;
    made->_context = SDL_GL_CreateContext(made->_window);
    if (!made->_context)
        return nullptr;
    made->_gpu = std::make_unique<Gpu>();
    return made;
}

GpuWindow::~GpuWindow()
{
    // Must go first, while the context in which its objects live still exists.
    _gpu.reset();
    if (_context)
        SDL_GL_DeleteContext(_context);
    if (_window)
        SDL_DestroyWindow(_window);
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

int GpuWindow::pixelWidth() const
{
    int width = 0;
    // The size in pixels, which can exceed the window's nominal size on high-density displays.
    SDL_GL_GetDrawableSize(_window, &width, nullptr);
    return width;
}

int GpuWindow::pixelHeight() const
{
    int height = 0;
    SDL_GL_GetDrawableSize(_window, nullptr, &height);
    return height;
}

void GpuWindow::swapBuffers()
{
    SDL_GL_SwapWindow(_window);
}

Pixels GpuWindow::readPixels() const
{
    return _gpu->readScreen(pixelWidth(), pixelHeight());
}

bool GpuWindow::renewContext()
{
    SDL_GL_DeleteContext(_context);
    _context = SDL_GL_CreateContext(_window);
    // `_context` is null now, so the destructor won't delete it twice.
    if (!_context)
        return false;
    _gpu->onNewContext();
    return true;
}
