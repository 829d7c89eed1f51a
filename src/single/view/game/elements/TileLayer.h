#pragma once

#include "view/game/elements/Tile.h"

#include <vector>

/// A layer of the board. The shadows of all its tiles lie below the tiles, so that they fall only on the layer below.
/// Each shadow follows its tile.
class TileLayer : public Container {
public:
    explicit TileLayer(int layer);

    /// Adds the tile on top of the others, or moves it there.
    void addTile(const Ref<Tile>& tile);

private:
    const Ref<Container> _shadows = addChild(make<Container>());
    const Ref<Container> _tiles = addChild(make<Container>());
    struct TileShadow {
        Ref<Tile> tile;
        Ref<Image> shadow;
    };
    std::vector<TileShadow> _tileShadows;

    void onAddedToStage();
    void onRemovedFromStage();
    void updateShadows();
};
