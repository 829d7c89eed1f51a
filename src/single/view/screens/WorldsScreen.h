#pragma once

#include "display/Image.h"
#include "records/BubbleVO.h"
#include "ui/Screen.h"

class Worlds;

class WorldsScreen : public Screen {
public:
    void show(const InitObject& init) override;
    void hide() override;
    std::vector<std::string> getRequiredAssets(const InitObject&) override;
    std::vector<std::string> getAssetsToUnload() override;

    /// The area of the current world that a tutorial leaves lit; empty while another screen is shown.
    static std::vector<BubbleVO> getCurrentMapAsTutorialBubble();

private:
    Ref<Image> _background;
    Ref<Worlds> _worlds;

    void updateLayout();
    void onLoadingHidden();
    void onBackKey();
};
