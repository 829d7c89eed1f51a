#pragma once

#include "utils/ArrayUtil.h"
#include "utils/Fields.h"

/// Speech bubbles of the guide on the map that fit the same occasion. One of them is chosen at random.
struct DialogueVO {
    std::vector<int> range;     // first and last level, gate or endless set to which they belong
    std::vector<int> dialogues; // numbers of their texts
    double dialogueChance = 0;

    /// Chooses a dialogue. None comes twice until all others were used. Returns 0 if there are no dialogues.
    int dialogueNo()
    {
        if (_unusedDialogues.empty())
            _unusedDialogues = dialogues;
        return ArrayUtil::takeRandomElement(_unusedDialogues).value_or(0);
    }

    static void fields(auto&& field)
    {
        field("range", &DialogueVO::range);
        field("dialogues", &DialogueVO::dialogues);
        field("dialogueChance", &DialogueVO::dialogueChance);
    }

private:
    std::vector<int> _unusedDialogues;
};
