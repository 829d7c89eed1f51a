#pragma once

#include "Sample.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/LayersManager.h"
#include "managers/PopUpManager.h"

/// A page that needs what the game's views need: their pictures, texts, styles, layers and panels. It shows its content
/// as soon as the pictures are loaded.
class GameSample : public Sample {
public:
    GameSample();

protected:
    virtual void showContent() = 0;

    EventSender bus;
    AssetsManager assets;
    LangManager texts;
    Ref<Container> stageRoot = make<Container>();
    LayersManager layers{stageRoot};
    PopUpManager popUps{layers, bus};

    Ref<Texture> picture(const std::string& key) const { return assets.getTexture(key); }

private:
    void begin();
};
