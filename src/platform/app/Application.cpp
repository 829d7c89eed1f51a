#include "app/Application.h"

#include "base/Static.h"
#include "display/DisposedViews.h"
#include "display/Painter.h"
#include "display/Stage.h"
#include "files/Files.h"
#include "gpu/GpuWindow.h"
#include "native/DebugCommands.h"
#include "native/NativeServices.h"
#include "net/Http.h"
#include "sound/Mixer.h"
#include "text/Fonts.h"
#include "text/Keyboard.h"
#include "time/Random.h"
#include "time/Timers.h"
#include "touch/Touches.h"
#include "tween/Tweens.h"
#include "work/Workers.h"

#include <SDL.h>
#include <chrono>
#include <cmath>
#include <thread>
#ifdef __GLIBC__
#include <malloc.h>
#endif

namespace {

constexpr double FRAME_SECONDS = 1.0 / 60;

static_assert(KeyEvent::LEFT == SDLK_LEFT && KeyEvent::RIGHT == SDLK_RIGHT);

/// Deactivates the application as soon as the device moves it to the background, without waiting for the main loop:
/// some devices end a program that still draws then.
int deactivateInBackground(void* application, SDL_Event* event)
{
    static const std::thread::id gameThread = std::this_thread::get_id();
    if (event->type == SDL_APP_WILLENTERBACKGROUND && std::this_thread::get_id() == gameThread)
        static_cast<Application*>(application)->deactivate();
    return 1;
}

/// While this key is pressed, the mouse simulates two fingers, mirrored at the centre of the window.
constexpr int SECOND_FINGER_KEY = KMOD_CTRL;
constexpr int SECOND_FINGER_ID_OFFSET = 1'000'000;

/// Returns large memory blocks to the system when they are freed. Otherwise each thread that decodes pictures keeps as
/// much memory as its largest picture needed.
void returnFreedMemoryToSystem()
{
#ifdef __GLIBC__
    mallopt(M_MMAP_THRESHOLD, 1 << 20);
#endif
}

/// Shows the device's keyboard while a text input has the focus.
struct DeviceKeyboard : Keyboard {
    void open(const Rect& place) override
    {
        const Point corner = Renderer::current().toWindow({place.x, place.y});
        const Point end = Renderer::current().toWindow({place.right(), place.bottom()});
        const SDL_Rect kept{int(corner.x), int(corner.y), int(end.x - corner.x), int(end.y - corner.y)};
        SDL_SetTextInputRect(&kept);
        SDL_StartTextInput();
    }
    void close() override { SDL_StopTextInput(); }
};

} // namespace

/// The services in the order in which they are created. Each may use those above it.
struct Application::Services {
    ProgramRun run;
    Owner owner; // of the application's own debug commands
    Clock clock;
    Random random;
    Files files;
    Workers workers;
    Http http;
    Window window;
    Painter painter;
    Fonts fonts;
    DeviceKeyboard keyboard;
    Mixer mixer;
    DisposedViews disposed;
    Timers timers; // after `disposed`, so that the callbacks are destroyed before the views that they use
    Tweens tweens;
    NativeServices nativeServices;

    explicit Services(const Options& options)
        : clock(options.isClockHeld ? Clock::Kind::HELD : Clock::Kind::REAL),
          files(options.packagedFolder, options.writableFolder, options.decodesPicturesOnDemand),
          window(
              {.title = options.title, .width = options.width, .height = options.height, .isHidden = options.isHidden})
    {
    }

    bool isBusy() const { return workers.isBusy() || http.isBusy(); }
    void updateResults()
    {
        workers.update();
        http.update();
    }
    void updateTimers()
    {
        timers.update();
        tweens.update();
        mixer.update();
    }
};

Application::Application(Options options) : _options(std::move(options)), _services(new Services(_options))
{
    if (!_options.isClockHeld) // in tests this would be slower, since they read the same pictures repeatedly
        returnFreedMemoryToSystem();
    SDL_SetHint(SDL_HINT_MOUSE_TOUCH_EVENTS, "1"); // the mouse creates finger events
    SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0"); // fingers don't create mouse events
    SDL_AddEventWatch(deactivateInBackground, this);

    DebugCommands& commands = DebugCommands::current();
    commands.add(_services->owner, "leave", "", [this](auto) { deactivate(); });
    commands.add(_services->owner, "return", "", [this](auto) { activate(); });
    commands.add(_services->owner, "back", "", [this](auto) { send(KeyEvent::KEY_DOWN, {KeyEvent::BACK}); });
    commands.add(_services->owner, "context", "", [this](auto) {
        if (_services->window.canDraw())
            _services->window._gpuWindow->renewContext();
    });
}

