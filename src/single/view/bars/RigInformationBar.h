#pragma once

#include "events/GameEvent.h"
#include "view/bars/InformationBar.h"

/// Tells developers how the attempt's board was dealt, and why.
class RigInformationBar : public InformationBar {
public:
    explicit RigInformationBar(EventSender& dispatcher);

private:
    void onMakePair();
    void refresh();
};
