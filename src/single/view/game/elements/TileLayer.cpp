#include "view/game/elements/TileLayer.h"

#include "display/Image.h"
#include "display/Stage.h"
#include "managers/AssetsManager.h"
#include "systems/board/BoardConfig.h"

namespace {

constexpr Point SHADOW{-14, -14}; // from the corner of its tile

} // namespace

TileLayer::TileLayer(int layer)
{
    setPosition(BoardConfig::LAYER_SHIFT_X * layer, BoardConfig::LAYER_SHIFT_Y * layer);
    _shadows->setTouchable(false);
    listen(*this, DisplayEvent::ADDED_TO_STAGE, &TileLayer::onAddedToStage);
    listen(*this, DisplayEvent::REMOVED_FROM_STAGE, &TileLayer::onRemovedFromStage);
}

void TileLayer::onAddedToStage()
{
    listen(Stage::current(), FrameEvent::FRAME, &TileLayer::placeShadows);
    placeShadows();
}

void TileLayer::onRemovedFromStage()
{
    unlisten(Stage::current(), FrameEvent::FRAME, &TileLayer::placeShadows);
}

void TileLayer::placeShadows()
{
    const auto &tiles = _tiles->children(), &shadows = _shadows->children();
    while (shadows.size() > tiles.size())
        _shadows->removeChild(*shadows.back());
    while (shadows.size() < tiles.size())
        _shadows->addChild(make<Image>(AssetsManager::current().getTexture("tovels/shadow")));
    for (size_t i = 0; i < tiles.size(); ++i) {
        shadows[i]->setPosition(tiles[i]->position() + SHADOW);
        shadows[i]->setVisible(tiles[i]->isVisible());
    }
}
