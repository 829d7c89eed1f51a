#pragma once

#include "display/Image.h"
#include "model/vos/BubbleVO.h"
#include "ui/Screen.h"

class Worlds;

/// Where the player chooses a world.
class WorldsScreen : public Screen {
public:
    void show(const InitObject& init) override;
    void hide() override;
    std::vector<std::string> getRequiredAssets(const InitObject&) override;
    std::vector<std::string> getAssetsToUnload() override;

    /// Where a tutorial points; nowhere while another screen is shown.
    static std::vector<BubbleVO> getCurrentMapAsTutorialBubble();

private:
    Ref<Image> _background;
    Ref<Worlds> _worlds;

    void layOut();
    void onLoadingHidden();
    void onBackKey();
};
