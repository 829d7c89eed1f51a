#include "LevelSample.h"
#include "display/Image.h"
#include "utils/AlignUtil.h"

namespace {

/// Shows a level on phones and tablets in both orientations, with the free area that the bars of the level screen
/// leave.
template <int LEVEL>
struct Levels : LevelSample {
    void showLevels() override
    {
        show({8, 6}, 0.46, {768, 1366}, {14, 196, 740, 1030});    // phone
        show({376, 6}, 0.35, {1640, 768}, {140, 104, 1480, 648}); // the same phone in landscape
        show({376, 290}, 0.33, {768, 1024}, {14, 150, 740, 740}); // tablet
        show({640, 290}, 0.3, {1024, 768}, {140, 104, 870, 648});
    }

private:
    void show(Point place, double scale, Point size, const Rect& space)
    {
        const Ref<Container> screen = addChild(make<Container>());
        screen->setPosition(place);
        screen->setScale(scale);
        screen->setClip(Rect{0, 0, size.x, size.y});
        const Ref<Image> bay = screen->addChild(make<Image>(picture("back1")));
        AlignUtil::centerMiddle(Rect{0, 0, size.x, size.y}, bay.get());
        screen->addChild(dealBoard(LEVEL))->fitInto(space);
    }
};

const Sample::Page pages[] = {
    {"level1", "Level 1 on phones and tablets", make<Levels<1>>},
    {"level10", "Level 10 on phones and tablets", make<Levels<10>>},
    {"level50", "Level 50 on phones and tablets", make<Levels<50>>},
    {"level100", "Level 100 on phones and tablets", make<Levels<100>>},
};

} // namespace
