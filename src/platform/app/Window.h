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

/// The one window of the program, or the whole screen of a phone. All sizes are in pixels. Features may send events of
/// their own on it, to whoever looks after the program as a whole.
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

    /// False when the device has no way to draw: the program runs on and shows nothing.
    bool canDraw() const { return _gpu != nullptr; }
    /// False when nobody sees what is drawn: there is no display.
    bool isSeen() const;

    /// The device turns its screen off after a while without a touch, unless it is kept lit.
    void keepLit(bool isLit);
    bool isKeptLit() const;

    int width() const { return _width; }
    int height() const { return _height; }
    /// The size it has, or would have, when it fills the screen.
    int fullScreenWidth() const;
    int fullScreenHeight() const;
    /// What a hand at the window's edge does, or a turn of the device.
    void resize(int width, int height);
    /// Takes the largest size of its shape that the screen has room for.
    void fillRoom();
    /// By which a desktop shows the program. False when the file is no picture.
    bool setIcon(std::string_view file);

    /// Lies above everything that the renderer draws, in pixels of the window.
    Container& overlay() const;

private:
    friend class Application;
    friend class Renderer;

    std::unique_ptr<GpuWindow> _gpu;
    Ref<Stage> _overlay;
    int _width;
    int _height;

    void takeSize();
};
