/*
 * Builds small clip bundles in memory, loads them through a worker and checks how their clips
 * move, send events, nest and fail. Most tests call `show`, which has `bundle` write the zip and
 * `load` wait for it, and then puts the clip "one" on the stage. After that `advance` is what
 * makes time pass: it moves the held clock and sends the frame events in small steps. `clip`,
 * `error` and `events` carry the results between these helpers, so `show` has to come before
 * `recordEvent` and `advance`.
 */
#include "clip/Clip.h"

#include "clip/ClipBundle.h"
#include "codec/Picture.h"
#include "codec/Zip.h"
#include "display/Image.h"
#include "platform/display/Canvas.h"
#include "time/Clock.h"
#include "work/Workers.h"

#include <random>
#include <thread>

namespace {

/// Plays clips of a bundle whose timelines are written in the test. The bundle has a red and a green picture of 10 × 10
/// pixels.
struct ClipTest : Canvas, Owner {
    Clock clock{Clock::Kind::HELD};
    Workers workers{1};
    std::string error;
    std::string events;
    Ref<Clip> clip;

    // `timelines` fills the object of that name. `more` is inserted behind the green picture and
    // must therefore start with a comma. Red is the left half of the 20 × 10 page and green the
    // right half, hence their x of 0 and 10.
    static std::string bundle(const std::string& timelines, const std::string& more = "")
    {
        Pixels page{20, 10, {}};
        for (int i = 0; i < 200; ++i)
            page.rgba.insert(page.rgba.end(), {uint8_t(i % 20 < 10 ? 255 : 0), uint8_t(i % 20 < 10 ? 0 : 255), 0, 255});
        // Both pictures share these values; "x" differs and stands in front of them.
        const std::string region =
            R"("page": 0, "y": 0, "width": 10, "height": 10, "left": 0, "top": 0, "fullWidth": 10, "fullHeight": 10)";
        return Zip::write(
            {{"clips.json", R"({"scale": 1, "pages": ["0.png"], "pictures": {"red": {"x": 0, )" + region + R"(},
                            "green": {"x": 10, "origin": [-5, -5], )" +
                                region + "}" + more + R"(}, "timelines": {)" + timelines + "}}"},
             {"0.png", Picture::writePng(page)}});
    }

    Ref<ClipBundle> load(std::string bytes)
    {
        Ref<ClipBundle> loaded;
        // The callback writes to the local `loaded` by reference, so this function must not return
        // before it has run.
        ClipBundle::load(*this, std::move(bytes), [&](Ref<ClipBundle> bundle, const std::string& why) {
            loaded = std::move(bundle);
            error = why;
        });
        EXPECT_FALSE(loaded) << "the callback must not be called inside `load`";
        // The result arrives through `update` on this thread, so waiting without calling it would
        // not end the loop.
        while (workers.isBusy()) {
            std::this_thread::yield();
            workers.update();
        }
        return loaded;
    }

    /// Shows a clip with ten frames and ten frames per second. `inside` is the rest of its timeline; `others` are more
    /// clips of the bundle, after a comma.
    void show(const std::string& inside, const std::string& others = "")
    {
        // At ten frames per second a frame lasts 0.1 s, which is two steps of `advance`.
        const auto loaded = load(bundle(R"("one": {"frames": 10, "frameRate": 10, )" + inside + "}" + others));
        ASSERT_TRUE(loaded) << error;
        clip = stage->addChild(loaded->clip("one"));
    }

