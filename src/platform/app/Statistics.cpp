/*
 * Measures the running program and shows the result as three lines of text on a dark box. Counting
 * starts when the box is added to a stage, since it depends on that stage's frame events. Each
 * frame adds to a sum, and once this reaches half a second, the averages are shown and the sums
 * start again.
 */
#include "app/Statistics.h"

#include "display/Quad.h"
#include "gpu/Gpu.h"

#include <cstdio>
#include <unistd.h>

namespace {

constexpr double STATISTICS_WIDTH = 84, STATISTICS_HEIGHT = 44;

/// The program's memory in megabytes; 0 if the system doesn't report it.
long memoryInMegabytes()
{
    long pages = 0, resident = 0;
    if (FILE* file = std::fopen("/proc/self/statm", "r")) {
        if (std::fscanf(file, "%ld %ld", &pages, &resident) != 2)
            resident = 0;
        std::fclose(file);
    }
    // The second number in the file counts memory pages: 25,000 pages of 4096 bytes give 102,
    // rounded down.
    return resident * sysconf(_SC_PAGESIZE) / 1'000'000;
}

} // namespace

Statistics::Statistics()
{
    addChild(make<Quad>(STATISTICS_WIDTH, STATISTICS_HEIGHT, 0x000000))->setAlpha(0.6);
    _text = addChild(make<TextField>(STATISTICS_WIDTH - 8, STATISTICS_HEIGHT));
    _text->setX(4);
    _text->setSize(11);
    _text->setColor(0xffffff);
    _text->setAlign(TextField::Align::LEFT);
    setTouchable(false);
    // The constructor can't listen to the stage itself, because the box has none yet.
    listen(*this, DisplayEvent::ADDED_TO_STAGE, &Statistics::startCountingFrames);
}

void Statistics::startCountingFrames()
{
    listen(*stage(), FrameEvent::FRAME, &Statistics::count);
}

void Statistics::count(const FrameEvent& event)
{
    ++_countedFrames;
    _seconds += event.seconds;
    if (_seconds < 0.5)
        return;
    // The count is a running total, so the difference from the previous one belongs to this
    // period: 300 more calls in 25 frames are shown as 12.0.
    const int drawCallCount = Gpu::exists() ? Gpu::current().drawCallCount() : 0;
    char text[80];
    std::snprintf(text, sizeof text, "fps %.0f\ndraws %.1f\nMB %ld", _countedFrames / _seconds,
                  double(drawCallCount - _previousDrawCallCount) / _countedFrames, memoryInMegabytes());
    _text->setText(text);
    _previousDrawCallCount = drawCallCount;
    _countedFrames = 0;
    _seconds = 0;
}
