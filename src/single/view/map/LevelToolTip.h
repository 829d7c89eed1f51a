#pragma once

#include "view/components/PointedPlate.h"

/// What a level has to offer: its board in miniature, each time with other tiles, and its items.
class LevelToolTip : public Container {
public:
    /// Points at the level's view.
    LevelToolTip(int levelNo, const DisplayObject& level);

private:
    const int _levelNo;
    const Weak<const DisplayObject> _level;
    Ref<PointedPlate> _support;

    void build();
    void createScores();
    void addScore(const Ref<class LevelFriend>& score, const char* place);
    void point();
    void clear();
};
