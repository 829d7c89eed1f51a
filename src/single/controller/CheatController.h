#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "codec/Value.h"
#include "model/vos/LevelResult.h"
#include "time/Timer.h"

#include <map>
#include <string>
#include <vector>

struct LevelVO;

/// Test aid: marks all levels up to a given one as won. A tester gives the player's highest level the score
/// `TEST_SCORE`; if the player has none of its items yet, all lower levels, items and houses are filled in, on the
/// device and on the server.
class CheatController : public Owner, public Current<CheatController> {
public:
    using Owner::timer;

    static constexpr int TEST_SCORE = 50'000;

    /// Returns false if the player record is not marked.
    bool checkCompletedLevels();

private:
    std::map<std::string, Value> _items; // to be reported to the server
    std::vector<LevelResult> _levels;
    int _storyNo = 0;

    static bool hasTestScore(int levelNo);
    void completeLevel(const LevelVO& level, bool isHighest);
    void completePoi(const LevelVO& poi);
    void addItem(const std::string& name, int info);
    void raiseStoryPage(int map, int page);
    void report();
};
