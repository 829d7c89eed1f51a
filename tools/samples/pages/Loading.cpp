/*
 * Loads a list of pictures while a bar follows the progress, and logs progress, errors and
 * completion as lines with the time since the start. All three callbacks end in report(), which
 * counts the lines to place them.
 */
#include "GameSample.h"
#include "time/Clock.h"
#include "ui/LinearProgress.h"

namespace {

/// Shows the progress that is reported while the game's pictures are loaded.
struct Loading : GameSample {
    Loading() : GameSample({"startup.png", "startup.xml"}) {}
    void showContent() override
    {
        const Ref<LinearProgress> bar =
            addChild(make<LinearProgress>(picture("loadingBar"), picture("loadingMeter"), Point{16, 16}));
        bar->setPosition((WIDTH - bar->bar().width()) / 2, 60);
        // Taken before loading starts, because the reports subtract it.
        _begin = Clock::current().now();
        const std::vector<std::string> paths = {"/assets/graphics/mobile/game.png", "/assets/graphics/mobile/game.xml",
                                                "/assets/graphics/apple_btn.png", "/assets/graphics/fb_logo.png",
                                                "/assets/not there.png"};
        assets.loadAssets(
            *this, paths, [this] { report("all is here"); },
            [this, bar](double part) {
                // The callback holds its own reference to the bar, since it runs after
                // showContent() has returned.
                bar->setValue(part);
                // The cast cuts off decimals, so 0.999 is reported as 99 %.
                report(std::to_string(static_cast<int>(part * 100)) + " %");
            },
            [this](const AssetError& error) { report("\"" + error.name + "\" could not be loaded"); });
    }

private:
    int64_t _begin = 0;
    int _lines = 0;

    void report(const std::string& text)
    {
        // Reports after the sixteenth are dropped; the last one shown is at y = 160 + 28 * 15 =
        // 580.
        if (_lines < 16)
            label(std::to_string(Clock::current().now() - _begin) + " ms: " + text, WIDTH / 2, 160 + 28 * _lines++);
    }
};

const Sample::Page page("loading", "Loading pictures", make<Loading>, 2);

} // namespace
