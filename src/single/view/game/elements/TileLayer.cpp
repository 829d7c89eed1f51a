/*
 * Keeps shadows and tiles in two containers, with the shadows behind. While the layer is on the
 * stage, `updateShadows` copies position, visibility and opacity from each tile on every frame, so
 * code that moves or fades a tile need not know about its shadow.
 */
#include "view/game/elements/TileLayer.h"

#include "display/Stage.h"
#include "managers/AssetsManager.h"
#include "systems/board/BoardConfig.h"

#include <algorithm>

namespace {

constexpr Point SHADOW_OFFSET{-14, -14}; // the offset from the upper left corner of a tile to its shadow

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
    listen(Stage::current(), FrameEvent::FRAME, &TileLayer::updateShadows);
    // Without this, the shadows would show their old state until the next frame.
    updateShadows();
}

void TileLayer::onRemovedFromStage()
{
    unlisten(Stage::current(), FrameEvent::FRAME, &TileLayer::updateShadows);
}

void TileLayer::addTile(const Ref<Tile>& tile)
{
    // A known tile is only moved to the top; it must not get a second shadow.
    const bool isNew = std::ranges::find(_tileShadows, tile, &TileShadow::tile) == _tileShadows.end();
    _tiles->addChild(tile);
    if (isNew)
        _tileShadows.push_back(
            {tile, _shadows->addChild(make<Image>(AssetsManager::current().getTexture("tovels/shadow")))});
}

void TileLayer::updateShadows()
{
    std::erase_if(_tileShadows, [this](const TileShadow& shade) {
        // A tile that was moved to another container counts as gone too.
        const bool isGone = shade.tile->parent() != _tiles.get();
        if (isGone)
            shade.shadow->dispose();
        return isGone;
    });
    for (const auto& [tile, shadow] : _tileShadows) {
        shadow->setPosition(tile->position() + SHADOW_OFFSET);
        shadow->setVisible(tile->isVisible());
        shadow->setAlpha(tile->opacity());
    }
}
