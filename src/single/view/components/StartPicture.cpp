#include "view/components/StartPicture.h"

#include "utils/AlignUtil.h"

#include <algorithm>

namespace {

constexpr double BIRD_HEIGHT_SHARE = 0.92; // the part of the picture that shows the bird Kel; the rest is the shore

/// Areas in percent of the display stage.
struct Areas {
    Rect name, bird, buttons;
};
constexpr Areas PORTRAIT_AREAS{{4, 4, 92, 18.5}, {0, 20, 100, 53}, {0, 71, 100, 27}};
constexpr Areas LANDSCAPE_AREAS{{50, 3, 46, 37}, {1, 1, 49, 96}, {50, 41, 46, 57}};

bool hasSpaceBesideBird()
{
    // Kel is the bird on the start picture; on narrower stages, the buttons stand below her
    return AlignUtil::STAGE_WIDTH >= 1.25 * AlignUtil::STAGE_HEIGHT;
}

Rect stageBoundsOf(Rect Areas::*part)
{
    const Rect& share = (hasSpaceBesideBird() ? LANDSCAPE_AREAS : PORTRAIT_AREAS).*part;
    const double x = AlignUtil::STAGE_WIDTH / 100, y = AlignUtil::STAGE_HEIGHT / 100;
    return {share.x * x, share.y * y, share.width * x, share.height * y};
}

} // namespace

StartPicture::StartPicture(const Ref<Texture>& bay, const Ref<Texture>& kel, const Ref<Texture>& name)
    : _bay(addChild(make<Image>(bay))), _bird(addChild(make<Image>(kel))), _name(addChild(make<Image>(name)))
{
}

void StartPicture::updateLayout(double buttonsTop)
{
    AlignUtil::fit(AlignUtil::stageRect(), _bay.get(), {.shrinkOnly = false, .invertFit = true});
    AlignUtil::fit(stageBoundsOf(&Areas::name), _name.get(), {.shrinkOnly = false});
    Rect room = stageBoundsOf(&Areas::bird);
    if (!hasSpaceBesideBird())
        room.height = std::min(room.height, (buttonsTop - room.y) / BIRD_HEIGHT_SHARE);
    AlignUtil::fit(room, _bird.get(), {.shrinkOnly = false});
}

Rect StartPicture::buttonsArea()
{
    return stageBoundsOf(&Areas::buttons);
}
