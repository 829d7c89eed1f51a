// Shows the levels in the game itself.
//   levels_in_game [7 20-25 30001 …]   these, or all
//     --draw FILE.png [--lamp]         a picture of them; under the lamp free tiles are bright
//     --attempts                       a normal player lives through them, with clock, tasks and offers; names those
//                                      that give him too little time
#include "../Drawing.h"
#include "../Wish.h"
#include "Attempts.h"
#include "Sheet.h"
#include "app/Application.h"

int main(int count, char** arguments)
{
    const Wish wish({arguments, static_cast<size_t>(count)});
    Application::needNoDevice();
    if (wish.isWhole)
        return Attempts(wish.content).play([&wish](const LevelVO& level) { return wish.has(level); }) ? 0 : 1;
    std::vector<Sheet::Level> shown;
    for (const auto& [number, level] : wish.levelsOf(wish.data()))
        shown.push_back(
            {number, std::to_string(number) + " " + Drawing(number).name + " · " + std::to_string(level.totalTiles())});
    return Sheet::draw(shown, wish.isLampOn, wish.content, wish.picture) ? 0 : 1;
}
