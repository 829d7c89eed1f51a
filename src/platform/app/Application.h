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

/// A key that went down. The application takes all keys: nothing else in the system hears of them.
struct KeyEvent {
    static constexpr EventType<KeyEvent> KEY_DOWN{"keyDown"};
    static constexpr int BACK = 0x01000016; // the back key of the device; Escape on a desktop

    static constexpr int LEFT = 0x40000050, RIGHT = 0x4000004f;

    int code = 0;           // the character of the key, or one of these
    bool isCommand = false; // it was pressed with Ctrl and Shift
};

struct WheelEvent {
    static constexpr EventType<WheelEvent> WHEEL{"mouseWheel"};

    double delta = 0; // notches; above 0 away from the hand
    Point place;      // of the pointer, on the stage
};

/// The program as the device sees it, and its main loop. It owns every service of the ground, so that two of them, one
/// after the other in one process, share nothing:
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
        /// Time moves only by `play`; nothing is drawn but what `picture` asks for, and no sound reaches the device.
        bool isHeld = false;
        /// For programs that show little of what they load: pictures are decoded when they are first seen.
        bool decodesLate = false;
        std::string packagedFolder = ".";
        std::string privateFolder = ".";
        std::map<std::string, std::string> launchParameters;
    };

    explicit Application(Options options);
    ~Application() override;

    const std::map<std::string, std::string>& launchParameters() const { return _options.launchParameters; }
    bool isActive() const { return _isActive; }
    /// `exit` was called.
    bool isExiting() const { return _isExiting; }

    /// For programs that only make pictures, before the first application: they need neither screen nor loudspeaker,
    /// and whoever ends them, by Ctrl-C for example, ends them at once.
    static void needNoDevice();

    /// The main loop; comes back after `exit`, with the program's exit code.
    int run();
    void exit(int code = 0);

    /// Lets time pass on a held clock, frame by frame. Work in flight, such as decoding or a request to a server on
    /// this machine, is waited for before each step, so that the same game comes out each time.
    void play(double seconds);
    /// Plays as on a device that needs so many seconds for a frame, from now on.
    void setFrame(double seconds) { _frame = seconds; }
    /// What the window shows now.
    Pixels picture();

    /// What the device does when the player leaves the program and comes back to it.
    void activate();
    void deactivate();

private:
    struct Services;

    const Options _options;
    std::unique_ptr<Services> _services;
    bool _isActive = true;
    bool _isUncovered = false; // the window lost its picture
    bool _isExiting = false;
    int _exitCode = 0;
    uint32_t _asked = 0;   // when the device was asked for events, in milliseconds
    double _frame = 0;     // the shortest of a held clock, in seconds
    double _sinceTurn = 0; // that have passed on it

    void turn(double seconds);
    void settle();
    bool swap();
    bool show();

    void takeDeviceEvents();
    void takeWindowEvent(int event);
    void takeKey(const SDL_Keysym& key);
    void takeWheel(double delta);
    void takeFinger(const SDL_TouchFingerEvent& finger, double time);
};
