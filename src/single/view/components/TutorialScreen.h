#pragma once

#include "display/Image.h"
#include "display/RenderTexture.h"
#include "model/vos/BubbleVO.h"

#include <vector>

/// Darkens the stage around what the player is to look at. It takes all touches but those in its `bubbles`, which reach
/// the thing there.
class TutorialScreen : public Image {
public:
    explicit TutorialScreen(double alpha);

    /// Leaves a place light.
    void cutOut(const BubbleVO& bubble);

    std::vector<BubbleVO> bubbles;
    DisplayObject* hitTest(Point local) override;

private:
    const double _alpha;
    const Ref<RenderTexture> _picture;
    std::vector<BubbleVO> _holes;

    void erase(const BubbleVO& hole);
    void eraseThing(DisplayObject& thing);
    void onTexturesBack();
};
