/*
 * Checks the main loop together with the renderer, the window, input and the clock. Some tests
 * hold the clock and advance it with `play`; others call `run`, which handles queued SDL events
 * until a listener or a quit event ends it. Results are collected by listeners, as a text of event
 * names or as counters, and by reading pixels of the picture. The renderer creates its root view
 * only when the graphics context exists, so tests that touch the root must let a frame pass first.
 */
#include "app/Application.h"

#include "codec/Pixels.h"
#include "display/Quad.h"
#include "display/Stage.h"
#include "touch/Touches.h"
#include "tween/Tween.h"

#include <SDL.h>
#include <gtest/gtest.h>
#include <thread>

namespace {

/// Records the events of the application, the renderer and the window.
struct EventLog : Owner {
    // Each listener appends one word and a space, so a single comparison checks which events came,
    // how often and in which order.
    std::string text;
    void contextCreated() { text += "context "; }
    void restored() { text += "restored "; }
    void resized() { text += "resize "; }
    void activated() { text += "activate "; }
    void deactivated() { text += "deactivate "; }
    void exiting() { text += "exit "; }
    void wheel(const WheelEvent& event) { text += event.delta > 0 ? "wheel up " : "wheel down "; }
    void key(const KeyEvent& event) { text += "key" + std::to_string(event.code) + " "; }

    void watch(Application& application, Renderer& renderer)
    {
        listen(renderer, RendererEvent::CONTEXT_CREATED, &EventLog::contextCreated);
        listen(renderer, RendererEvent::TEXTURES_RESTORED, &EventLog::restored);
        listen(Window::current(), WindowEvent::RESIZE, &EventLog::resized);
        listen(application, ApplicationEvent::ACTIVATE, &EventLog::activated);
        listen(application, ApplicationEvent::DEACTIVATE, &EventLog::deactivated);
        listen(application, ApplicationEvent::EXITING, &EventLog::exiting);
        listen(application, KeyEvent::KEY_DOWN, &EventLog::key);
        listen(application, WheelEvent::WHEEL, &EventLog::wheel);
    }
};

// Returns the color as 0xRRGGBB without alpha. The position must lie inside the picture.
uint32_t colorAt(const Pixels& pixels, int x, int y)
{
    // Rows follow each other from the top with four bytes per pixel: in a picture 60 wide, (29,
    // 21) starts at byte (21 * 60 + 29) * 4 = 5156.
    const uint8_t* pixel = &pixels.rgba[static_cast<size_t>(y * pixels.width + x) * 4];
    return static_cast<uint32_t>(pixel[0] << 16 | pixel[1] << 8 | pixel[2]);
}

struct ApplicationTest : testing::Test {
    // Declared first, so it exists before the renderer and the listeners and is destroyed after
    // them.
    Application application{{.title = "test", .width = 60, .height = 80, .isClockHeld = true}};
    Renderer renderer{[] { return make<Container>(); }, {0, 0, 60, 80}};
    EventLog eventLog;

