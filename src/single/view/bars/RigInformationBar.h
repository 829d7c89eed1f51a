#pragma once

#include "display/Container.h"
#include "display/Quad.h"
#include "events/GameEvent.h"
#include "text/TextField.h"

/// Tells developers how the attempt was dealt, and why.
class RigInformationBar : public Container {
public:
    explicit RigInformationBar(EventSender& bus);

private:
    const Ref<Quad> _backdrop;
    const Ref<TextField> _text;

    void onMakePair();
    void refresh();
};
