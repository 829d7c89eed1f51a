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

/// Brings a tester's account up to a level: when the player's highest level has the score `MARK` and none of its items,
/// everything below is filled in, here and on the server.
class CheatController : public Owner, public Current<CheatController> {
public:
    using Owner::timer;

    static constexpr int MARK = 50'000;

    /// False when there was nothing to do.
    bool checkCompletedLevels();

private:
    std::map<std::string, Value> _items; // to report
    std::vector<LevelResult> _levels;
    int _storyNo = 0;

    static bool isMarked(int levelNo);
    void catchUp(const LevelVO& level, bool isHighest);
    void passPoi(const LevelVO& poi);
    void addItem(const std::string& name, int info);
    void raiseStory(int map, int page);
    void report();
};