Application::~Application()
{
    SDL_DelEventWatch(deactivateInBackground, this);
}

void Application::allowMissingDisplay()
{
    for (const auto& [name, value] :
         {std::pair("VIDEODRIVER", "offscreen"), {"AUDIODRIVER", "dummy"}, {"NO_SIGNAL_HANDLERS", "1"}})
        SDL_setenv((std::string("SDL_") + name).c_str(), value, 0);
}

int Application::run()
{
    Clock& clock = Clock::current();
    while (!_isExiting) {
        const auto next = std::chrono::steady_clock::now() + std::chrono::duration<double>(FRAME_SECONDS);
        readDeviceEvents();
        const double before = clock.seconds();
        clock.tick();
        runFrame(clock.seconds() - before);
        if (!drawAndShowFrame())
            std::this_thread::sleep_until(next);
    }
    return _exitCode;
}

void Application::exit(int code)
{
    if (_isExiting)
        return;
    _isExiting = true;
    _exitCode = code;
    send(ApplicationEvent::EXITING);
}

void Application::play(double seconds)
{
    const double end = Clock::current().seconds() + seconds;
    while (!_isExiting) {
        waitForPendingWork();
        const double step = std::min(FRAME_SECONDS, end - Clock::current().seconds());
        if (step < 1e-6)
            return;
        Clock::current().advance(step);
        _secondsSinceFrame += step;
        if (_secondsSinceFrame + 1e-6 > _minFrameSeconds)
            runFrame(std::exchange(_secondsSinceFrame, 0));
    }
}

/// Waits until other threads and local servers have finished, and passes on their results. The pause between two checks
/// grows, because each check takes time from those threads.
void Application::waitForPendingWork()
{
    for (std::chrono::microseconds pause = 100us; _services->isBusy(); pause = std::min(2 * pause, 1000us)) {
        std::this_thread::sleep_for(pause);
        _services->updateResults();
    }
}

/// Runs one frame: touches, results of threads and requests, timers and tweens, then the frame event.
void Application::runFrame(double seconds)
{
    Renderer* renderer = Renderer::exists() ? &Renderer::current() : nullptr;
    if (renderer)
        renderer->createRoot();
    const bool isShowing = renderer && renderer->isRunning();
    if (isShowing)
        renderer->_touches->update();
    _services->updateResults();
    _services->updateTimers();
    if (isShowing)
        renderer->stage().send(FrameEvent::FRAME, {seconds});
    _services->disposed.release();
}

/// Draws the window. Returns true if that has waited for the screen's refresh, so that the main loop need not wait.
bool Application::drawAndShowFrame()
{
    const bool isUncovered = std::exchange(_needsRedraw, false);
    if ((!_isActive && !isUncovered) || !drawFrame())
        return false;
    _services->window._gpuWindow->swapBuffers();
    return SDL_GL_GetSwapInterval() != 0 && _services->window.hasDisplay();
}

/// Returns false if nothing has changed since the last frame.
bool Application::drawFrame()
{
    const Window& window = _services->window;
    if (!window.canDraw())
        return false;
    std::vector<Painter::Layer> layers;
    if (Renderer::exists())
        layers.push_back({Renderer::current().stage(), Renderer::current().viewport()});
    layers.push_back({*window._overlay, {0, 0, double(window.width()), double(window.height())}});
    return _services->painter.drawFrame(layers, window.width(), window.height());
}

Pixels Application::picture()
{
    if (!_services->window.canDraw())
        return {};
    _services->painter.forceRedraw();
    drawFrame();
    return _services->window._gpuWindow->readPixels();
}

void Application::activate()
{
    if (std::exchange(_isActive, true))
        return;
    _services->clock.tick(); // so that tweens don't count the time that the device slept
    _services->tweens.resume();
    send(ApplicationEvent::ACTIVATE);
}

void Application::deactivate()
{
    if (!std::exchange(_isActive, false))
        return;
    if (Renderer::exists())
        Renderer::current()._touches->cancelAll();
    send(ApplicationEvent::DEACTIVATE);
    _services->tweens.pause();
}

