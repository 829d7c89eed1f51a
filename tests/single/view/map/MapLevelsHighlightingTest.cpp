#include "view/map/MapLevelsHighlighting.h"

#include "display/Quad.h"
#include "single/GameTest.h"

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
    Ref<MapLevelsHighlighting> overlay = stage.addChild(make<MapLevelsHighlighting>(
        std::vector<IMapControl*>{one.get(), other.get()}, [&removals] { ++removals; }));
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

} // namespace
