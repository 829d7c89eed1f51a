#pragma once

#include "display/Painter.h"
#include "display/Stage.h"
#include "gpu/GpuWindow.h"

#include <array>
#include <gtest/gtest.h>

/// Draws a stage into a small invisible window and reads its pixels.
class Canvas : public testing::Test {
protected:
    std::unique_ptr<GpuWindow> window = GpuWindow::open("test", 64, 64);
    Ref<Stage> stage = make<Stage>(64, 64);
    Painter painter;
    Pixels shown;

    /// Draws the stage and reads the pixels. Returns false if nothing had changed, so that nothing was drawn.
    bool show()
    {
        const bool isDrawn = painter.drawFrame(std::array{Painter::Layer{*stage, {0, 0, 64, 64}}}, 64, 64);
        if (isDrawn)
            shown = window->readPixels();
        return isDrawn;
    }
    /// The colour of a pixel as 0xRRGGBB.
    uint32_t colorAt(int x, int y) const { return colorOf(shown, x, y); }
    static uint32_t colorOf(const Pixels& pixels, int x, int y)
    {
        const uint8_t* pixel = &pixels.rgba[static_cast<size_t>(y * pixels.width + x) * 4];
        return static_cast<uint32_t>(pixel[0] << 16 | pixel[1] << 8 | pixel[2]);
    }
};
