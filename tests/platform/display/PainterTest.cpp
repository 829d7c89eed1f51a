#include "display/Image.h"
#include "display/Quad.h"
#include "platform/display/Canvas.h"

namespace {

TEST_F(Canvas, objects_lie_above_each_other_at_their_places)
{
    stage->setColor(0x102030);
    const Ref<Quad> low = stage->addChild(make<Quad>(20, 20, 0xff0000));
    low->setPosition(10, 10);
    const Ref<Quad> high = stage->addChild(make<Quad>(20, 20, 0x00ff00));
    high->setPosition(20, 20);
    EXPECT_TRUE(show());
    EXPECT_EQ(at(9, 9), 0x102030u);
    EXPECT_EQ(at(10, 10), 0xff0000u);
    EXPECT_EQ(at(20, 20), 0x00ff00u);
    EXPECT_EQ(at(39, 39), 0x00ff00u);
    EXPECT_EQ(at(40, 40), 0x102030u);
    EXPECT_FALSE(show()) << "nothing changed";
    stage->raise(*low);
    EXPECT_TRUE(show());
    EXPECT_EQ(at(20, 20), 0xff0000u);
}

} // namespace
