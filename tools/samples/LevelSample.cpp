/*
 * Gets the models, levels and sounds ready that a board needs, then hands over to the page.
 * Control reaches `showLevels` only through the callback of the sound package, so pages deal their
 * boards there and not in their constructors.
 */
#include "LevelSample.h"

#include "codec/Json.h"
#include "files/Files.h"
#include "time/Random.h"

LevelSample::LevelSample()
    : GameSample({"game.png", "game.xml", "backgrounds/back1.jpg", "animations/GameBase.zip", "animations/GameAll.zip"})
{
}

void LevelSample::showContent()
{
    _clips = std::make_unique<TileClips>();
    _user.loadUserData({});
    _game.setGameStarted(true);
    _game.playing = true;
    const auto data = Json::read(Files::current().packagedFolder.read("assets/mobileData.json").value_or(""));
    if (data)
        _levels.loadLevels((*data)["LEVELS"]);
    sounds.loadSoundsPackage(*this, "assets/sounds/SoundsM", [this] { showLevels(); });
}

Ref<Board> LevelSample::dealBoard(int levelNo, int openedChests)
{
    // Seeding with the level number before the board is built restarts the random sequence, so
    // earlier draws don't change the deal.
    Random::current().seed(static_cast<uint64_t>(levelNo));
    _game.setTasksForLevel(levelNo, openedChests);
    const Ref<Board> board = make<Board>(*_levels.getLevel(levelNo), dispatcher, *this);
    for (const Ref<Tile>& tile : board->allTiles())
        tile->setVisible(true);
    return board;
}

Ref<Tile> LevelSample::tile(const std::string& symbol, ITile::Task task)
{
    const Ref<Tile> tile = make<Tile>(TilePlace{});
    tile->setSymbol(symbol);
    tile->setTask(task);
    tile->updateDisplay();
    return tile;
}
