#pragma once

#include "Sample.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/LayersManager.h"
#include "managers/PopUpManager.h"
#include "managers/ToolTipManager.h"

/// Base of pages that use the game's pictures, texts, styles, layers and panels. Calls `showContent` when the pictures
/// are loaded.
class GameSample : public Sample {
public:
    /// Loads the pictures that all panels share, and additional files such as "game.png" or "backgrounds/back1.jpg".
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
    std::vector<std::string> _graphicsFiles;

    void loadPictures();
};
