#pragma once

#include "utils/ArrayUtil.h"
#include "utils/Fields.h"

/// Lines that the map's character may say on the same occasions.
struct DialogueVO {
    std::vector<int> range; // of levels, gates or sets, both ends included
    std::vector<int> dialogues;
    double dialogueChance = 0;

    /// Another one each time, until all were said. 0 when there is none.
    int dialogueNo()
    {
        if (_unsaid.empty())
            _unsaid = dialogues;
        return ArrayUtil::takeRandomElement(_unsaid).value_or(0);
    }

    static void fields(auto&& field)
    {
        field("range", &DialogueVO::range);
        field("dialogues", &DialogueVO::dialogues);
        field("dialogueChance", &DialogueVO::dialogueChance);
    }

private:
    std::vector<int> _unsaid;
};
