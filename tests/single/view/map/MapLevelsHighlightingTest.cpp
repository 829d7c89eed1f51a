#include "view/map/MapLevelsHighlighting.h"

#include "display/Quad.h"
#include "single/GameTest.h"
#include "utils/AlignUtil.h"

namespace {

/// Stands for a level on the map, with a size of 100 × 100 units.
struct TestLevel : IMapControl {
    bool isHighlighted = false;
    int taps = 0;

    explicit TestLevel(Point position)
    {
        addChild(make<Quad>(100, 100));
        setPosition(position);
        addListener<TouchEvent>(TouchEvent::TOUCH, *this, [this](const TouchEvent& event) {
            // The comparison adds 1 when a touch ends on this level and 0 for an event of another
            // phase, so a press with its release counts as one tap.
            taps += event.findTouch(*this, Touch::Phase::ENDED) != nullptr;
        });
    }
    int zone() const override { return 1; }
    void setHighlighting(bool isHighlighting) override { isHighlighted = isHighlighting; }
    std::vector<BubbleVO> asTutorialBubble() override
    {
        // The ellipse fills the level's square. For a level at 300, 300 its centre is 350, 350 and
        // its radii are 50, so 303, 303 lies in the square but outside the ellipse: 0.94² + 0.94²
        // is about 1.77, more than 1.
        return {{.type = BubbleVO::Type::ELLIPSE, .bounds = bounds(root())}};
    }
};

struct MapLevelsHighlightingTest : GameTest {
    void tap(Point position)
    {
        Touches::current().begin(1, position);
        run->play(0.05);
        Touches::current().end(1, position);
        run->play(0.4);
    }
};

TEST_F(MapLevelsHighlightingTest, only_highlighted_levels_can_be_tapped_and_two_taps_elsewhere_remove_the_highlight)
{
    Stage& stage = Context::stage();
    const Ref<TestLevel> one = stage.addChild(make<TestLevel>(Point{300, 300}));
    Ref<TestLevel> other = stage.addChild(make<TestLevel>(Point{300, 900}));
    int removals = 0;
    Ref<MapLevelsHighlighting> overlay = stage.addChild(
        make<MapLevelsHighlighting>(std::vector<IMapControl*>{one.get(), other.get()}, [&removals] { ++removals; }));
    EXPECT_TRUE(one->isHighlighted);
    run->play(1);

    tap({350, 350});
    EXPECT_EQ(one->taps, 1);
    tap({303, 303}); // a corner of the bounds, outside the highlighted ellipse
    EXPECT_EQ(one->taps, 1);
    EXPECT_EQ(removals, 0);
    // This is the second miss. The callback must run now, and not at the first one, which the
    // check before has shown.
    tap({700, 100});
    EXPECT_EQ(removals, 1);

    // The overlay was given a pointer to this level. Its disposal must cope with a level that has
    // gone before it and still reset the other one.
    other->dispose(); // as if the map were created again
    overlay->dispose();
    overlay = nullptr;
    EXPECT_FALSE(one->isHighlighted);
}

TEST_F(MapLevelsHighlightingTest, levels_below_the_message_are_not_highlighted)
{
    Stage& stage = Context::stage();
    Window::current().resize(960, 540);
    run->play(3);
    std::vector<IMapControl*> levels;
    for (double x = 20; x + 100 < AlignUtil::STAGE_WIDTH; x += 150)
        for (double y = 20; y + 100 < AlignUtil::STAGE_HEIGHT; y += 150)
            levels.push_back(stage.addChild(make<TestLevel>(Point{x, y})).get());
    const Ref<MapLevelsHighlighting> overlay = stage.addChild(make<MapLevelsHighlighting>(levels, [] {}));
    // Relies on the message being the second child of the overlay.
    const Rect message = overlay->childAt(1)->bounds(stage);
    size_t highlightedCount = 0;
    for (const IMapControl* level : levels)
        if (dynamic_cast<const TestLevel*>(level)->isHighlighted) {
            EXPECT_LT(intersect(message, level->bounds(stage)).area(), 0.2 * level->bounds(stage).area());
            ++highlightedCount;
        }
    // Without this, the loop would also pass if no level were highlighted.
    EXPECT_GT(highlightedCount, levels.size() / 2);
    overlay->dispose();
}

TEST_F(MapLevelsHighlightingTest, the_message_covers_no_highlighted_level)
{
    Stage& stage = Context::stage();
    Window::current().resize(960, 540);
    run->play(3);
    const double width = AlignUtil::STAGE_WIDTH, height = AlignUtil::STAGE_HEIGHT;
    const std::vector<std::vector<Point>> levelPositions = {{{100, 600}, {600, 300}, {width - 200, 600}},
                                                            {{300, 120}, {300, 400}, {700, 600}, {width - 300, 120}},
                                                            {{-300, 400}, {width / 2, height / 2}, {width + 300, 400}}};
    for (const std::vector<Point>& positions : levelPositions) {
        std::vector<IMapControl*> levels;
        for (const Point position : positions)
            levels.push_back(stage.addChild(make<TestLevel>(position)).get());
        const Ref<MapLevelsHighlighting> overlay = stage.addChild(make<MapLevelsHighlighting>(levels, [] {}));
        const Rect message = overlay->childAt(1)->bounds(stage);
        EXPECT_TRUE(message.x >= 0 && message.y >= 0 && message.right() <= width && message.bottom() <= height);
        for (IMapControl* level : levels) {
            // With so few levels there is room for the message beside them all, so none may be
            // touched, highlighted or not.
            EXPECT_TRUE(intersect(message, level->bounds(stage)).isEmpty()) << level->x() << "," << level->y();
            level->dispose();
        }
        overlay->dispose();
    }
}

} // namespace
