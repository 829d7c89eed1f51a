#pragma once

#include "records/GameEndVO.h"
#include "ui/Group.h"

/// The tasks of a level, one in each row, and whether the player has completed them.
class Goals : public Group {
public:
    explicit Goals(const GameEndVO& game);
};
