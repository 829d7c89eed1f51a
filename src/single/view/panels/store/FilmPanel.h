#pragma once

#include "events/OpenPanelEvent.h"
#include "time/Timer.h"
#include "ui/Panel.h"

/// Is there from the tap on "free" until the film has ended, so that nothing else happens meanwhile: the game is dark,
/// and a level stands still. When the film takes a while, it says so and can be left, unless it would come all the same.
///
/// Whatever the player has earned is his, also when this panel has gone before.
class FilmPanel : public Panel {
public:
    using Init = FilmInit;

    void createChildren() override;
    void dispose() override;

private:
    Timer _points;
    bool _hasAsked = false;

    bool canCome() const;
    void ask();
    void onEnd();
    void tellFailure();
    void show();
    void updateCross();
};
