#pragma once

#include "display/Container.h"
#include "display/Stage.h"
#include "text/TextField.h"

/// A small box with frames a second, draw calls a frame and megabytes of memory, brought up to date twice a second.
class Statistics : public Container {
public:
    Statistics();

private:
    Ref<TextField> _text;
    double _seconds = 0;
    int _frames = 0;
    int _drawCalls = 0;

    void watch();
    void count(const FrameEvent& event);
};