    void advance(double seconds)
    {
        // The limit of 1e-9 instead of 0 keeps a rounding remainder from adding a step: 0.15 s
        // must give exactly three.
        for (double left = seconds; left > 1e-9; left -= 0.05) {
            // The clock moves first, so that whoever handles the frame event already sees the new
            // time.
            clock.advance(0.05);
            stage->send(FrameEvent::FRAME, {0.05});
        }
    }
    // Appends the name and the frame at which the clip stands during the event, such as "tick4 ".
    // The listener keeps the pointer, so `event` must outlive it, as a literal does. It belongs to
    // this fixture, which is why `removeListeners(*this)` ends the recording.
    void recordEvent(const char* event)
    {
        const auto note = [this, event](const ClipEvent&) { events += event + std::to_string(clip->frame()) + ' '; };
        clip->addListener<ClipEvent>(ClipEvent::named(event), *this, note);
    }
    std::string eventsDuring(double seconds)
    {
        events.clear();
        advance(seconds);
        return events;
    }
};

TEST_F(ClipTest, parts_move_smoothly_between_their_keys)
{
    // The key at frame 3 has no x, so x runs on from frame 1 to frame 5 and is 20 halfway. Frame 8
    // is halfway from 6 to 10, where "quadOut" has covered 1 - 0.5² = 0.75 of the way: 90 + 0.75 ·
    // 8 = 96. Frames 0 and 99 lie outside the clip and give its first and last place.
    show(R"("parts": [{"name": "a", "picture": "red", "y": 5, "keys": [{"frame": 1, "x": 0}, {"frame": 3, "alpha": 0.5},
            {"frame": 5, "x": 40}, {"frame": 6, "x": 90, "ease": "jump"}, {"frame": 10, "x": 98, "ease": "quadOut"}]}])");
    const DisplayObject& part = *clip->part("a");
    const std::pair<int, double> places[] = {{1, 0}, {3, 20}, {5, 40}, {6, 90}, {8, 96}, {10, 98}, {0, 0}, {99, 98}};
    for (const auto& [frame, x] : places) {
        clip->jumpAndStop(frame);
        EXPECT_NEAR(part.x(), x, 1e-9) << frame;
        EXPECT_EQ(part.y(), 5);
    }
    clip->playFrom(1);
    // 0.15 s are 1.5 of the four frames between x = 0 and x = 40, which gives 15.
    advance(0.15);
    EXPECT_NEAR(part.x(), 15, 1e-9);
    EXPECT_NEAR(part.alpha(), 0.625, 1e-9) << "alpha changes from 1 to 0.5 within two frames, of which 1.5 have passed";
    clip->playFrom(5);
    advance(0.05);
    EXPECT_EQ(part.x(), 40) << "with the ease \"jump\" the part must stay until its next key";
}

TEST_F(ClipTest, parts_rotate_about_their_origin_and_move_with_their_parent)
{
    // The origin of -5, -5 puts the centre of the green picture at 50, 50, so a quarter turn
    // leaves its bounds at 45 to 55.
    show(R"("parts": [{"name": "arm", "picture": "green", "x": 50, "y": 50, "turn": 90},
            {"name": "hand", "picture": "red", "in": "arm", "x": 20, "y": 0, "on": [2, 9]}])");
    EXPECT_EQ(clip->part("arm")->bounds(), (Rect{45, 45, 10, 10}));
    EXPECT_FALSE(clip->part("hand")->isVisible());
    clip->jumpAndStop(2);
    EXPECT_TRUE(clip->part("hand")->isVisible());
    // The arm's turn maps the hand's place 20, 0 to 0, 20, that is 50, 70 on the stage. The
    // picture is turned as well and extends to the left from there, so its bounds begin at x = 40.
    const Rect hand = clip->part("hand")->bounds();
    EXPECT_NEAR(hand.x, 40, 1e-9);
    EXPECT_NEAR(hand.y, 70, 1e-9);
    // A part hidden by `showPart` has to stay hidden when the clip leaves its "on" range and
    // enters it again.
    clip->showPart("hand", false);
    clip->jumpAndStop(1);
    clip->jumpAndStop(3);
    EXPECT_FALSE(clip->part("hand")->isVisible());
}

TEST_F(ClipTest, sends_events_at_their_frames_and_complete_after_each_repetition)
{
    show(R"("events": {"tick": [1, 4, 10]}, "labels": {"loop": [3, 5], "late": 8})");
    for (const char* event : {"tick", "complete"})
        recordEvent(event);
    EXPECT_EQ(eventsDuring(1), "") << "a new clip must stand still on its first frame";
    clip->play();
    // The event at frame 1 is missing at the start because the clip already stands there. Frame 10
    // is reached again after 1.9 s and frame 1 would follow after 2 s. Ending at 1.95 s shows that
    // "complete" comes before the last frame has passed.
    EXPECT_EQ(eventsDuring(1.95), "tick4 tick10 complete10 tick1 tick4 tick10 complete10 ");
    clip->setLooping(false);
    clip->playFrom("late");
    EXPECT_EQ(eventsDuring(2), "tick10 complete10 ");
    EXPECT_FALSE(clip->isPlaying());
    EXPECT_EQ(clip->frame(), 10);
    clip->setLooping(true);
    clip->setFrameRate(20);
    clip->playFrom("loop");
    // At 20 frames per second 0.4 s are eight frames: from 3 over 10 to 1. The label's second
    // number, 5, does not end the playing.
    EXPECT_EQ(eventsDuring(0.4), "tick4 tick10 complete10 tick1 ");
    // An unknown label must not stop a clip that is playing.
    clip->playFrom("nowhere");
    EXPECT_TRUE(clip->isPlaying());
    clip->removeListeners(*this);
    EXPECT_EQ(eventsDuring(1), "");
}

