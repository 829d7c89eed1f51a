#pragma once

#include "display/Container.h"

#include <string>

class LayoutParts;

/// The card of one of a level's three difficulties: the reward, or a mark if the player has won it.
class LevelState : public Container {
public:
    static constexpr const char *TYPE_EASY = "Easy", *TYPE_MIDDLE = "Middle", *TYPE_HARD = "Hard";
    /// The difficulties, in the order in which the player has to win them.
    static constexpr const char* DIFFICULTY_TYPES[] = {TYPE_EASY, TYPE_MIDDLE, TYPE_HARD};
    static constexpr const char *STATE_ACTIVE = "Active", *STATE_PASSED = "Passed", *STATE_LOCKED = "Locked";

    static std::string localizedDifficultyName(const std::string& type);

    LevelState(int difficulty, const std::string& state, bool isAllCollected);

private:
    static void addHeader(const LayoutParts& parts, const std::string& type, const std::string& state);
    static void addReward(const LayoutParts& parts, int difficulty);
};
