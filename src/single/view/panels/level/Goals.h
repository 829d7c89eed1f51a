#pragma once

#include "model/vos/GameEndVO.h"
#include "ui/Group.h"

/// What a level was played for, row by row, and whether it was reached.
class Goals : public Group {
public:
    explicit Goals(const GameEndVO& game);
};
