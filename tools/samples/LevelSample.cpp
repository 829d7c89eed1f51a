#include "LevelSample.h"

#include "codec/Json.h"
#include "files/Files.h"
#include "systems/board/PlainBoard.h"
#include "systems/board/PredictPairSystem.h"
#include "time/Random.h"

LevelSample::LevelSample()
    : GameSample({"game.png", "game.xml", "backgrounds/back1.jpg", "animations/GameBase.zip", "animations/GameAll.zip"})
{
}

void LevelSample::showContent()
{
    _clips = std::make_unique<TileClips>();
    sounds.loadSoundsPackage("assets/sounds/SoundsM");
    const auto data = Json::read(Files::current().packaged.read("assets/mobileData.json").value_or(""));
    if (data)
        _levels.loadLevels((*data)["LEVELS"]);
    showLevels();
}

Ref<Board> LevelSample::deal(int levelNo)
{
    Random::current().seed(static_cast<uint64_t>(levelNo));
    const LevelVO& level = *_levels.getLevel(levelNo);
    const Ref<Board> board = make<Board>(level, bus);
    const auto& tiles = board->allTiles();
    std::vector<TilePlace> golden{tiles[tiles.size() / 3]->place, tiles.back()->place};
    if (!level.pairs.empty())
        golden.clear(); // they could lie where the level's designer wants other tiles
    PlainBoard ahead(level, level.goldDuplicate, golden);
    PredictPairSystem::predictTiles(ahead, {});
    board->showDeal(ahead.grid());
    for (size_t i = 3; i < tiles.size(); i += tiles.size() / 4)
        if (!tiles[i]->isGolden())
            tiles[i]->setTask(ITile::Task::GEM);
    return board;
}

Ref<Tile> LevelSample::tile(const std::string& symbol)
{
    const Ref<Tile> tile = make<Tile>(TilePlace{});
    tile->setSymbol(symbol);
    return tile;
}
