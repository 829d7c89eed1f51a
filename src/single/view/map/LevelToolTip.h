#pragma once

#include "view/components/ToolTipPlate.h"

/// The tooltip of a level: its board in miniature with newly dealt tiles, the best scores, and the items that can be
/// won.
class LevelToolTip : public Container {
public:
    /// The tooltip points at `level`.
    LevelToolTip(int levelNo, const DisplayObject& level);

private:
    const int _levelNo;
    const Weak<const DisplayObject> _levelView;
    Ref<ToolTipPlate> _background;

    void createChildren();
    void createScores();
    void addScore(const Ref<class LevelFriend>& score, const char* place);
    void pointAtLevel();
    void clear();
};
