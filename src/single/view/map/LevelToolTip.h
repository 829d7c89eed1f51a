#pragma once

#include "display/Container.h"

/// What a level has to offer: its board in miniature, each time with other tiles, and its items.
class LevelToolTip : public Container {
public:
    explicit LevelToolTip(int levelNo);

private:
    const int _levelNo;

    void build();
    void createScores();
    void clear();
};
