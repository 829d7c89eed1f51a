#pragma once

#include "text/TextField.h"
#include "view/bars/LevelBar.h"

class ScoreBar : public LevelBar {
public:
    explicit ScoreBar(EventSender& dispatcher);

protected:
    void setupListeners() override;

private:
    const Ref<TextField> _label, _points;

    void updateLabel();
    void showPoints();
};
