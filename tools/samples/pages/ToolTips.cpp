#include "GameSample.h"
#include "display/Quad.h"
#include "ui/ToolTip.h"
#include "utils/AlignUtil.h"

namespace {

/// Shows that tooltips at the edges and corners stay on the stage. The square in the middle shows its tooltip while it
/// is held.
struct ToolTips : GameSample {
    void showContent() override
    {
        for (const double x : {0.0, WIDTH / 2, WIDTH - 1})
            for (const double y : {0.0, HEIGHT / 2, HEIGHT - 1}) {
                if (x == WIDTH / 2 && y == HEIGHT / 2)
                    continue;
                const Ref<ToolTip> tip = make<ToolTip>("Hold your finger on a thing to read about it",
                                                       ToolTip::Appearance{.fixedWidth = 220});
                layers.addChild(tip, LayersManager::TOP_LAYER);
                tip->setPosition(x, y);
                ToolTipManager::checkScreenBorders(*tip);
            }
        const Ref<Quad> target = addChild(make<Quad>(120, 80, 0x1FA6B4));
        target->setPosition(WIDTH / 2 - 60, HEIGHT / 2 - 40);
        toolTips.assignToolTip("Well held!", *target);
    }
};

const Sample::Page page("tooltips", "Tooltips stay on the stage", make<ToolTips>);

} // namespace
