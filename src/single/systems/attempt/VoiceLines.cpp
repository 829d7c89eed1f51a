/*
 * Plays a random line of the guide for a start, an ending or a helper. Each kind and world has its
 * own bag of line numbers, which is filled when a line is wanted and the bag is empty. The name of
 * the last sound is shared by all kinds, so a new line cuts off the one before.
 */
#include "systems/attempt/VoiceLines.h"

#include "controller/SoundsMap.h"
#include "managers/SoundsManager.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "model/WorldPlan.h"
#include "utils/ArrayUtil.h"

#include <numeric>

namespace {

constexpr const char *START = "start_", *PASS = "pass_", *FAIL = "fail_", *HELPER = "helper_";

constexpr int WORLD_WITH_MISSING_LINE = 6, MISSING_LINE = 5; // this line was never recorded

std::vector<int> lineNumbers(const std::string& kind, int world)
{
    const WorldPlan::LineCounts& lines = WorldPlan::of(world).lineCounts;
    const int count = kind == START  ? lines.start
                      : kind == PASS ? lines.pass
                      : kind == FAIL ? lines.fail
                                     : lines.helper;
    std::vector<int> numbers(static_cast<size_t>(count));
    std::iota(numbers.begin(), numbers.end(), 1);
    // With a count of 7 the bag gets 1, 2, 3, 4, 6 and 7.
    if (kind == FAIL && world == WORLD_WITH_MISSING_LINE)
        std::erase(numbers, MISSING_LINE);
    return numbers;
}

} // namespace

void VoiceLines::playStartCurrentSound()
{
    play(START);
}

void VoiceLines::playEndCurrentSound(const std::string& ending)
{
    play(ending == GameModel::END_SUCCESS ? PASS : FAIL);
}

void VoiceLines::playHelperSound()
{
    play(HELPER);
}

void VoiceLines::play(const std::string& kind)
{
    SoundsManager& sounds = SoundsManager::current();
    // Comes before the check of the world, so the old line falls silent even where no new one
    // follows.
    sounds.stopSound(_lastSoundName);
    const int world = LevelsModel::SELECTED_MAP;
    if (world < 1 || world > WorldPlan::COUNT)
        return;
    std::vector<int>& bag = _unplayedLines.change()[kind + std::to_string(world)];
    if (bag.empty())
        bag = lineNumbers(kind, world);
    const std::string id = kind + std::to_string(world) + std::to_string(*ArrayUtil::takeRandomElement(bag));
    _lastSoundName = id;
    sounds.playSound(id, SoundsMap::getSoundVolume(id));
}

void VoiceLines::rechargeSounds()
{
    const int world = LevelsModel::current().getMap(GameModel::current().levelNo());
    if (_mapNo == world)
        return;
    _mapNo = world;
    // Erasing is enough, as the next play() fills the bag again. Start and helper lines keep their
    // bags and go on where they were.
    for (const char* kind : {PASS, FAIL})
        _unplayedLines.change().erase(kind + std::to_string(world));
}