    void SetUp() override { eventLog.watch(application, renderer); }
    // The cast is valid because the factory above makes a `Container`. Call this only after a
    // frame has created the root.
    Container& root() { return static_cast<Container&>(*renderer.root()); }
};

TEST_F(ApplicationTest, creates_the_root_view_when_the_graphics_context_is_ready)
{
    EXPECT_EQ(renderer.root(), nullptr);
    application.play(0.1);
    ASSERT_NE(renderer.root(), nullptr);
    EXPECT_EQ(renderer.root()->stage(), &renderer.stage());
    EXPECT_EQ(eventLog.text, "context ");
}

TEST_F(ApplicationTest, shows_the_stage_in_its_viewport)
{
    application.play(0.1);
    renderer.setViewport({0, 20, 60, 40});
    // A stage of 30 x 20 in a viewport of 60 x 40 is shown at twice its size. The quad of 15 x 20
    // then covers x from 0 to 30 and y from 20 to 60 in the window, and the points below lie just
    // inside and just outside of it.
    renderer.stage().setSize(30, 20);
    const Ref<Quad> quad = root().addChild(make<Quad>(15, 20, 0xff0000));
    renderer.start();
    const Pixels picture = application.picture();
    EXPECT_EQ(colorAt(picture, 29, 21), 0xff0000u);
    EXPECT_EQ(colorAt(picture, 31, 21), 0u);
    EXPECT_EQ(colorAt(picture, 29, 19), 0u);
    renderer.stop(); // the game is inactive, but the system can still ask for its picture
    EXPECT_EQ(colorAt(application.picture(), 29, 21), 0xff0000u);
    // The viewport starts at y = 20, so (60, 60) is ((60 - 0) / 2, (60 - 20) / 2) on the stage.
    EXPECT_EQ(renderer.toStage({60, 60}), (Point{30, 20}));
    EXPECT_EQ(renderer.toWindow({30, 20}), (Point{60, 60}));
}

TEST_F(ApplicationTest, ignores_a_window_with_size_0)
{
    Window::current().resize(100, 50);
    // Must change neither the size nor send an event, so the log contains one resize.
    Window::current().resize(0, 50);
    EXPECT_EQ(Window::current().width(), 100);
    EXPECT_EQ(eventLog.text, "resize ");
}

TEST_F(ApplicationTest, cancels_touches_when_the_game_goes_into_the_background)
{
    application.play(0.1);
    renderer.start();
    Touches::current().begin(1, {10, 10});
    application.play(0.1);
    application.deactivate();
    // The second call has no effect: the log has a single "deactivate".
    application.deactivate();
    application.play(0.1);
    EXPECT_TRUE(Touches::current().touches().empty());
    application.activate();
    EXPECT_EQ(eventLog.text, "context deactivate activate ");
}

TEST(Application, can_run_twice_in_one_process_and_ends_after_a_quit_event)
{
    // The second run fails if the first one leaves global state behind.
    for (int run = 0; run < 2; ++run) {
        Application application({.title = "test", .width = 60, .height = 80});
        Renderer renderer([] { return make<Quad>(60, 80, 0x00ff00); }, {0, 0, 60, 80});
        renderer.start();
        EventLog eventLog;
        eventLog.watch(application, renderer);
        for (const auto& [across, up] :
             {std::pair(0.1F, 1.0F), {1, 0}, {1, 0.1F}, {0, -1}}) { // two of them are mainly horizontal and ignored
            // Only the first and the last pair are mainly vertical, which gives one "wheel up" and
            // one "wheel down".
            SDL_Event wheel{.wheel = {.type = SDL_MOUSEWHEEL}};
            wheel.wheel.preciseX = across;
            wheel.wheel.preciseY = up;
            SDL_PushEvent(&wheel);
        }
        SDL_Event key{.key = {.type = SDL_KEYDOWN}};
        key.key.keysym.sym = SDLK_ESCAPE;
        SDL_PushEvent(&key);
        // Queued last, so the wheel and key events are handled before the application ends.
        SDL_Event quit{.type = SDL_QUIT};
        SDL_PushEvent(&quit);
        EXPECT_EQ(application.run(), 0);
        // The context comes after the exit, because the waiting events are handled before the
        // first frame is prepared. The picture can still be read after `run` has returned.
        EXPECT_EQ(eventLog.text, "wheel up wheel down key16777238 exit context ");
        EXPECT_EQ(colorAt(application.picture(), 30, 40), 0x00ff00u);
    }
}

/// The device sleeps while the game is in the background. Listeners of `ACTIVATE` can see how long that was, but tweens
/// and delayed calls don't continue meanwhile.
TEST(Application, updates_the_clock_before_it_sends_ACTIVATE)
{
    // Longer than the delayed call's 0.2 seconds, so the call would run if the sleep counted as
    // playing time.
    static constexpr auto SLEEP_TIME = std::chrono::milliseconds(300);
    struct Player : Owner {
        Application application{{.title = "test", .width = 60, .height = 80}};
        Renderer renderer{[] { return make<Quad>(60, 80); }, {0, 0, 60, 80}};
        int64_t leaveTime = 0, absence = 0;
        double longestFrame = 0;
        bool wasCalled = false;

        // Blocks inside the listener, so the time passes after the game has left and before the
        // next event brings it back.
        void onLeave()
        {
            leaveTime = Clock::current().now();
            std::this_thread::sleep_for(SLEEP_TIME);
        }
        void onReturn() { absence = Clock::current().now() - leaveTime; }
        void onFrame(const FrameEvent& frame)
        {
            longestFrame = std::max(longestFrame, frame.seconds);
            // The first frame after the return is enough: it would contain the sleep if the clock
            // were updated too late.
            application.exit();
        }
        void play()
        {
            listen(application, ApplicationEvent::DEACTIVATE, &Player::onLeave);
            listen(application, ApplicationEvent::ACTIVATE, &Player::onReturn);
            renderer.start();
            listen(renderer.stage(), FrameEvent::FRAME, &Player::onFrame);
            later(0.2, [this] { wasCalled = true; });
            // Both events are queued before `run`, so they are handled one after the other without
            // a frame in the foreground between them that could hide the gap.
            for (const SDL_EventType type : {SDL_APP_WILLENTERBACKGROUND, SDL_APP_DIDENTERFOREGROUND}) {
                SDL_Event event{.type = uint32_t(type)};
                SDL_PushEvent(&event);
            }
            application.run();
        }
    };
    Player player;
    player.play();
    // Both sides are milliseconds.
    EXPECT_GE(player.absence, SLEEP_TIME.count());
    EXPECT_LT(player.longestFrame, 0.2);
    EXPECT_FALSE(player.wasCalled);
}

/// After a slow frame, many touch events arrive together. On a phone they have timestamps, on a desktop they don't.
TEST(Application, merges_movements_of_a_finger_only_within_a_short_time)
{
    struct FingerTest : Owner {
        Application application{{.title = "test", .width = 60, .height = 80}};
        Renderer renderer{[] { return make<Quad>(60, 80); }, {0, 0, 60, 80}};
        const bool hasTimestamps;
        int frames = 0, moves = 0;

        // Runs the whole application inside the constructor, so `moves` is final when the object
        // is complete.
        explicit FingerTest(bool hasTimestamps) : hasTimestamps(hasTimestamps)
        {
            renderer.start();
            listen(renderer.stage(), FrameEvent::FRAME, &FingerTest::onFrame);
            listen(renderer.stage(), TouchEvent::TOUCH, &FingerTest::onTouch);
            application.run();
        }
        void onFrame()
        {
            // The first frame queues the movements; they are handled before the second frame,
            // which ends the run.
            if (++frames == 1)
                sendMovements();
            else
                application.exit();
        }
        void sendMovements() const
        {
            constexpr int MOVEMENT_COUNT = 10, PAUSE = 8; // milliseconds
            const uint32_t start = SDL_GetTicks();
            // Waits for the 80 milliseconds that the movements cover, so that their timestamps are
            // not in the future.
            std::this_thread::sleep_for(std::chrono::milliseconds(MOVEMENT_COUNT * PAUSE));
            for (int i = 0; i <= MOVEMENT_COUNT; ++i) {
                SDL_Event event{.tfinger = {.type = i == 0 ? SDL_FINGERDOWN : SDL_FINGERMOTION}};
                event.tfinger.timestamp = hasTimestamps ? start + uint32_t(i * PAUSE) : UINT32_MAX;
                // SDL gives finger positions as fractions of the window. Each step adds 0.05, so
                // no two events have the same position.
                event.tfinger.x = event.tfinger.y = 0.05F * float(i);
                SDL_PeepEvents(&event, 1, SDL_ADDEVENT, 0, 0); // unlike `SDL_PushEvent`, this keeps the timestamp
            }
        }
        // Adds 1 for a movement and 0 for other phases, such as the first contact.
        void onTouch(const TouchEvent& event) { moves += event.touches.front().phase == Touch::Phase::MOVED; }
    };
    // Ten movements over 80 milliseconds are merged into four. Without timestamps the number may
    // be higher, so the next line only sets a lower limit.
    EXPECT_EQ(FingerTest(true).moves, 4);
    EXPECT_GE(FingerTest(false).moves, 4);
}

/// An unchanged picture is drawn once, and again when the window was uncovered, even if the game is inactive.
TEST(Application, draws_an_unchanged_picture_again_if_the_system_asks_for_it)
{
    struct CountingQuad : Quad {
        // Points to a counter of the test, because the renderer creates the quad itself. The
        // counter must outlive the renderer.
        int* draws;
        explicit CountingQuad(int* draws) : Quad(60, 80), draws(draws) {}
        void draw(Painter& painter) override { ++*draws, Quad::draw(painter); }
    };
    Application application({.title = "test", .width = 60, .height = 80});
    int draws = 0, frames = 0;
    std::vector<int> drawsPerTenFrames;
    Renderer renderer([&draws] { return make<CountingQuad>(&draws); }, {0, 0, 60, 80});
    renderer.start();
    renderer.stage().addListener<FrameEvent>(FrameEvent::FRAME, renderer, [&](const FrameEvent&) {
        if (++frames % 10 != 0)
            return;
        // Takes the number of draws in the last ten frames and starts again from 0.
        drawsPerTenFrames.push_back(std::exchange(draws, 0));
        const SDL_WindowEventID events[] = {SDL_WINDOWEVENT_EXPOSED, SDL_WINDOWEVENT_FOCUS_LOST,
                                            SDL_WINDOWEVENT_EXPOSED};
        // Ends after the fourth count, before the index below would go past the three events.
        if (drawsPerTenFrames.size() > std::size(events))
            return application.exit();
        // The first count sends the first event, whose effect appears in the second count, and so
        // on.
        SDL_Event event{.window = {.type = SDL_WINDOWEVENT, .event = uint8_t(events[drawsPerTenFrames.size() - 1])}};
        SDL_PushEvent(&event);
    });
    application.run();
    EXPECT_FALSE(application.isActive());
    // Drawn at first, drawn after being uncovered, not drawn after losing the focus, and drawn
    // again when uncovered while inactive.
    EXPECT_EQ(drawsPerTenFrames, (std::vector{1, 1, 0, 1}));
}

} // namespace
