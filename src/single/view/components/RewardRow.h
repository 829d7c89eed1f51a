#pragma once

#include "model/vos/RewardVO.h"
#include "ui/Group.h"

#include <string>

/// The contents of a reward in a row: a card for each with its picture and amount.
class RewardRow : public Group {
public:
    explicit RewardRow(const RewardVO& reward);

private:
    void add(const std::string& icon, const std::string& amount);
};
