#pragma once

#include "display/Painter.h"
#include "display/Stage.h"
#include "gpu/GpuWindow.h"

#include <array>
#include <gtest/gtest.h>

/// A small window without a display, whose pixels can be read.
class Canvas : public testing::Test {
protected:
    std::unique_ptr<GpuWindow> window = GpuWindow::open("test", 64, 64);
    Ref<Stage> stage = make<Stage>(64, 64);
    Painter painter;
    Pixels shown;

    /// Draws the stage, when it changed, and reads what the window shows.
    bool show()
    {
        const bool isDrawn = painter.show(std::array{Painter::Layer{*stage, {0, 0, 64, 64}}}, 64, 64);
        if (isDrawn)
            shown = window->read();
        return isDrawn;
    }
    /// 0xRRGGBB
    uint32_t at(int x, int y) const { return colorOf(shown, x, y); }
    static uint32_t colorOf(const Pixels& pixels, int x, int y)
    {
        const uint8_t* pixel = &pixels.rgba[static_cast<size_t>(y * pixels.width + x) * 4];
        return static_cast<uint32_t>(pixel[0] << 16 | pixel[1] << 8 | pixel[2]);
    }
};
