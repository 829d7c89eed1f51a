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
    void addHighlight(const BubbleVO& bubble);

    std::vector<BubbleVO> bubbles;
    DisplayObject* hitTest(Point local) override;

private:
    const double _overlayAlpha;
    const Ref<RenderTexture> _darkOverlay;
    std::vector<BubbleVO> _highlights;

    void eraseAreaFromOverlay(const BubbleVO& hole);
    void eraseObjectFromOverlay(DisplayObject& thing);
    void redrawHighlights();
};