TEST_F(ClipTest, can_be_stopped_restarted_and_disposed_by_its_listeners)
{
    show(R"("events": {"stop": 3, "again": 5, "gone": 7}, "parts": [{"picture": "red", "x": 5}])");
    int passes = 0;
    clip->addListener<ClipEvent>(ClipEvent::named("stop"), *this, [&](const ClipEvent&) { clip->stop(); });
    clip->addListener<ClipEvent>(ClipEvent::named("again"), *this, [&](const ClipEvent&) {
        // The first two passes send the clip back from 5 to 4, so the event comes again after one
        // frame. The third lets it go on to frame 7.
        if (++passes < 3)
            clip->playFrom(4);
    });
    clip->addListener<ClipEvent>(ClipEvent::named("gone"), *this, [&](const ClipEvent&) {
        // The clip loses the test's reference while it is still sending the event, and the
        // remaining steps of `advance` run without it.
        clip->dispose();
        clip = nullptr;
    });
    clip->play();
    advance(1);
    EXPECT_EQ(clip->frame(), 3);
    // The clip goes on from frame 3 and must not send "stop" for it again, or it would never reach
    // frame 5.
    clip->play();
    advance(1);
    EXPECT_EQ(passes, 3);
    EXPECT_FALSE(clip);
}

TEST_F(ClipTest, nested_clips_play_independently_unless_they_are_locked)
{
    show(R"("parts": [{"name": "free", "clip": "two"}, {"name": "locked", "clip": "two", "locked": true},
            {"name": "late", "clip": "two", "on": [4, 10]}, {"name": "place"}])",
         R"(, "two": {"frames": 20, "frameRate": 20, "parts": [{"name": "inner", "picture": "red"}]})");
    clip->play();
    // Half a second is five frames of "one" but ten of "two", so "free" stands at 11. "locked" has
    // the frame of its parent instead. "late" appears at frame 4, after 0.3 s, and has 0.2 s for
    // four frames.
    advance(0.5);
    EXPECT_EQ(clip->frame(), 6);
    EXPECT_EQ(clip->nestedClip("free")->frame(), 11);
    EXPECT_EQ(clip->nestedClip("locked")->frame(), 6);
    EXPECT_EQ(clip->nestedClip("late")->frame(), 5) << "a nested clip must start when it appears";
    // Without an argument `stop` leaves nested clips playing: 0.1 s takes "free" from 11 to 13.
    // With `true` it stops them too.
    clip->stop();
    advance(0.1);
    EXPECT_EQ(clip->nestedClip("free")->frame(), 13);
    clip->stop(true);
    advance(0.1);
    EXPECT_EQ(clip->nestedClip("free")->frame(), 13);
    // "inner" is a part of "two", so the search also looks into nested clips.
    EXPECT_TRUE(clip->part("inner"));
    const auto guest = make<Container>();
    clip->addToPart("place", guest);
    EXPECT_EQ(guest->parent(), clip->part("place"));
    EXPECT_FALSE(clip->part("nobody"));
}

TEST_F(ClipTest, a_bundle_returns_new_clips_and_its_textures)
{
    const auto loaded =
        load(bundle(R"("one": {"frames": 1, "parts": [{"name": "a", "picture": "green", "x": 20, "y": 20}]})"));
    ASSERT_TRUE(loaded) << error;
    EXPECT_TRUE(loaded->hasClip("one"));
    EXPECT_FALSE(loaded->clip("two"));
    EXPECT_NE(loaded->clip("one"), loaded->clip("one"));
    EXPECT_EQ(loaded->texture("red")->width(), 10);
    EXPECT_FALSE(loaded->texture("blue"));
    const auto one = stage->addChild(loaded->clip("one"));
    // The fixture's own `show` hides the one of `Canvas`, hence the qualified name.
    Canvas::show();
    EXPECT_EQ(colorAt(16, 16), 0x00ff00u);
    // The red picture has no origin of its own. The pixel at 16, 16 turns red because the part
    // keeps the offset of -5 and still covers 15 to 25.
    one->setPartTexture("a", loaded->texture("red"));
    Canvas::show();
    EXPECT_EQ(colorAt(16, 16), 0xff0000u);
}