/// Reads all events of the device. A phone reports the time of each finger event. A desktop reports the time of this
/// call instead, so mouse events are spread over the time since the last call, 120 a second or more.
void Application::readDeviceEvents()
{
    const uint32_t before = std::exchange(_lastEventTime, SDL_GetTicks());
    SDL_PumpEvents();
    const int fingers = SDL_PeepEvents(nullptr, 0, SDL_PEEKEVENT, SDL_FINGERDOWN, SDL_FINGERMOTION);
    const double pause = std::min(1000.0 / 120, 1.0 * (_lastEventTime - before) / std::max(1, fingers));
    int taken = 0;
    const auto timeOf = [&](const SDL_TouchFingerEvent& finger) {
        return finger.timestamp < _lastEventTime ? finger.timestamp : before + ++taken * pause;
    };
    SDL_Event event;
    while (SDL_PeepEvents(&event, 1, SDL_GETEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT) == 1)
        switch (event.type) {
        case SDL_QUIT:
        case SDL_APP_TERMINATING:
            exit();
            break;
        case SDL_APP_WILLENTERBACKGROUND:
            deactivate();
            break;
        case SDL_APP_DIDENTERFOREGROUND:
            activate();
            break;
        case SDL_WINDOWEVENT:
            onWindowEvent(event.window.event);
            break;
        case SDL_KEYDOWN:
            onKey(event.key.keysym);
            break;
        case SDL_TEXTINPUT:
            _services->keyboard.type(event.text.text);
            break;
        case SDL_MOUSEWHEEL:
            if (std::abs(event.wheel.preciseY) > std::abs(event.wheel.preciseX)) // ignores sideways scrolling
                onWheel(event.wheel.preciseY);
            break;
        case SDL_FINGERDOWN:
        case SDL_FINGERMOTION:
        case SDL_FINGERUP:
            onFinger(event.tfinger, timeOf(event.tfinger) / 1000);
            break;
        }
}

void Application::onWindowEvent(int event)
{
    switch (event) {
    case SDL_WINDOWEVENT_SIZE_CHANGED:
        return _services->window.updateSize();
    case SDL_WINDOWEVENT_EXPOSED:
        _needsRedraw = true;
        return _services->painter.forceRedraw();
    case SDL_WINDOWEVENT_MINIMIZED:
    case SDL_WINDOWEVENT_FOCUS_LOST:
        return deactivate();
    case SDL_WINDOWEVENT_RESTORED:
    case SDL_WINDOWEVENT_FOCUS_GAINED:
        return activate();
    }
}

/// A focused text input gets the keys that it uses; all others are sent as `KeyEvent`.
void Application::onKey(const SDL_Keysym& key)
{
    static const std::map<int, TextKey> TEXT_KEYS{
        {SDLK_LEFT, TextKey::LEFT},     {SDLK_RIGHT, TextKey::RIGHT},         {SDLK_HOME, TextKey::HOME},
        {SDLK_END, TextKey::END},       {SDLK_BACKSPACE, TextKey::BACKSPACE}, {SDLK_DELETE, TextKey::DELETE},
        {SDLK_RETURN, TextKey::ENTER},  {SDLK_KP_ENTER, TextKey::ENTER},      {SDLK_ESCAPE, TextKey::ESCAPE},
        {SDLK_AC_BACK, TextKey::ESCAPE}};
    const auto textKey = TEXT_KEYS.find(key.sym);
    if (textKey != TEXT_KEYS.end() && _services->keyboard.press(textKey->second, key.mod & KMOD_SHIFT))
        return;
    const bool isBack = key.sym == SDLK_AC_BACK || key.sym == SDLK_ESCAPE;
    const bool isCommand = (key.mod & KMOD_CTRL) && (key.mod & KMOD_SHIFT);
    send(KeyEvent::KEY_DOWN, {.code = isBack ? KeyEvent::BACK : key.sym, .isCtrlShiftPressed = isCommand});
}

void Application::onWheel(double delta)
{
    int x, y;
    SDL_GetMouseState(&x, &y);
    if (Renderer::exists())
        send(WheelEvent::WHEEL, {delta, Renderer::current().toStage(Point{double(x), double(y)})});
}

void Application::onFinger(const SDL_TouchFingerEvent& finger, double time)
{
    if (!Renderer::exists() || !Renderer::current().isRunning())
        return;
    const auto tell = [&finger, time](int id, double x, double y) {
        const Point place =
            Renderer::current().toStage({x * Window::current().width(), y * Window::current().height()});
        Touches& touches = *Renderer::current()._touches;
        if (finger.type == SDL_FINGERDOWN)
            touches.begin(id, place, time);
        else if (finger.type == SDL_FINGERMOTION)
            touches.move(id, place, time);
        else
            touches.end(id, place, time);
    };
    const int id = static_cast<int>(finger.fingerId % SECOND_FINGER_ID_OFFSET);
    tell(id, finger.x, finger.y);
    const bool isMouse = finger.touchId == SDL_MOUSE_TOUCHID;
    if (isMouse && (SDL_GetModState() & SECOND_FINGER_KEY || finger.type == SDL_FINGERUP))
        tell(id + SECOND_FINGER_ID_OFFSET, 1 - finger.x, 1 - finger.y);
}
