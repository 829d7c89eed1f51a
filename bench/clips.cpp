// Measures a frame in which 100 clips are played, each with ten parts that move, rotate and fade.
#include "Bench.h"
#include "clip/Clip.h"
#include "clip/ClipBundle.h"
#include "codec/Zip.h"
#include "display/Stage.h"
#include "time/Clock.h"
#include "work/Workers.h"

#include <thread>

namespace {

constexpr int CLIP_COUNT = 100, PARTS_PER_CLIP = 10;

struct Scene : Owner {
    // The bench moves this clock itself in frame(), so animation time does not depend on the
    // machine's speed.
    Clock clock{Clock::Kind::HELD};
    Workers workers{1};
    Ref<Stage> stage = make<Stage>(768, 1366);

    Scene()
    {
        std::string parts;
        for (int i = 0; i < PARTS_PER_CLIP; ++i)
            parts += std::string(i ? "," : "") +
                     R"({"keys": [{"frame": 60, "x": 100, "turn": 90, "alpha": 0.5, "ease": "quadOut"}]})";
        const std::string description =
            R"({"scale": 1, "timelines": {"one": {"frames": 60, "parts": [)" + parts + "]}}}";
        // The clips are added only in the callback, so the constructor keeps updating the workers
        // until they are idle. Without this wait, frames could be measured on an empty stage.
        ClipBundle::load(*this, Zip::write({{"clips.json", description}}),
                         [this](const Ref<ClipBundle>& bundle, auto&) {
                             for (int i = 0; i < CLIP_COUNT; ++i)
                                 stage->addChild(bundle->clip("one"))->play();
                         });
        while (workers.isBusy()) {
            std::this_thread::yield();
            workers.update();
        }
    }
    void frame()
    {
        // The clock moves before the event is sent, and both use the same step of 1/60 s.
        clock.advance(1 / 60.0);
        stage->send(FrameEvent::FRAME, {1 / 60.0});
    }
};

} // namespace

int main()
{
    Scene scene;
    // The count is divided by 100 * 10 = 1,000 parts, so the limit of 800 allows 800,000
    // instructions a frame.
    return Bench::countInstructions({"clips", "instructions a part", 800}, CLIP_COUNT * PARTS_PER_CLIP,
                                    [&] { scene.frame(); });
}
