#include "Sample.h"
#include "codec/Picture.h"
#include "display/Image.h"
#include "display/NineSlice.h"
#include "display/TextureAtlas.h"
#include "files/Files.h"

namespace {

std::optional<Pixels> readPicture(const std::string& file)
{
    const auto bytes = Files::current().packaged.read("assets/graphics/mobile/" + file);
    return bytes ? Picture::read(*bytes) : std::nullopt;
}

Ref<TextureAtlas> readAtlas(const std::string& name)
{
    const auto xml = Files::current().packaged.read("assets/graphics/mobile/" + name + ".xml");
    const auto page = readPicture(name + ".png");
    return xml && page ? TextureAtlas::read(*xml, *page) : nullptr;
}

/// A few tiles on the water and a panel, put together from the game's own atlases.
struct Atlases : Sample {
    Atlases()
    {
        const auto water = readPicture("backgrounds/back1.jpg");
        const auto game = readAtlas("game"), common = readAtlas("common-0");
        if (!water || !game || !common) {
            label("build the content first", WIDTH / 2, HEIGHT / 2);
            return;
        }
        const auto background = addChild(make<Image>(Texture::fromPixels(*water)));
        background->setPosition(-544, -420);
        setClip(Rect{0, 0, WIDTH, HEIGHT});
        showBoard(*game);
        showPanel(*common);
    }

    void showBoard(const TextureAtlas& atlas)
    {
        const Layer low{
            {40, 90}, {{"01", "12", "21", "31", "41"}, {"44", "51", "61", "54", "08"}, {"33", "18", "29", "43", "64"}}};
        const Layer high{{74, 127}, {{"11", "32", "62"}, {"42", "25", "52"}}};
        showLayer(atlas, low);
        put(atlas, "tovels/disabled", low.place + Point{1, 2 * TILE.y + 1});
        showLayer(atlas, high);
        put(atlas, "tovels/select", high.place + Point{TILE.x + 1, TILE.y + 1});
        put(atlas, "task/gold", {20, 400});
        put(atlas, "tovels/bg", {110, 400});
        put(atlas, "tovels/bgGem", {110, 400});
        put(atlas, "tovels/set1/63", {111, 401});
        put(atlas, "tovels/incidentalBomb", {200, 400});
        put(atlas, "bars/taskBox", {20, 520});
        put(atlas, "bars/pauseButton", {240, 510});
    }

    void showPanel(const TextureAtlas& atlas)
    {
        const auto panel = addChild(make<Container>());
        panel->setPosition(392, 40);
        panel->setScale(0.8);
        const auto stretch = [&](const char* name, Rect place) {
            const auto plate = panel->addChild(make<NineSlice>(atlas.texture(name)));
            plate->setPosition(place.x, place.y);
            plate->setWidth(place.width);
            plate->setHeight(place.height);
        };
        stretch("panels/panelBack", {0, 40, 700, 660});
        stretch("panels/imagesSupport", {90, 190, 520, 240});
        put(atlas, "panels/header", {65, 0}, panel.get());
        put(atlas, "panels/closeButton", {600, 10}, panel.get());
        put(atlas, "bars/coin", {163, 270}, panel.get());
        put(atlas, "bars/life", {313, 270}, panel.get());
        put(atlas, "bars/cash", {463, 270}, panel.get());
        put(atlas, "panels/playButton", {128, 480}, panel.get());
    }

private:
    static constexpr Point TILE{68, 86};

    struct Layer {
        Point place;
        std::vector<std::vector<std::string>> rows;
    };

    void put(const TextureAtlas& atlas, const std::string& name, Point place, Container* parent = nullptr)
    {
        (parent ? parent : this)->addChild(make<Image>(atlas.texture(name)))->setPosition(place);
    }

    /// All shadows lie below the layer's first tile; each tile hides the thickness of those left and above.
    void showLayer(const TextureAtlas& atlas, const Layer& layer)
    {
        std::vector<std::pair<std::string, Point>> tiles;
        for (size_t row = 0; row < layer.rows.size(); ++row)
            for (size_t column = 0; column < layer.rows[row].size(); ++column)
                tiles.emplace_back(layer.rows[row][column], layer.place + Point{static_cast<double>(column) * TILE.x,
                                                                                static_cast<double>(row) * TILE.y});
        for (const auto& [face, place] : tiles)
            put(atlas, "tovels/shadow", place - Point{14, 14});
        for (const auto& [face, place] : tiles) {
            put(atlas, "tovels/bg", place);
            put(atlas, "tovels/set1/" + face, place + Point{1, 1});
        }
    }
};

const Sample::Page page("atlases", "Pictures from atlases, stretched and as they are", make<Atlases>);

} // namespace
