#pragma once

#include "display/Container.h"
#include "display/Stage.h"
#include "text/TextField.h"

/// A small box with frames per second, draw calls per frame and megabytes of memory. It is updated twice a second.
class Statistics : public Container {
public:
    Statistics();

private:
    Ref<TextField> _text;
    double _seconds = 0;
    int _countedFrames = 0;
    int _previousDrawCallCount = 0;

    void startCountingFrames();
    void count(const FrameEvent& event);
};
