// Measures how long the game data takes to decode at the start: 5 MB of levels and texts should take at most 60 ms. On
// the machine on which the limit was set, 53 instructions per byte took 28 to 45 ms.
#include "Bench.h"
#include "codec/Amf3.h"
#include "codec/Zlib.h"

#include <chrono>
#include <cstdio>
#include <random>

namespace {

// The counting process creates the data anew, while the byte count that divides its instructions
// comes from the process that started it. The fixed seed gives both the same bytes. The functions
// below share this one generator, so an added or moved call changes the data that follows.
std::mt19937 random_(1);

// Returns 0 to limit - 1. The limit must be above 0, as it is the divisor.
int randomBelow(int limit)
{
    return static_cast<int>(random_() % static_cast<unsigned>(limit));
}

std::string makeTileLayout()
{
    std::string layout;
    // Writes 60 to 149 tiles with coordinates from 0 to 22, such as "3.17,0.22|". About one
    // separator in 20 is a bar, and the last tile is followed by a separator too.
    for (int tile = 60 + randomBelow(90); tile > 0; --tile)
        layout +=
            std::to_string(randomBelow(23)) + "." + std::to_string(randomBelow(23)) + (randomBelow(20) ? "," : "|");
    return layout;
}

Value makeLevel(int number)
{
    static const char* const TASKS[] = {"collectGold", "collectGems", "collectTiles", "freeBirds"};
    const Value tasks = Value::list();
    for (int count = 1 + randomBelow(3); count > 0; --count)
        tasks.add(Value::record(
            {{"type", TASKS[randomBelow(4)]}, {"amount", randomBelow(9)}, {"params", "0.10.10-0.12.12-"}}));
    const Value items = Value::list();
    for (int count = 0; count < 3; ++count)
        items.add(Value::list({"item" + std::to_string(randomBelow(183)), 1}));
    const Value rules = Value::record({{"score", 120 + randomBelow(100)},
                                       {"items", items},
                                       {"tasks", tasks},
                                       {"rigEnabled", 1},
                                       {"rigDifficulty", randomBelow(2) ? "RELIEF" : "HARD"},
                                       {"chance", randomBelow(1000) / 1000.0},
                                       {"attemptRange", Value::list({4, 6})}});
    return Value::list({number, "normal", Value::list({25, 60, 100}), rules, makeTileLayout()});
}

std::string makeRandomText()
{
    static const char* const WORDS[] = {"the", "bird", "takes", "a", "golden", "tile", "home", "before", "rain"};
    std::string text;
    // Takes 5 to 24 words. The number added at the end makes repeated texts rare, which AMF3 could
    // store as short references.
    for (int count = 5 + randomBelow(20); count > 0; --count)
        text += std::string(WORDS[randomBelow(9)]) + " ";
    return text + std::to_string(randomBelow(100000));
}

Value makeGameData()
{
    const Value levels = Value::list();
    for (int number = 1; number <= 5000; ++number)
        levels.add(makeLevel(number));
    const Value texts = Value::record();
    for (int number = 0; number < 5000; ++number)
        texts.set("panel_text_" + std::to_string(number), Value::record({{"en", makeRandomText()},
                                                                         {"de", makeRandomText()},
                                                                         {"es", makeRandomText()},
                                                                         {"limit", randomBelow(200)}}));
    return Value::record({{"LEVELS", levels}, {"TEXTS", texts}});
}

} // namespace

int main()
{
    const std::string bytes = Amf3::write(makeGameData());
    const std::string packed = Zlib::compress(bytes);
    const auto decode = [&] { return Amf3::read(*Zlib::decompress(packed)); };

    // This time is only printed. The program's return value depends on the instruction count
    // alone, which varies less with the machine's load.
    const auto start = std::chrono::steady_clock::now();
    // Keeping the result leaves its release out of the printed time. In the counted run the result
    // is dropped at once, so its release counts.
    const auto data = decode();
    const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
    std::printf("%zu KB, packed %zu KB: %.0f ms this time\n", bytes.size() / 1024, packed.size() / 1024, time.count());
    // The divisor is the unpacked size, so better compression does not change the figure's scale.
    return Bench::countInstructions({"game_data", "instructions-a-byte", 60}, static_cast<double>(bytes.size()),
                                    decode);
}
