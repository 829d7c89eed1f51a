/*
 * A label and the current score, both refreshed by events and not by the owner.
 */
#pragma once

#include "text/TextField.h"
#include "view/bars/LevelBar.h"

class ScoreBar : public LevelBar {
public:
    explicit ScoreBar(EventSender& dispatcher);

protected:
    void setupListeners() override;

private:
    const Ref<TextField> _txtLabel, _txtPoints;

    void updateLabel();
    void showPoints();
};
