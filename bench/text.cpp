// Measures 200 text fields of about 40 characters, whose texts all change in each frame. About a third of the result is
// the graphics driver's work.
#include "Bench.h"
#include "display/Painter.h"
#include "display/Stage.h"
#include "gpu/GpuWindow.h"
#include "text/Fonts.h"
#include "text/TextField.h"
#include "time/Clock.h"

#include <array>
#include <cstdio>

namespace {

constexpr int TEXT_FIELD_COUNT = 200;

struct Scene {
    Clock clock{Clock::Kind::HELD};
    std::unique_ptr<GpuWindow> window = GpuWindow::open("text", 1024, 768);
    Fonts fonts;
    Ref<Stage> stage = make<Stage>(1024, 768);
    Painter painter;
    std::vector<Ref<TextField>> fields;
    unsigned frame = 0;

    Scene()
    {
        fonts.addFamily("Text", {"node_modules/@fontsource/nunito/files/nunito-latin-800-normal.woff"});
        for (int i = 0; i < TEXT_FIELD_COUNT; ++i) {
            fields.push_back(stage->addChild(make<TextField>(600, 30)));
            fields.back()->setFont("Text");
            fields.back()->setSize(22);
            fields.back()->setPosition(i % 2 * 400, i / 2 * 7);
        }
    }

    void draw()
    {
        ++frame;
        for (int i = 0; i < TEXT_FIELD_COUNT; ++i) {
            char text[64];
            std::snprintf(text, sizeof text, "Field %04d: score %08u, WAVe To go %d", i, frame * 7919 + i, i % 10);
            fields[i]->setText(text);
        }
        // outside of the window, so that the graphics driver has little to do
        painter.drawFrame(std::array{Painter::Layer{*stage, {1024, 0, 1024, 768}}}, 1024, 768);
    }
};

} // namespace

int main()
{
    Scene scene;
    for (int i = 0; i < 20; ++i) // until all letters are in the glyph atlas
        scene.draw();
    return Bench::countInstructions({"text", "instructions a field", 48000}, TEXT_FIELD_COUNT, [&] { scene.draw(); });
}
