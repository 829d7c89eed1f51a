#include "view/map/MapLevelsHighlighting.h"

#include "display/Quad.h"
#include "single/GameTest.h"
#include "utils/AlignUtil.h"

namespace {

/// A place of 100 by 100.
struct Place : IMapControl {
    bool isHighlighted = false;
    int taps = 0;

    explicit Place(Point place)
    {
        addChild(make<Quad>(100, 100));
        setPosition(place);
        addListener<TouchEvent>(TouchEvent::TOUCH, *this, [this](const TouchEvent& event) {
            taps += event.on(*this, Touch::Phase::ENDED) != nullptr;
        });
    }
    int zone() const override { return 1; }
    void setHighlighting(bool isHighlighting) override { isHighlighted = isHighlighting; }
    std::vector<BubbleVO> asTutorialBubble() override
    {
        return {{.type = BubbleVO::Type::ELLIPSE, .place = bounds(root())}};
    }
};

struct MapLevelsHighlightingTest : GameTest {
    void tap(Point place)
    {
        Touches::current().begin(1, place);
        run->play(0.05);
        Touches::current().end(1, place);
        run->play(0.4);
    }
};

TEST_F(MapLevelsHighlightingTest, only_what_is_light_can_be_tapped_and_two_taps_elsewhere_end_it)
{
    Stage& stage = Context::stage();
    const Ref<Place> one = stage.addChild(make<Place>(Point{300, 300}));
    Ref<Place> other = stage.addChild(make<Place>(Point{300, 900}));
    int removals = 0;
    Ref<MapLevelsHighlighting> overlay = stage.addChild(
        make<MapLevelsHighlighting>(std::vector<IMapControl*>{one.get(), other.get()}, [&removals] { ++removals; }));
    EXPECT_TRUE(one->isHighlighted);
    run->play(1);

    tap({350, 350});
    EXPECT_EQ(one->taps, 1);
    tap({303, 303}); // a corner of its box
    EXPECT_EQ(one->taps, 1);
    EXPECT_EQ(removals, 0);
    tap({700, 100});
    EXPECT_EQ(removals, 1);

    other->dispose(); // the map is built anew
    overlay->dispose();
    overlay = nullptr;
    EXPECT_FALSE(one->isHighlighted);
}

TEST_F(MapLevelsHighlightingTest, what_its_message_covers_on_a_full_screen_is_not_lit)
{
    Stage& stage = Context::stage();
    Window::current().resize(960, 540);
    run->play(3);
    std::vector<IMapControl*> places;
    for (double x = 20; x + 100 < AlignUtil::STAGE_WIDTH; x += 150)
        for (double y = 20; y + 100 < AlignUtil::STAGE_HEIGHT; y += 150)
            places.push_back(stage.addChild(make<Place>(Point{x, y})).get());
    const Ref<MapLevelsHighlighting> overlay = stage.addChild(make<MapLevelsHighlighting>(places, [] {}));
    const Rect message = overlay->childAt(1)->bounds(stage);
    size_t lit = 0;
    for (const IMapControl* place : places)
        if (dynamic_cast<const Place*>(place)->isHighlighted) {
            EXPECT_LT(intersect(message, place->bounds(stage)).area(), 0.2 * place->bounds(stage).area());
            ++lit;
        }
    EXPECT_GT(lit, places.size() / 2);
    overlay->dispose();
}

TEST_F(MapLevelsHighlightingTest, its_message_leaves_free_what_is_light)
{
    Stage& stage = Context::stage();
    Window::current().resize(960, 540);
    run->play(3);
    const double width = AlignUtil::STAGE_WIDTH, height = AlignUtil::STAGE_HEIGHT;
    const std::vector<std::vector<Point>> roads = {{{100, 600}, {600, 300}, {width - 200, 600}},
                                                   {{300, 120}, {300, 400}, {700, 600}, {width - 300, 120}},
                                                   {{-300, 400}, {width / 2, height / 2}, {width + 300, 400}}};
    for (const std::vector<Point>& road : roads) {
        std::vector<IMapControl*> places;
        for (const Point place : road)
            places.push_back(stage.addChild(make<Place>(place)).get());
        const Ref<MapLevelsHighlighting> overlay = stage.addChild(make<MapLevelsHighlighting>(places, [] {}));
        const Rect message = overlay->childAt(1)->bounds(stage);
        EXPECT_TRUE(message.x >= 0 && message.y >= 0 && message.right() <= width && message.bottom() <= height);
        for (IMapControl* place : places) {
            EXPECT_TRUE(intersect(message, place->bounds(stage)).isEmpty()) << place->x() << "," << place->y();
            place->dispose();
        }
        overlay->dispose();
    }
}

} // namespace
