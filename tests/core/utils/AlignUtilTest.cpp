/*
 * Checks how objects are aligned, scaled, moved along paths and set up from layout data, on a
 * stage of 760 × 700 units. The expected places follow from plain geometry and are mostly compared
 * as bounds, which don't depend on the pivot. Flights run on a held clock, so each test plays
 * exactly the time after which it looks at the object.
 */
#include "utils/AlignUtil.h"

#include "app/Application.h"
#include "base/Missing.h"
#include "display/Quad.h"
#include "display/Stage.h"
#include "text/TextField.h"
#include "utils/LayoutManager.h"
#include "utils/TextStyle.h"

#include <gtest/gtest.h>

namespace {

// The fixture is an Owner because the flights need one as their first argument.
struct AlignUtilTest : testing::Test, Owner {
    Application application{{.isClockHeld = true}};
    Ref<Stage> stage = make<Stage>(760, 700);

    Ref<Quad> quad(double width, double height) { return stage->addChild(make<Quad>(width, height)); }
};

TEST_F(AlignUtilTest, aligns_the_bounds_and_not_the_pivot)
{
    AlignUtil::ROUND_COORDINATES = true;
    const Ref<Quad> target = quad(101, 50);
    AlignUtil::center(Rect{0, 0, 200, 100}, target.get());
    EXPECT_EQ(target->x(), 50) << "49.5 rounds up";
    target->setPivot(50, 25);
    // Right and bottom: 10 + 200 - 101 = 109 and 20 + 100 - 50 = 70. Centre: 59.5, rounded to 60,
    // and 45. The last two words must leave the object alone, so they expect the place of the case
    // before them, and the order of the cases matters.
    const std::pair<std::string_view, Rect> cases[] = {{AlignUtil::ALIGN_LEFT_TOP, {10, 20, 101, 50}},
                                                       {AlignUtil::ALIGN_RIGHT_BOTTOM, {109, 70, 101, 50}},
                                                       {AlignUtil::ALIGN_CENTER_MIDDLE, {60, 45, 101, 50}},
                                                       {AlignUtil::ALIGN_NONE, {60, 45, 101, 50}},
                                                       {"nonsense-alignOdd", {60, 45, 101, 50}}};
    for (const auto& [word, place] : cases) {
        AlignUtil::align(Rect{10, 20, 200, 100}, target.get(), word);
        EXPECT_EQ(target->bounds(), place) << word;
    }
    EXPECT_EQ(AlignUtil::oppositeDirection("alignRight-alignTop"), "alignLeft-alignBottom");
}

TEST_F(AlignUtilTest, fits_an_object_into_a_rectangle)
{
    const Rect frame{0, 0, 200, 100};
    // The frame is 4 times as wide and 2 times as high as the object. The smaller factor fits it
    // in, invertFit takes the larger one, which fills the frame, and maxScale cuts the 2 down to
    // 1.7. Without options the object isn't enlarged.
    const std::pair<AlignUtil::Fit, double> cases[] = {{{}, 1},
                                                       {{.shrinkOnly = false}, 2},
                                                       {{.shrinkOnly = false, .invertFit = true}, 4},
                                                       {{.shrinkOnly = false, .maxScale = 1.7}, 1.7}};
    for (const auto& [how, scale] : cases) {
        const Ref<Quad> target = quad(50, 50);
        AlignUtil::fit(frame, target.get(), how);
        EXPECT_DOUBLE_EQ(target->scaleX(), scale);
        EXPECT_EQ(target->bounds().center(), frame.center());
    }
    const Ref<Container> empty = stage->addChild(make<Container>());
    AlignUtil::fit(frame, empty.get(), {.shrinkOnly = false});
    EXPECT_EQ(empty->scaleX(), 1) << "an object without a size must not be scaled";
}

TEST_F(AlignUtilTest, pivotCenter_does_not_move_the_object)
{
    const Ref<Quad> target = quad(100, 60);
    target->setPosition(30, 40);
    target->setPivot(10, 10);
    target->setScale(0.5);
    const Rect seen = target->bounds();
    // The bounds are (25, 35) with a size of 50 × 30, because the pivot counts half at this scale.
    // With the pivot in the middle, the position has to become (50, 50) for the object to stay in
    // place.
    AlignUtil::pivotCenter(target.get());
    EXPECT_EQ(target->bounds(), seen);
    EXPECT_EQ(target->position(), seen.center());
}

TEST_F(AlignUtilTest, placeAround_finds_a_side_with_enough_room)
{
    // The regions leave less and less room. The first one has enough on all sides and gets the
    // left, the next ones lose the left, then the right, then the top, which shows the order of
    // preference. A region as large as the stage leaves only the centre.
    const std::pair<Rect, std::string_view> cases[] = {{{300, 300, 100, 100}, AlignUtil::ALIGN_LEFT},
                                                       {{0, 300, 100, 100}, AlignUtil::ALIGN_RIGHT},
                                                       {{0, 300, 760, 100}, AlignUtil::ALIGN_TOP},
                                                       {{0, 0, 760, 100}, AlignUtil::ALIGN_BOTTOM},
                                                       {{0, 0, 760, 700}, AlignUtil::ALIGN_CENTER_MIDDLE}};
    for (const auto& [region, side] : cases)
        EXPECT_EQ(AlignUtil::placeAround(region, quad(100, 100).get()), side);
    const Ref<Quad> wide = quad(900, 50);
    wide->setX(-20);
    // Taken as a shift, -120 brings the left edge from -20 to -140 and so the right edge to 760,
    // the width of the stage.
    EXPECT_EQ(AlignUtil::keepOnScreen(*wide), (Point{-120, 0}));
}

TEST_F(AlignUtilTest, an_object_gets_visible_when_its_flight_starts_and_ends_at_the_destination)
{
    const Ref<Quad> coin = quad(10, 10);
    coin->setPosition(300, 300);
    coin->setVisible(false);
    AlignUtil::flyBalisticPath(*this, *coin, {400, 300}, {.scale = 2, .duration = 1, .delay = 1});
    application.play(0.9);
    EXPECT_FALSE(coin->isVisible());
    // 1.52 s in all, the delay of 1 s included, so the coin is about halfway.
    application.play(0.62);
    EXPECT_TRUE(coin->isVisible());
    EXPECT_NEAR(coin->x(), 350, 10);
    EXPECT_LT(coin->y(), 275) << "the path to the right must curve upwards";
    application.play(0.6);
    EXPECT_EQ(coin->position(), (Point{400, 300}));
    EXPECT_EQ(coin->scaleX(), 2);
}

TEST_F(AlignUtilTest, flying_objects_stay_on_the_stage)
{
    const Ref<Container> map = stage->addChild(make<Container>()); // moved and scaled like the world map
    map->setPosition(-300, -2000);
    map->setScale(0.5);
    std::vector<Ref<Quad>> coins;
    for (int i = 0; i < 200; ++i) {
        const Ref<Quad> coin = coins.emplace_back(map->addChild(make<Quad>(120, 120)));
        // The places are meant on the stage, while coins are positioned inside the moved and
        // scaled map: (30, 620) becomes (660, 5240). The coins start in turn near the left and the
        // right edge, where a curved path could most easily leave the stage.
        coin->setPosition(map->fromGlobal({30.0 + i % 2 * 640, 620.0}));
        AlignUtil::flyPath(*this, *coin, map->fromGlobal({30, 30}), {.duration = 1});
    }
    for (int frame = 0; frame < 60; ++frame) {
        application.play(1.0 / 60);
        for (const Ref<Quad>& coin : coins) {
            const Point middle = coin->bounds(*stage).center();
            ASSERT_TRUE(AlignUtil::stageRect().contains(middle)) << middle.x << ", " << middle.y;
        }
    }
}

TEST_F(AlignUtilTest, applies_positions_sizes_and_styles_of_the_layout)
{
    LayoutManager::LAYOUT_DATA = Value::record(
        {{"LayoutSize", Value::list({1366, 768})},
         {"Map", Value::record({{"sign", Value::record({{"x", 0}, {"y", 25}, {"scaleX", 2}, {"width", 300}})},
                                {"title", Value::record({{"font", "Verdana"}, {"x", 10.7}, {"width", 200}})},
                                {"zero", 0}})}});
    const Ref<Quad> target = quad(10, 10);
    target->setPosition(7, 7);
    LayoutManager::apply(target.get(), "Map.sign");
    // apply takes an x of 0 as not given and keeps the 7, while position sets it. The width of 300
    // is ignored, and the 20 comes from scaleX.
    EXPECT_EQ(target->position(), (Point{7, 25}));
    EXPECT_EQ(target->width(), 20);
    LayoutManager::position(target.get(), "Map.sign");
    EXPECT_EQ(target->position(), (Point{0, 25}));
    EXPECT_FALSE(LayoutManager::has("Map.zero"));
    EXPECT_FALSE(LayoutManager::has("Map..sign"));
    EXPECT_TRUE(LayoutManager::has("Map.sign"));
    EXPECT_EQ(LayoutManager::getDefaultLayoutSize(false), (Point{768, 1366}));

    // None of the calls so far may have reported anything, not even the questions for paths that
    // don't exist.
    EXPECT_TRUE(Missing::all().empty());
    LayoutManager::ask("Shop.sign.x");
    EXPECT_TRUE(Missing::all().contains("layout Shop.sign.x")) << "a view without a layout must be reported, too";

    // The second argument holds defaults: the layout's width of 200 wins over 300, while the
    // height, which the layout lacks, is taken from here. The x of 10.7 loses its fraction.
    const TextStyle style = LayoutManager::askStyle("Map.title", Value::record({{"width", 300}, {"height", 1}}));
    EXPECT_EQ(style.x, 10);
    EXPECT_EQ(style.width, 200);
    EXPECT_EQ(style.height, 1);
    EXPECT_EQ(style.size, 12);
    const Ref<TextField> text = stage->addChild(make<TextField>(1, 1));
    style.applyTo(*text);
    EXPECT_EQ(text->width(), 200);
    EXPECT_EQ(text->font(), "Verdana");
}

TEST_F(AlignUtilTest, replaces_fonts_with_old_names_and_fonts_without_chinese_characters)
{
    LayoutManager::LAYOUT_DATA = Value::record({{"title", Value::record({{"font", "MergePro-Bold"}})}});
    EXPECT_EQ(LayoutManager::askStyle("title").font, "Merge Pro Bold");
    LayoutManager::USE_CHINESE = true;
    EXPECT_EQ(LayoutManager::askStyle("title").font, "_sans");
    // Even a style without any settings must write its offsets, so that readers find a number.
    EXPECT_EQ(TextStyle().toObject()["offsets"]["x"], Value(0));
}

TEST_F(AlignUtilTest, glows_are_larger_on_displays_with_a_high_resolution)
{
    TextStyle::BLUR_OFFSET = 1;
    const Ref<TextField> text = stage->addChild(make<TextField>(100, 30));
    // The offset of 1 is added to a blur of 3, but a blur of 0 stays 0, so that no glow appears
    // where none was wanted.
    const std::pair<double, double> cases[] = {{3, 4}, {0, 0}};
    for (const auto& [blur, applied] : cases) {
        TextStyle(Value::record({{"glowStrength", 2}, {"glowBlur", blur}})).applyTo(*text);
        // Both styles go to the same text, so the second must replace the effect and not add
        // another.
        ASSERT_EQ(text->effects().size(), 1u);
        EXPECT_EQ(text->effects().front().extraThickness + text->effects().front().blur, applied);
    }
}

TEST_F(AlignUtilTest, can_fly_from_the_destination_to_the_present_position)
{
    const Ref<Quad> coin = quad(10, 10);
    coin->setPosition(300, 300);
    AlignUtil::flyPath(*this, *coin, {100, 100}, {.scale = 3, .duration = 1, .from = true});
    // With from, the object jumps to the given place and scale at once, before any time passes,
    // and then flies back to where it was.
    EXPECT_EQ(coin->position(), (Point{100, 100}));
    EXPECT_EQ(coin->scaleX(), 3);
    application.play(1.1);
    EXPECT_EQ(coin->position(), (Point{300, 300}));
    EXPECT_EQ(coin->scaleX(), 1);
}

} // namespace
