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

/// Writes down what it is told about the program.
struct Diary : Owner {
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
        listen(renderer, RendererEvent::CONTEXT_CREATED, &Diary::contextCreated);
        listen(renderer, RendererEvent::TEXTURES_RESTORED, &Diary::restored);
        listen(Window::current(), WindowEvent::RESIZE, &Diary::resized);
        listen(application, ApplicationEvent::ACTIVATE, &Diary::activated);
        listen(application, ApplicationEvent::DEACTIVATE, &Diary::deactivated);
        listen(application, ApplicationEvent::EXITING, &Diary::exiting);
        listen(application, KeyEvent::KEY_DOWN, &Diary::key);
        listen(application, WheelEvent::WHEEL, &Diary::wheel);
    }
};

uint32_t colorAt(const Pixels& pixels, int x, int y)
{
    const uint8_t* pixel = &pixels.rgba[static_cast<size_t>(y * pixels.width + x) * 4];
    return static_cast<uint32_t>(pixel[0] << 16 | pixel[1] << 8 | pixel[2]);
}

struct ApplicationTest : testing::Test {
    Application application{{.title = "test", .width = 60, .height = 80, .isHeld = true}};
    Renderer renderer{[] { return make<Container>(); }, {0, 0, 60, 80}};
    Diary diary;

    void SetUp() override { diary.watch(application, renderer); }
    Container& root() { return static_cast<Container&>(*renderer.root()); }
};

TEST_F(ApplicationTest, makes_the_root_view_once_the_graphics_card_is_ready)
{
    EXPECT_EQ(renderer.root(), nullptr);
    application.play(0.1);
    ASSERT_NE(renderer.root(), nullptr);
    EXPECT_EQ(renderer.root()->stage(), &renderer.stage());
    EXPECT_EQ(diary.text, "context ");
}

TEST_F(ApplicationTest, shows_the_stage_in_its_viewport_and_brings_it_touches)
{
    application.play(0.1);
    renderer.setViewport({0, 20, 60, 40});
    renderer.stage().setSize(30, 20);
    const Ref<Quad> quad = root().addChild(make<Quad>(15, 20, 0xff0000));
    renderer.start();
    const Pixels picture = application.picture();
    EXPECT_EQ(colorAt(picture, 29, 21), 0xff0000u);
    EXPECT_EQ(colorAt(picture, 31, 21), 0u);
    EXPECT_EQ(colorAt(picture, 29, 19), 0u);
    renderer.stop(); // another window has the focus, and uncovers this one
    EXPECT_EQ(colorAt(application.picture(), 29, 21), 0xff0000u);
    EXPECT_EQ(renderer.toStage({60, 60}), (Point{30, 20}));
    EXPECT_EQ(renderer.toWindow({30, 20}), (Point{60, 60}));
}

TEST_F(ApplicationTest, ignores_a_window_without_a_size)
{
    Window::current().resize(100, 50);
    Window::current().resize(0, 50);
    EXPECT_EQ(Window::current().width(), 100);
    EXPECT_EQ(diary.text, "resize ");
}

TEST_F(ApplicationTest, takes_away_the_touch_under_a_finger_when_the_player_leaves)
{
    application.play(0.1);
    renderer.start();
    Touches::current().begin(1, {10, 10});
    application.play(0.1);
    application.deactivate();
    application.deactivate();
    application.play(0.1);
    EXPECT_TRUE(Touches::current().present().empty());
    application.activate();
    EXPECT_EQ(diary.text, "context deactivate activate ");
}

TEST(Application, runs_twice_in_one_process_and_ends_when_asked_from_outside)
{
    for (int run = 0; run < 2; ++run) {
        Application application({.title = "test", .width = 60, .height = 80});
        Renderer renderer([] { return make<Quad>(60, 80, 0x00ff00); }, {0, 0, 60, 80});
        renderer.start();
        Diary diary;
        diary.watch(application, renderer);
        for (const auto& [across, up] : {std::pair(0.1F, 1.0F), {1, 0}, {1, 0.1F}, {0, -1}}) { // two go sideways
            SDL_Event wheel{.wheel = {.type = SDL_MOUSEWHEEL}};
            wheel.wheel.preciseX = across;
            wheel.wheel.preciseY = up;
            SDL_PushEvent(&wheel);
        }
        SDL_Event key{.key = {.type = SDL_KEYDOWN}};
        key.key.keysym.sym = SDLK_ESCAPE;
        SDL_PushEvent(&key);
        SDL_Event quit{.type = SDL_QUIT};
        SDL_PushEvent(&quit);
        EXPECT_EQ(application.run(), 0);
        EXPECT_EQ(diary.text, "wheel up wheel down key16777238 exit context ");
        EXPECT_EQ(colorAt(application.picture(), 30, 40), 0x00ff00u);
    }
}

