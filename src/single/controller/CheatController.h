#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "codec/Value.h"
#include "records/LevelResult.h"
#include "time/Timer.h"

#include <map>
#include <string>
#include <vector>

struct LevelVO;

/// Lets testers skip levels. A tester gives one level the score `CHEAT_SCORE`. If this is the player's highest level,
/// and the player has got no item in it yet, then the player gets all items up to this level and wins all houses before
/// it, on the device and on the server.
class CheatController : public Owner, public Current<CheatController> {
public:
    using Owner::timer;

    static constexpr int CHEAT_SCORE = 50'000;

    /// Returns false and changes nothing if the player's highest level does not have the score `CHEAT_SCORE`.
    bool checkCompletedLevels();

private:
    std::map<std::string, Value> _itemsToReport; // items that the server has still to be told of
    std::vector<LevelResult> _levels;
    int _storyNo = 0;

    static bool hasCheatScore(int levelNo);
    void completeLevel(const LevelVO& level, bool isHighest);
    void completePoi(const LevelVO& poi);
    void addItem(const std::string& name, int info);
    void advanceStoryToPage(int map, int page);
    void reportProgress();
};
