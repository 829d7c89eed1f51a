// Draws levels, or plays them in the real game.
//   levels_in_game [7 20-25 30001 …]   these levels, or all
//     --draw FILE.png [--lamp]         draws them; with --lamp only free tiles are bright
//     --attempts                       plays them as a normal player does, with time limits, tasks
//                                      and offers, and lists levels that give too little time
#include "../LevelFile.h"
#include "../LevelsCommand.h"
#include "AttemptSimulation.h"
#include "LevelSheet.h"
#include "app/Application.h"

int main(int count, char** arguments)
{
    const LevelsCommand wish({arguments, static_cast<size_t>(count)});
    Application::allowMissingDisplay();
    if (wish.playsAttempts)
        return AttemptSimulation(wish.contentFolder).play([&wish](const LevelVO& level) {
            return wish.isSelected(level);
        })
                   ? 0
                   : 1;
    std::vector<LevelSheet::Level> shown;
    for (const auto& [number, level] : wish.selectedLevels(wish.readGameData()))
        shown.push_back({number, std::to_string(number) + " " + LevelFile(number).name + " · " +
                                     std::to_string(level.totalTiles())});
    return LevelSheet::draw(shown, wish.isLampOn, wish.contentFolder, wish.pictureFile) ? 0 : 1;
}
