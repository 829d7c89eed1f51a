#pragma once

#include "events/GameEvent.h"
#include "view/bars/InformationBar.h"

/// Tells developers whether the attempt's tiles were dealt normally, to be easy or to lead to a dead end, and why.
class RigInformationBar : public InformationBar {
public:
    explicit RigInformationBar(EventSender& dispatcher);

private:
    void onMakePair();
    void updateText();
};