/// The device sleeps while it is asked for events. Whoever hears of the return knows how long that was; what moves has
/// stood still.
TEST(Application, tells_the_time_first_when_it_comes_back)
{
    static constexpr auto ASLEEP = std::chrono::milliseconds(300);
    struct Player : Owner {
        Application application{{.title = "test", .width = 60, .height = 80}};
        Renderer renderer{[] { return make<Quad>(60, 80); }, {0, 0, 60, 80}};
        int64_t left = 0, away = 0;
        double longest = 0;
        bool hasRung = false;

        void onLeave()
        {
            left = Clock::current().now();
            std::this_thread::sleep_for(ASLEEP);
        }
        void onReturn() { away = Clock::current().now() - left; }
        void onFrame(const FrameEvent& frame)
        {
            longest = std::max(longest, frame.seconds);
            application.exit();
        }
        void play()
        {
            listen(application, ApplicationEvent::DEACTIVATE, &Player::onLeave);
            listen(application, ApplicationEvent::ACTIVATE, &Player::onReturn);
            renderer.start();
            listen(renderer.stage(), FrameEvent::FRAME, &Player::onFrame);
            later(0.2, [this] { hasRung = true; });
            for (const SDL_EventType type : {SDL_APP_WILLENTERBACKGROUND, SDL_APP_DIDENTERFOREGROUND}) {
                SDL_Event event{.type = uint32_t(type)};
                SDL_PushEvent(&event);
            }
            application.run();
        }
    };
    Player player;
    player.play();
    EXPECT_GE(player.away, ASLEEP.count());
    EXPECT_LT(player.longest, 0.2);
    EXPECT_FALSE(player.hasRung);
}

/// All at once, after a slow frame: a phone has noted when it was, a desktop has not.
TEST(Application, tells_of_a_finger_as_often_as_it_moved_however_long_a_frame_takes)
{
    struct Hand : Owner {
        Application application{{.title = "test", .width = 60, .height = 80}};
        Renderer renderer{[] { return make<Quad>(60, 80); }, {0, 0, 60, 80}};
        const bool isNoted;
        int frames = 0, moves = 0;

        explicit Hand(bool isNoted) : isNoted(isNoted)
        {
            renderer.start();
            listen(renderer.stage(), FrameEvent::FRAME, &Hand::onFrame);
            listen(renderer.stage(), TouchEvent::TOUCH, &Hand::onTouch);
            application.run();
        }
        void onFrame()
        {
            if (++frames == 1)
                glide();
            else
                application.exit();
        }
        void glide() const
        {
            constexpr int REPORTS = 10, PAUSE = 8; // milliseconds
            const uint32_t start = SDL_GetTicks();
            std::this_thread::sleep_for(std::chrono::milliseconds(REPORTS * PAUSE));
            for (int i = 0; i <= REPORTS; ++i) {
                SDL_Event event{.tfinger = {.type = i == 0 ? SDL_FINGERDOWN : SDL_FINGERMOTION}};
                event.tfinger.timestamp = isNoted ? start + uint32_t(i * PAUSE) : UINT32_MAX;
                event.tfinger.x = event.tfinger.y = 0.05F * float(i);
                SDL_PeepEvents(&event, 1, SDL_ADDEVENT, 0, 0); // leaves it its time
            }
        }
        void onTouch(const TouchEvent& event) { moves += event.touches.front().phase == Touch::Phase::MOVED; }
    };
    EXPECT_EQ(Hand(true).moves, 4);
    EXPECT_GE(Hand(false).moves, 4);
}

/// An unchanged picture is drawn once, and again when the system says that it must, also for a player who is away.
TEST(Application, shows_its_picture_again_in_an_uncovered_window)
{
    struct Counted : Quad {
        int* draws;
        explicit Counted(int* draws) : Quad(60, 80), draws(draws) {}
        void draw(Painter& painter) override { ++*draws, Quad::draw(painter); }
    };
    Application application({.title = "test", .width = 60, .height = 80});
    int draws = 0, frames = 0;
    std::vector<int> seen; // draws in each ten frames
    Renderer renderer([&draws] { return make<Counted>(&draws); }, {0, 0, 60, 80});
    renderer.start();
    renderer.stage().addListener<FrameEvent>(FrameEvent::FRAME, renderer, [&](const FrameEvent&) {
        if (++frames % 10 != 0)
            return;
        seen.push_back(std::exchange(draws, 0));
        const SDL_WindowEventID then[] = {SDL_WINDOWEVENT_EXPOSED, SDL_WINDOWEVENT_FOCUS_LOST, SDL_WINDOWEVENT_EXPOSED};
        if (seen.size() > std::size(then))
            return application.exit();
        SDL_Event event{.window = {.type = SDL_WINDOWEVENT, .event = uint8_t(then[seen.size() - 1])}};
        SDL_PushEvent(&event);
    });
    application.run();
    EXPECT_FALSE(application.isActive());
    EXPECT_EQ(seen, (std::vector{1, 1, 0, 1}));
}

} // namespace
