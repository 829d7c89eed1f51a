#pragma once

#include "model/vos/RewardVO.h"
#include "ui/Group.h"

#include <string>

/// What a gift held, side by side: each thing on a card, with its amount.
class RewardRow : public Group {
public:
    explicit RewardRow(const RewardVO& reward);

private:
    void add(const std::string& icon, const std::string& amount);
};
