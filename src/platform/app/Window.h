#pragma once

#include "base/Current.h"
#include "base/Ref.h"
#include "display/Geometry.h"
#include "event/EventSender.h"

#include <memory>
#include <string>

class Container;
class GpuWindow;
class Painter;
class Stage;
struct Pixels;

struct WindowEvent {
    static constexpr EventType<WindowEvent> RESIZE{"resize"};
};

/// The program's window, or the whole screen of a phone. All sizes are in pixels. Also serves as event bus for events
/// that concern the whole program.
class Window : public EventSender, public Current<Window> {
public:
    struct Options {
        std::string title;
        int width = 768;
        int height = 1366;
        bool isHidden = false;
    };

    explicit Window(const Options& options);
    ~Window() override;

    /// Returns false if there is no graphics context. The program runs without drawing then.
    bool canDraw() const { return _gpuWindow != nullptr; }
    /// Returns false if the program runs without a display, as tests do.
    bool hasDisplay() const;

    /// Prevents the device from turning its screen off while nobody touches it.
    void keepScreenOn(bool isLit);
    bool isScreenKeptOn() const;

    int width() const { return _width; }
    int height() const { return _height; }
    int fullScreenWidth() const;
    int fullScreenHeight() const;
    /// Changes the window's size, as the user or a rotation of the device would.
    void resize(int width, int height);
    /// Enlarges the window as far as the screen allows and keeps its aspect ratio.
    void enlargeToScreen();
    /// Sets the window's icon on a desktop. Returns false if the file is not a picture.
    bool setIcon(std::string_view file);

    /// A container above everything that the renderer draws, in pixels of the window.
    Container& overlay() const;

private:
    friend class Application;
    friend class Renderer;

    std::unique_ptr<GpuWindow> _gpuWindow;
    Ref<Stage> _overlay;
    int _width;
    int _height;

    void updateSize();
};
