#pragma once

#include "app/Renderer.h"
#include "app/Window.h"
#include "base/Current.h"
#include "event/EventSender.h"
#include "time/Clock.h"

#include <cstdint>
#include <map>
#include <memory>
#include <string>

struct Pixels;
struct SDL_Keysym;
struct SDL_TouchFingerEvent;

struct ApplicationEvent {
    static constexpr EventType<ApplicationEvent> ACTIVATE{"activate"};
    static constexpr EventType<ApplicationEvent> DEACTIVATE{"deactivate"};
    static constexpr EventType<ApplicationEvent> EXITING{"exiting"};
};

/// Sent by the application when a key is pressed. Keys are not passed on to the system.
struct KeyEvent {
    static constexpr EventType<KeyEvent> KEY_DOWN{"keyDown"};
    static constexpr int BACK = 0x01000016; // the back key of a phone; Escape on a desktop

    static constexpr int LEFT = 0x40000050, RIGHT = 0x4000004f;

    int code = 0;                    // the character of the key, or one of the constants above
    bool isCtrlShiftPressed = false; // Ctrl and Shift are pressed, too
};

struct WheelEvent {
    static constexpr EventType<WheelEvent> WHEEL{"mouseWheel"};

    double delta = 0; // notches; positive when the wheel is turned away from the user
    Point position;   // of the pointer, on the display stage
};

/// The program and its main loop. It owns all services of the platform library, so that tests can run several
/// applications one after the other:
///
///     Application application({.title = "Kelmara"});
///     Renderer renderer([] { return make<GameView>(); }, {0, 0, 768, 1366});
///     renderer.start();
///     return application.run();
class Application : public EventSender, public Current<Application> {
public:
    struct Options {
        std::string title;
        int width = 768;
        int height = 1366;
        bool isHidden = false;
        /// For tests: time only passes in `play`, frames are only drawn by `picture`, and there is no sound.
        bool isClockHeld = false;
        /// Pictures are decoded when they are first drawn. Saves time in programs that draw few of them.
        bool decodesPicturesOnDemand = false;
        std::string packagedFolder = ".";
        std::string writableFolder = ".";
        std::map<std::string, std::string> launchParameters;
    };

    explicit Application(Options options);
    ~Application() override;

    const std::map<std::string, std::string>& launchParameters() const { return _options.launchParameters; }
    bool isActive() const { return _isActive; }
    bool isExiting() const { return _isExiting; }

    /// Lets a program run without a display and a sound device, and lets Ctrl-C end it immediately. Call it before the
    /// first application is created.
    static void allowMissingDisplay();

    /// Runs the main loop until `exit` is called. Returns the program's exit code.
    int run();
    void exit(int code = 0);

    /// For tests, in which time does not pass by itself (`isClockHeld`): runs the game for so many seconds, frame by
    /// frame. Before each frame it waits for other threads and for requests to local servers, so that tests are
    /// repeatable.
    void play(double seconds);
    /// Simulates a slow device: from now on, each frame of `play` takes at least `seconds`.
    void setFrameDuration(double seconds) { _minFrameSeconds = seconds; }
    /// Returns a screenshot. Draws the window's content for it, even if nothing has changed.
    Pixels picture();

    // Called when the player returns to the program (`activate`) or leaves it (`deactivate`).
    void activate();
    void deactivate();

private:
    struct Services;

    const Options _options;
    std::unique_ptr<Services> _services;
    bool _isActive = true;
    bool _needsRedraw = false; // the window has to be drawn again, because another window covered it
    bool _isExiting = false;
    int _exitCode = 0;
    uint32_t _lastEventTime = 0;   // the time of the last `readDeviceEvents`, in milliseconds
    double _minFrameSeconds = 0;   // the minimum duration of a frame in `play`, in seconds
    double _secondsSinceFrame = 0; // the time that has passed in `play` since the last frame

    void runFrame(double seconds);
    void waitForPendingWork();
    bool drawAndShowFrame();
    bool drawFrame();

    void readDeviceEvents();
    void onWindowEvent(int event);
    void onKey(const SDL_Keysym& key);
    void onWheel(double delta);
    void onFinger(const SDL_TouchFingerEvent& finger, double time);
};