TEST_F(ClipTest, reports_broken_bundles)
{
    const std::string fine = bundle(R"("one": {"frames": 2})");
    // Each entry breaks one rule. The picture "far", for example, would reach from x = 15 to 25 on
    // a page 20 pixels wide, and the event lies at frame 3 of a clip with two frames.
    const std::pair<const char*, std::string> broken[] = {
        {"no zip", "hello"},
        {"cut off", fine.substr(0, fine.size() / 2)},
        {"no description", Zip::write({{"0.png", ""}})},
        {"no frames", bundle(R"("one": {"frames": 0})")},
        {"endless frames", bundle(R"("one": {"frames": 1e12})")},
        {"event outside", bundle(R"("one": {"frames": 2, "events": {"e": 3}})")},
        {"unknown picture", bundle(R"("one": {"frames": 2, "parts": [{"picture": "blue"}]})")},
        {"picture outside its page",
         bundle(R"("one": {"frames": 2})", R"(, "far": {"page": 0, "x": 15, "y": 0, "width": 10,
            "height": 10, "left": 0, "top": 0, "fullWidth": 10, "fullHeight": 10})")},
        {"unknown ease", bundle(R"("one": {"frames": 2, "parts": [{"keys": [{"frame": 2, "x": 1, "ease": "odd"}]}]})")},
        {"keys out of order", bundle(R"("one": {"frames": 3, "parts": [{"keys": [{"frame": 3}, {"frame": 2}]}]})")},
        {"unknown clip", bundle(R"("one": {"frames": 2, "parts": [{"clip": "two"}]})")},
        {"contains itself", bundle(R"("one": {"frames": 2, "parts": [{"clip": "two"}]},
            "two": {"frames": 2, "parts": [{"clip": "one"}]})")},
    };
    for (const auto& [what, bytes] : broken) {
        EXPECT_FALSE(load(bytes)) << what;
        EXPECT_FALSE(error.empty()) << what;
    }
    // The text stays short, but "c11" would consist of 10 to the power of 11 copies of "c0". The
    // loader has to refuse this before it builds them.
    std::string growing = R"("c0": {"frames": 1, "parts": [{}]})"; // each clip contains the one before ten times
    for (int i = 1; i < 12; ++i) {
        growing += ", \"c" + std::to_string(i) + R"(": {"frames": 1, "parts": [)";
        for (int part = 0; part < 10; ++part)
            growing += std::string(part ? ", " : "") + R"({"clip": "c)" + std::to_string(i - 1) + "\"}";
        growing += "]}";
    }
    EXPECT_FALSE(load(bundle(growing)));
    // A sound bundle must still load, which shows that the refusals above do not come from the
    // helpers.
    EXPECT_TRUE(load(fine)) << error;
}

TEST_F(ClipTest, survives_random_damage_in_the_description)
{
    const std::string written =
        R"({"scale": 1, "pages": ["0.png"], "pictures": {"red": {"page": 0, "x": 0, "y": 0, "width": 4, "height": 4,
            "left": 0, "top": 0, "fullWidth": 4, "fullHeight": 4, "origin": [1, 1]}}, "timelines": {"one": {"frames": 12,
            "frameRate": 10, "bounds": [0, 0, 9, 9], "labels": {"a": 3, "b": [4, 9]}, "events": {"e": [1, 7]}, "parts": [
            {"name": "p", "picture": "red", "x": 5, "copies": [3, 1, 2], "pivot": [2, 2], "keys": [{"frame": 3, "x": 9,
            "ease": "backOut"}, {"frame": 8, "turn": 90, "color": "#ff0000"}]}, {"in": "p", "clip": "two", "on": [3, 9]},
            {"text": "hello", "size": 9, "width": 30, "height": 9, "outline": ["#123456", 2]}]}, "two": {"frames": 3}}})";
    const std::string page = Picture::writePng({4, 4, std::vector<uint8_t>(64, 255)});
    // The standard fixes the numbers of this generator for a given seed, so a failing round can be
    // repeated.
    std::mt19937 random(1);
    const auto below = [&random](size_t limit) { return random() % limit; };
    int fine = 0;
    for (int round = 0; round < 2000; ++round) {
        std::string damaged = written;
        // Changes one to three characters. The 22 replacements are characters that numbers and
        // brackets of JSON consist of, so that a good part of the results can still be parsed and
        // reaches the checks behind the parser.
        for (size_t changes = 1 + below(3); changes > 0; --changes)
            damaged[below(damaged.size())] = R"(0123456789-."[]{},:eE )"[below(22)];
        const auto loaded = load(Zip::write({{"clips.json", damaged}, {"0.png", page}}));
        // Damage to the name "one" can leave a loadable bundle without this clip, which counts as
        // a refusal here.
        const Ref<Clip> one = loaded ? loaded->clip("one") : nullptr;
        if (!one)
            continue;
        ++fine;
        stage->addChild(one)->play();
        advance(0.5);
        one->jumpAndStop(99);
        one->dispose();
    }
    // Both outcomes must be frequent among the 2000 rounds; otherwise the test would exercise just
    // the refusal or just the playing.
    EXPECT_GT(fine, 100);
    EXPECT_LT(fine, 1900);
}

} // namespace
