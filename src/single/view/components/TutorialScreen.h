#pragma once

#include "display/Image.h"
#include "display/RenderTexture.h"
#include "records/BubbleVO.h"

#include <vector>

/// Darkens the screen around the areas that a tutorial highlights. Blocks all touches except those in its `bubbles`,
/// which reach the views there.
class TutorialScreen : public Image {
public:
    explicit TutorialScreen(double alpha);

    /// Leaves an area without darkening.
    void addHole(const BubbleVO& bubble);

    std::vector<BubbleVO> bubbles;
    DisplayObject* hitTest(Point local) override;

private:
    const double _darkness;
    const Ref<RenderTexture> _darkPicture;
    std::vector<BubbleVO> _holes;

    void eraseHole(const BubbleVO& hole);
    void eraseView(DisplayObject& thing);
    void redrawHoles();
};
