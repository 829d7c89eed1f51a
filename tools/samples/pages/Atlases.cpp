/*
 * Composes a small two-layer board and a panel from single atlas regions, without the game's own
 * board or panel classes. Everything is placed by hand, and later children cover earlier ones, so
 * the order of the calls decides what is in front. Both parts draw through `put`; only the panel's
 * plates are stretched.
 */
#include "Sample.h"
#include "display/Image.h"
#include "display/NineSlice.h"

namespace {

/// Shows some tiles and a panel that are composed from regions of the game's texture atlases.
struct Atlases : Sample {
    Atlases()
    {
        addChild(make<Image>(texture("backgrounds/back1.jpg")))->setPosition(-544, -420);
        showBoard();
        showPanel();
    }

    void showBoard()
    {
        const Layer low{
            {40, 90}, {{"01", "12", "21", "31", "41"}, {"44", "51", "61", "54", "08"}, {"33", "18", "29", "43", "64"}}};
        // The upper layer is shifted by half a tile, (34, 43), and raised by 6: 40 + 34 = 74 and
        // 90 + 43 - 6 = 127. Each of its tiles thus rests on the corners of four lower ones.
        const Layer high{{74, 127}, {{"11", "32", "62"}, {"42", "25", "52"}}};
        showLayer(low);
        // Marks the first tile of the third row. It must come between the two layers, as the upper
        // tiles overlap this one.
        put("game", "tovels/disabled", low.place + Point{1, 2 * TILE_SIZE.y + 1});
        showLayer(high);
        // Frames the middle tile of the upper layer's second row, so it is drawn after that layer.
        put("game", "tovels/select", high.place + Point{TILE_SIZE.x + 1, TILE_SIZE.y + 1});
        put("game", "task/gold", {20, 400});
        put("game", "tovels/bg", {110, 400});
        put("game", "tovels/bgGem", {110, 400});
        put("game", "tovels/set1/63", {111, 401});
        put("game", "tovels/incidentalBomb", {200, 400});
        put("game", "bars/taskBox", {20, 520});
        put("game", "bars/pauseButton", {240, 510});
    }

    void showPanel()
    {
        const auto panel = addChild(make<Container>());
        panel->setPosition(392, 40);
        panel->setScale(0.8);
        const auto stretch = [panel](const char* atlas, const char* name, Rect place) {
            const auto plate = panel->addChild(make<NineSlice>(texture(atlas, name)));
            plate->setPosition(place.x, place.y);
            plate->setWidth(place.width);
            plate->setHeight(place.height);
        };
        // Places are in the panel's own units. At a scale of 0.8 the plate ends at x = 392 + 560 =
        // 952 and y = 40 + 560 = 600, still within the page.
        stretch("common-0", "panels/panelBack", {0, 40, 700, 660});
        stretch("common-2", "panels/imagesSupport", {90, 190, 520, 240});
        put("common-0", "panels/header", {65, 0}, panel.get());
        put("common-0", "panels/closeButton", {600, 10}, panel.get());
        put("common-0", "bars/coin", {163, 270}, panel.get());
        put("common-0", "bars/life", {313, 270}, panel.get());
        put("common-0", "bars/cash", {463, 270}, panel.get());
        put("common-0", "panels/playButton", {128, 480}, panel.get());
    }

private:
    static constexpr Point TILE_SIZE{68, 86};

    struct Layer {
        Point place;
        std::vector<std::vector<std::string>> rows;
    };

    // Without a parent, the picture is added to the page itself.
    void put(const char* atlas, const std::string& name, Point place, Container* parent = nullptr)
    {
        (parent ? parent : this)->addChild(make<Image>(texture(atlas, name)))->setPosition(place);
    }

    /// Draws all shadows of a layer first, then its tiles. Each tile covers the side faces of the tiles to its left and
    /// above it.
    void showLayer(const Layer& layer)
    {
        // The list keeps row order, which the overlapping side faces depend on, and lets both
        // passes below use the same places.
        std::vector<std::pair<std::string, Point>> tiles;
        for (size_t row = 0; row < layer.rows.size(); ++row)
            for (size_t column = 0; column < layer.rows[row].size(); ++column)
                tiles.emplace_back(layer.rows[row][column],
                                   layer.place + Point{static_cast<double>(column) * TILE_SIZE.x,
                                                       static_cast<double>(row) * TILE_SIZE.y});
        // A shadow starts 14 units to the left of and above its tile, thus on top of its
        // neighbours' area. Drawn in the same pass as the tiles, it would darken faces that are
        // already there.
        for (const auto& [face, place] : tiles)
            put("game", "tovels/shadow", place - Point{14, 14});
        for (const auto& [face, place] : tiles) {
            put("game", "tovels/bg", place);
            put("game", "tovels/set1/" + face, place + Point{1, 1});
        }
    }
};

const Sample::Page page("atlases", "Pictures from atlases, stretched and as they are", make<Atlases>);

} // namespace
