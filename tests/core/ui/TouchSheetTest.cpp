/*
 * Plays scripted touches on a sheet with a viewport of 400 × 300 units and checks where the map
 * ends up. The tests send touches through the helpers of StageTest or straight to Touches, let
 * time pass with play and then read the position or scale of the map. SetUp centres the map before
 * each test, so that it has room on all sides. Much of this is about telling taps, drags and
 * pinches apart, and about a map that goes on covering the viewport, whatever the order of
 * touches, frames and calls.
 */
#include "ui/TouchSheet.h"

#include "core/StageTest.h"
#include "display/Quad.h"
#include "ui/Button.h"

#include <optional>
#include <random>

namespace {

/// A sheet with a map of 2000 × 1500 units, which fills the whole stage.
struct TouchSheetTest : StageTest {
    Ref<Quad> map = make<Quad>(2000, 1500);
    Ref<TouchSheet> sheet = root->addChild(make<TouchSheet>(map, Rect{0, 0, 400, 300}));

    void SetUp() override { sheet->autoZoom({1000, 750}); }

    Point corner() const
    {
        const Rect seen = map->bounds(*root);
        return {seen.x, seen.y};
    }
    // The inverse matrix turns the centre of the viewport into the map's own coordinates, so the
    // result can be compared with the point given to autoZoom at any scale.
    Point middle() const { return map->matrix().inverse() * sheet->viewport().center(); }
    void expectViewportCovered()
    {
        constexpr double TOLERANCE = 1e-6;
        const Rect seen = map->bounds(*root), window = sheet->viewport();
        // The viewports in these tests begin at (0, 0), hence the comparison with 0. The right and
        // bottom edges are sums of a position and a scaled size, so they get a tolerance for
        // rounding errors; at the left and top even the smallest gap fails.
        EXPECT_LE(seen.x, 0);
        EXPECT_LE(seen.y, 0);
        EXPECT_GE(seen.right() + TOLERANCE, window.right());
        EXPECT_GE(seen.bottom() + TOLERANCE, window.bottom());
    }
};

TEST_F(TouchSheetTest, dragging_starts_only_after_a_minimum_distance)
{
    const Point start = corner();
    press({200, 150});
    move({210, 150});
    EXPECT_EQ(corner(), start) << "a movement of 10 units must not drag the map";
    // This movement starts the drag, but the map follows only from the next one: from (230, 150)
    // to (260, 170) makes (30, 20), and the finger's first 30 units are not made up for.
    move({230, 150});
    move({260, 170});
    EXPECT_EQ(corner(), (start + Point{30, 20}));
    play(0.2); // the finger rests, so that the map doesn't scroll on
    lift({260, 170});
    play(1);
    EXPECT_EQ(corner(), (start + Point{30, 20}));
}

TEST_F(TouchSheetTest, the_viewport_stays_covered_after_fast_swipes)
{
    // Twelve swipes in a row towards each corner push the map against its edges.
    for (const Point to : {Point{390, 290}, Point{10, 10}, Point{390, 10}, Point{10, 290}})
        for (int times = 0; times < 12; ++times) {
            press({200, 150});
            // The movement to halfway, such as (295, 220) for the first corner, starts the drag,
            // so that the next one really moves the map.
            move((Point{200, 150} + to) * 0.5);
            move(to);
            lift(to);
            play(0.6);
            expectViewportCovered();
        }
}

TEST_F(TouchSheetTest, two_fingers_zoom_in_and_out_within_limits)
{
    const double start = map->scaleX();
    press({190, 150}, 1);
    press({210, 150}, 2);
    play(0.5);
    // The distance between the fingers grows from 20 to 80 units, four times as much, so the upper
    // limit of the scale is put to the test.
    for (int step = 1; step <= 30; ++step)
        move({210.0 + step * 2, 150}, 2);
    lift({270, 150}, 2);
    lift({190, 150}, 1);
    play(1);
    const double grown = map->scaleX();
    EXPECT_LE(grown, 1) << "the map must not become larger than its original size";
    sheet->onZoom(-0.9);
    EXPECT_LT(map->scaleX(), std::max(start, grown));
    expectViewportCovered();
}

TEST_F(TouchSheetTest, a_tap_after_a_pinch_does_not_move_the_map)
{
    press({200, 150}, 1);
    move({240, 150}, 1);
    move({270, 150}, 1); // now the map is being dragged
    press({100, 150}, 2);
    play(0.5);
    move({90, 150}, 2);
    lift({90, 150}, 2);
    lift({270, 150}, 1);
    play(1);
    // Read only after a second, when movements left over from the pinch are done, so that a
    // difference can come from the tap alone. If a lifted finger still counted as pressed, the tap
    // could be taken for part of a pinch or drag.
    const Point before = corner();
    tap({200, 150});
    play(1);
    EXPECT_EQ(corner(), before);
}

TEST_F(TouchSheetTest, a_double_tap_zooms_in_unless_it_hits_a_button)
{
    TouchSheet::DOUBLE_TAP_TO_ZOOM = true;
    const auto content = make<Container>();
    content->addChild(make<Quad>(2000, 1500));
    sheet->setContents(content);
    const Ref<Button> house = content->addChild(Button::createButton(Texture::ofColor(60, 60, 0xffffff)));
    house->setPosition(1000, 750);
    sheet->defaultZoom = 0.5;
    // The button covers 1000 to 1060 by 750 to 810, so its centre comes to the middle of the
    // viewport, where the first pair of taps hits it. At scale 0.5 the second place, (100, 100),
    // is the map's point (830, 680), beside the button.
    sheet->autoZoom({1030, 780});
    for (const auto& [place, isCloser] : {std::pair(Point{200, 150}, false), std::pair(Point{100, 100}, true)}) {
        const double before = content->scaleX();
        tap(place);
        tap(place);
        play(1);
        EXPECT_EQ(content->scaleX() > before, isCloser);
    }
}

/// The fingers come down on two buttons, which must ignore drags and pinches but accept taps.
TEST_F(TouchSheetTest, dragging_and_zooming_does_not_press_buttons_on_the_map)
{
    const auto content = make<Container>();
    content->addChild(make<Quad>(2000, 1500));
    sheet->setContents(content);
    int pressed = 0;
    for (const double x : {900, 1050}) {
        const Ref<Button> house =
            content->addChild(Button::createButton(Texture::ofColor(100, 100, 0xffffff), [&pressed] { ++pressed; }));
        house->setPosition(x, 700);
    }
    const auto show = [&] {
        sheet->autoZoom({1000, 750});
        play(1);
    };
    // At scale 1 these are the map's points (950, 750) and (1080, 750), each inside one of the two
    // buttons.
    const Point left{150, 150}, right{280, 150};
    for (const bool isLocked : {false, true}) {
        sheet->lockZoom = isLocked;
        // Ten units are too little to start a drag with one finger, so the second finger alone
        // must keep both buttons from being pressed, even if lockZoom rules out a pinch. The
        // counter is never reset, as it has to stay 0 through all eight cases.
        for (const double way : {-10, 10})
            for (const double wait : {0.0, 0.5}) {
                show();
                press(left, 1);
                press(right, 2);
                play(wait);
                move(right + Point{way, 0}, 2);
                lift(left, 1);
                lift(right + Point{way, 0}, 2);
                EXPECT_EQ(pressed, 0) << way << " " << wait;
            }
    }
    sheet->lockZoom = false;
    show();
    press(left);
    // The map follows the finger, so the button can still be under it at the end. Only the drag
    // tells this from a tap.
    for (double x = 0; x <= 60; x += 15)
        move(left + Point{x, 0});
    lift(left + Point{60, 0});
    EXPECT_EQ(pressed, 0) << "a drag";
    show();
    tap(left);
    EXPECT_EQ(pressed, 1);
}

/// The device reports touches 120 times a second, while frames can be longer and of different lengths.
TEST_F(TouchSheetTest, swipes_and_pinches_have_the_same_effect_at_every_frame_rate)
{
    constexpr double PAUSE = 1.0 / 120;
    const auto content = make<Container>();
    content->addChild(make<Quad>(2000, 1500));
    sheet->setContents(content);
    int pressed = 0;
    const Ref<Button> arrow =
        content->addChild(Button::createButton(Texture::ofColor(100, 100, 0xffffff), [&pressed] { ++pressed; }));
    arrow->setPosition(950, 700);
    struct Results {
        // The distance from the start of a swipe to where the map comes to rest, and the factors
        // by which a slow and a quick pinch enlarge it.
        double thrown, zoomed, zoomedQuickly;
    };
    std::optional<Results> expected;
    // The last pattern mixes frames of different lengths. The longest frame, 1/12 s, has room for
    // ten reports of 1/120 s, so the phases 0 to 9 shift the start of the touches through all of
    // it.
    for (const std::vector<double>& frames : std::vector<std::vector<double>>{
             {1.0 / 60}, {1.0 / 120}, {1.0 / 20}, {1.0 / 12}, {1.0 / 12, 1.0 / 60, 1.0 / 30}})
        for (int phase = 0; phase < 10; ++phase) {
            const auto begin = [&](double zoom) {
                application.setFrameDuration(0);
                sheet->defaultZoom = zoom;
                sheet->autoZoom({1000, 750});
                // Lets movements of the previous round end before the frames under test are
                // switched on.
                play(1);
                application.setFrameDuration(frames.front());
                play(phase * PAUSE);
            };
            // Only PAUSE passes between two reports, so up to ten of them fall into one frame of
            // 1/12 s, and the speed must not be judged by the number of frames.
            const auto swipe = [&](Point from, Point way, int reports) {
                Touches::current().begin(1, from);
                for (int report = 1; report <= reports; ++report) {
                    application.setFrameDuration(frames[static_cast<size_t>(report) % frames.size()]);
                    play(PAUSE);
                    // Without the factor 1.0 the division of integers would give 0 up to the last
                    // report, and the finger would jump.
                    Touches::current().move(1, from + way * (1.0 * report / reports));
                }
                Touches::current().end(1, from + way);
            };
            // Finger 2 rests at x = 100 while finger 1 goes from 120 to 270, so their distance
            // grows from 20 to 170. With 72 reports this takes 0.6 s, with 24 only 0.2 s.
            const auto pinch = [&](int reports) {
                begin(0.4);
                const double before = content->scaleX();
                Touches::current().begin(2, {100, 150});
                swipe({120, 150}, {150, 0}, reports);
                Touches::current().end(2, {100, 150});
                play(1);
                return content->scaleX() / before;
            };
            begin(1);
            const Point before = content->position();
            swipe({200, 150}, {80, 40}, 12); // begins on the arrow button
            play(1);
            // Elements in braces are evaluated from left to right. This matters here, because each
            // pinch calls begin, which moves the map, and the swipe's distance must be taken
            // before.
            const Results now{(content->position() - before).length(), pinch(72), pinch(24)};
            // The first round, with 60 frames a second and phase 0, becomes the standard for all
            // later ones.
            expected = expected.value_or(now);
            SCOPED_TRACE(testing::Message() << frames.front() << " s per frame, phase " << phase);
            EXPECT_NEAR(now.thrown, expected->thrown, 0.05 * expected->thrown);
            EXPECT_NEAR(now.zoomed, expected->zoomed, 0.05);
            EXPECT_NEAR(now.zoomedQuickly, expected->zoomedQuickly, 0.05);
            EXPECT_EQ(pressed, 0);
        }
    // If nothing moved at all, the rounds would agree, too. The finger's own way is about 89 units
    // long, so more than 150 also proves that the map glides on.
    EXPECT_GT(expected->thrown, 150);
    EXPECT_GT(expected->zoomed, 1.5);
}

TEST_F(TouchSheetTest, quick_pinches_zoom_equally_even_if_a_finger_trembles_at_the_end)
{
    std::vector<double> zooms;
    // The fingers are 50 units apart after the last movement. The lift then reports 50, 54 or 49,
    // and this last report must not change the zoom.
    for (const double last : {0.0, 4.0, -1.0}) { // how far the finger moves when it is lifted
        sheet->defaultZoom = 0.5;
        sheet->autoZoom({1000, 750});
        press({190, 150}, 1);
        press({210, 150}, 2);
        for (const double x : {220, 230, 240})
            move({x, 150}, 2);
        lift({240 + last, 150}, 2);
        lift({190, 150}, 1);
        play(1);
        zooms.push_back(map->scaleX());
    }
    EXPECT_GT(zooms[0], 0.7);
    EXPECT_NEAR(zooms[1], zooms[0], 1e-6);
    EXPECT_NEAR(zooms[2], zooms[0], 1e-6);
}

TEST_F(TouchSheetTest, a_finger_that_stays_down_after_a_double_tap_can_drag)
{
    TouchSheet::DOUBLE_TAP_TO_ZOOM = true;
    sheet->defaultZoom = 0.5;
    sheet->autoZoom({1000, 750});
    tap({60, 40});
    press({60, 40});
    // A possible zoom from the second touch ends here, with the finger still down. After that the
    // finger moves 40 units, and the map must not jump farther than that.
    play(1);
    const Point before = corner();
    for (double x = 60; x <= 100; x += 10)
        move({x, 40});
    EXPECT_LT((corner() - before).length(), 41);
}

TEST_F(TouchSheetTest, the_second_finger_can_drag_after_the_first_one_was_lifted)
{
    // Without the lock, the two fingers could zoom the map and shift its corner.
    sheet->lockZoom = true;
    press({100, 150}, 1);
    press({300, 150}, 2);
    lift({100, 150}, 1);
    const Point before = corner();
    move({300, 160}, 2);
    move({300, 200}, 2); // far enough to start a drag; the map follows from the next movement on
    EXPECT_EQ(corner(), before);
    move({300, 220}, 2);
    EXPECT_EQ(corner(), (before + Point{0, 20}));
}

TEST_F(TouchSheetTest, shows_the_same_point_after_the_device_was_rotated)
{
    const double zoom = map->scaleX();
    for (const bool isGliding : {false, true}) {
        sheet->setViewport({0, 0, 400, 300});
        sheet->autoZoom({900, 600}, isGliding);
        // Too short for the glide to end, so in the second round the rotation comes in the middle
        // of it, and the destination must be in the centre at once.
        play(0.1);
        sheet->setViewport({0, 0, 300, 400});
        EXPECT_NEAR(middle().x, 900, 2);
        EXPECT_NEAR(middle().y, 600, 2);
        EXPECT_EQ(map->scaleX(), zoom);
        play(1);
        EXPECT_NEAR(middle().x, 900, 2) << "the map must not scroll on";
    }
    sheet->setViewport({0, 0, 300, 400});
    sheet->autoZoom({900, 1400}); // a point so near the map's edge that it can't be shown in the centre
    // At scale 1 the map's lower edge lies at y = 400 before this call, and the point at 400 -
    // 1500 + 1400 = 300. If the corner stayed where it was, the point would be outside the new
    // height of 200.
    sheet->setViewport({0, 0, 400, 200});
    EXPECT_LT(map->bounds().y + 1400 * map->scaleX(), 200) << "the point in the middle must stay visible";
}

TEST_F(TouchSheetTest, autoZoom_stops_scrolling_after_a_swipe)
{
    press({200, 150});
    move({240, 150});
    move({300, 150});
    lift({300, 150});
    // The map is still gliding after the swipe when autoZoom is called, and the rest of that
    // movement must not be added to the new position.
    play(0.05);
    sheet->autoZoom({600, 500});
    play(1);
    EXPECT_NEAR(middle().x, 600, 2);
    EXPECT_NEAR(middle().y, 500, 2);
}

TEST_F(TouchSheetTest, can_be_disposed_by_its_own_listeners)
{
    const std::function<void(TouchSheet&)> uses[] = {[](TouchSheet& sheet) { sheet.onZoom(0.2, {}, true); },
                                                     [](TouchSheet& sheet) {
                                                         sheet.scroll({5, 5});
                                                     },
                                                     [](TouchSheet& sheet) {
                                                         sheet.autoZoom({900, 700}, true);
                                                     },
                                                     [](TouchSheet& sheet) { sheet.showAll({}); },
                                                     [this](TouchSheet&) {
                                                         press({200, 150});
                                                         move({250, 150});
                                                         move({300, 150});
                                                         lift({300, 150});
                                                     }};
    for (const auto& use : uses)
        for (const bool atOnce : {true, false}) {
            // Added after the fixture's sheet and equally large, so it lies on top and gets the
            // touches of the last use.
            const auto own = root->addChild(make<TouchSheet>(make<Quad>(2000, 1500), Rect{0, 0, 400, 300}));
            own->autoZoom({1000, 750});
            // Captures a plain pointer, because the sheet stores this callback, and a Ref in it
            // would make the sheet hold itself.
            const auto end = [own = own.get()] { own->dispose(); };
            if (atOnce)
                own->zoomStart = own->dragStart = end;
            else
                own->addListener<TouchSheet::Event>(TouchSheet::Event::CHANGE, *this, [end](const auto&) { end(); });
            use(*own);
            play(1);
            // Disposes the sheet if no callback has done so; otherwise this is a second call,
            // which must do no harm.
            own->dispose();
        }
}

/// After a pinch with two fingers, one of them taps again while the map is still being zoomed out.
TEST_F(TouchSheetTest, the_viewport_stays_covered_after_a_drag_and_quick_pinches)
{
    sheet->scrollerTolerance = -2; // rounding errors must not uncover the viewport
    for (const double pause : {0.0, 0.1, 0.2, 0.35})
        for (const int last : {1, 2}) {
            sheet->autoZoom({1600, 750});
            press({200, 150}, 1);
            for (const double x : {170, 130, 100})
                move({x, 150}, 1);
            press({300, 150}, 2);
            move({250, 150}, 2);
            lift({250, 150}, 2);
            play(pause);
            press({250, 150}, 2);
            // The finger called last is lifted second, and 3 - last is the other one. Finger 2 is
            // always at x = 250 and finger 1 at x = 100, so only the order differs.
            lift(last == 1 ? Point{250, 150} : Point{100, 150}, 3 - last);
            lift(last == 2 ? Point{250, 150} : Point{100, 150}, last);
            play(1);
            SCOPED_TRACE(testing::Message() << pause << " " << last);
            expectViewportCovered();
        }
}

/// The second swipe can begin in the frame in which the first one ends, and looks like the second tap of a double tap.
TEST_F(TouchSheetTest, the_viewport_stays_covered_after_two_quick_swipes_at_a_low_frame_rate)
{
    TouchSheet::DOUBLE_TAP_TO_ZOOM = true;
    sheet->zoomTolerance = 0.5;
    sheet->scrollerTolerance = -2; // rounding errors must not uncover the viewport
    application.setFrameDuration(1.0 / 12);
    for (int phase = 0; phase < 10; ++phase)
        for (const double x : {300, 1000, 1700})
            for (const double way : {-150, 150}) {
                SCOPED_TRACE(testing::Message() << "phase " << phase << ", from " << x << ", distance " << way);
                sheet->restoreByPos({{x, 750}, 1.5});
                play(1 + phase / 120.0);
                for (int swipe = 0; swipe < 2; ++swipe) {
                    Touches::current().begin(1, {200, 150});
                    // Time passes after each report, the last one included: 8/120 s in all, less
                    // than a frame of 1/12 s. A whole swipe can thus fall between two frames, and
                    // no time passes before the next one begins.
                    for (int report = 1; report <= 8; ++report, play(1.0 / 120))
                        Touches::current().move(1, {200 + way * report / 8, 150});
                    Touches::current().end(1, {200 + way, 150});
                }
                play(1);
                expectViewportCovered();
            }
}

TEST_F(TouchSheetTest, the_viewport_stays_covered_during_random_touches)
{
    TouchSheet::DOUBLE_TAP_TO_ZOOM = true;
    sheet->zoomTolerance = 0.5;
    sheet->scrollerTolerance = -2; // rounding errors must not uncover the viewport
    std::mt19937 chance;
    const auto draw = [&](unsigned count) { return chance() % count; };
    // The draws of a round depend on its seed alone, but the sheet keeps its state from the rounds
    // before, so a failure may not show up if its seed is run by itself.
    for (unsigned seed = 0; seed < 200 && !HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        chance.seed(seed);
        for (int i = 0; i < 60 && !HasFailure(); ++i) {
            const Point place{double(draw(400)), double(draw(300))};
            const int finger = int(draw(2));
            // About one step in 30 calls autoZoom or changes the viewport. Of the other values,
            // both 3 and 4 mean a movement, which makes movements twice as likely as presses.
            // Fingers may be lifted without having been pressed.
            const auto what = draw(30) == 0 ? draw(2) + 5 : draw(5);
            if (what == 5)
                sheet->autoZoom(place * 3, draw(2) == 0);
            else if (what == 6)
                sheet->setViewport({0, 0, 200.0 + draw(200), 200.0 + draw(200)});
            else if (what == 0)
                press(place, finger);
            else if (what == 1)
                lift(place, finger);
            else if (what == 2)
                tap(place);
            else
                move(place, finger);
            expectViewportCovered();
            // Between 0 and 14 frames. In 10 of the 24 combinations the product is 0, so several
            // touches often arrive without a frame in between.
            for (auto frames = draw(3) * draw(8); frames > 0; --frames) {
                play(0.017);
                expectViewportCovered();
            }
        }
        // No finger may stay down, or the next round would begin in the middle of a gesture.
        lift({}, 0);
        lift({}, 1);
        sheet->lockZoom = draw(4) == 0;
        play(1);
    }
}

} // namespace
