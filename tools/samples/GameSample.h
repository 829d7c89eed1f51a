#pragma once

#include "Sample.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/LayersManager.h"
#include "managers/PopUpManager.h"
#include "managers/ToolTipManager.h"

/// A page that needs what the game's views need: their pictures, texts, styles, layers and panels. It shows its content
/// as soon as the pictures are loaded.
class GameSample : public Sample {
public:
    /// Loads the pictures that all panels share, and these: "game.png", "backgrounds/back1.jpg".
    explicit GameSample(std::vector<std::string> more = {});

protected:
    virtual void showContent() = 0;

    EventSender dispatcher;
    AssetsManager assets;
    LangManager texts;
    Ref<Container> stageRoot = make<Container>();
    LayersManager layers{stageRoot};
    ToolTipManager toolTips{layers};
    PopUpManager popUps{layers, dispatcher};

    Ref<Texture> picture(const std::string& key) const { return assets.getTexture(key); }

private:
    std::vector<std::string> _files;

    void begin();
};
