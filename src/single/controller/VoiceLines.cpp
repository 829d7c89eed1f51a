/*
 * Picks a random spoken line for the selected world and plays it. Each kind and world has a bag of
 * line numbers in `_unplayedLines`; `play` takes one out and refills the bag when it is empty. All
 * state is static, so every caller shares the bags and the last line played.
 */
#include "controller/VoiceLines.h"

#include "controller/SoundsMap.h"
#include "managers/SoundsManager.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "model/WorldPlan.h"
#include "utils/ArrayUtil.h"

#include <numeric>

namespace {

constexpr const char *START_LINE_PREFIX = "start_", *PASS_LINE_PREFIX = "pass_", *FAIL_LINE_PREFIX = "fail_",
                     *HELPER_LINE_PREFIX = "helper_";

constexpr int WORLD_WITH_MISSING_LINE = 6, MISSING_LINE_NO = 5; // this line was never recorded

std::vector<int> voiceLineNumbers(const std::string& kind, int world)
{
    const WorldPlan::VoiceLineCounts& lines = WorldPlan::getWorld(world).voiceLineCounts;
    const int count = kind == START_LINE_PREFIX  ? lines.start
                      : kind == PASS_LINE_PREFIX ? lines.pass
                      : kind == FAIL_LINE_PREFIX ? lines.fail
                                                 : lines.helper;
    std::vector<int> numbers(static_cast<size_t>(count));
    std::iota(numbers.begin(), numbers.end(), 1);
    // With six lines planned, the bag holds 1, 2, 3, 4 and 6.
    if (kind == FAIL_LINE_PREFIX && world == WORLD_WITH_MISSING_LINE)
        std::erase(numbers, MISSING_LINE_NO);
    return numbers;
}

} // namespace

void VoiceLines::playStartCurrentSound()
{
    play(START_LINE_PREFIX);
}

void VoiceLines::playEndCurrentSound(const std::string& ending)
{
    // Every ending other than success gets a line for failure.
    play(ending == GameModel::END_SUCCESS ? PASS_LINE_PREFIX : FAIL_LINE_PREFIX);
}

void VoiceLines::playHelperSound()
{
    play(HELPER_LINE_PREFIX);
}

void VoiceLines::play(const std::string& kind)
{
    SoundsManager& sounds = SoundsManager::current();
    // Comes before the world check, so the old line stops even if no new one follows.
    sounds.stopSound(_lastSoundName);
    const int world = LevelsModel::SELECTED_MAP;
    if (world < 1 || world > WorldPlan::WORLD_COUNT)
        return;
    std::vector<int>& bag = _unplayedLines.change()[kind + std::to_string(world)];
    // The world needs at least one line of this kind, since an element is taken from the bag right
    // after.
    if (bag.empty())
        bag = voiceLineNumbers(kind, world);
    const std::string id = kind + std::to_string(world) + std::to_string(*ArrayUtil::takeRandomElement(bag));
    _lastSoundName = id;
    sounds.playSound(id, SoundsMap::getSoundVolume(id));
}

void VoiceLines::rechargeSounds()
{
    const int world = LevelsModel::current().getMap(GameModel::current().levelNo());
    // Further levels of the same world leave the bags alone.
    if (_mapNo == world)
        return;
    _mapNo = world;
    for (const char* kind : {PASS_LINE_PREFIX, FAIL_LINE_PREFIX})
        _unplayedLines.change().erase(kind + std::to_string(world));
}
