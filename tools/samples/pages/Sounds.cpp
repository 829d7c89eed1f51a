#include "GameSample.h"
#include "display/Quad.h"
#include "managers/SoundsManager.h"
#include "utils/DisplayUtil.h"

namespace {

constexpr double LEFT = 230, LONG = 700, HIGH = 105, GAP = 30, SECONDS = 6, STEP = 0.04;
constexpr Color INK = 0x4B2147, PAPER = 0xFFFBF0, SEA = 0x4FC0C0;

/// Four sounds over six seconds: how loud each is, and how far it has come. A tap plays them again.
struct Sounds : GameSample {
    void showContent() override
    {
        for (size_t i = 0; i < std::size(LINES); ++i) {
            addChild(make<Quad>(LONG, HIGH, PAPER))->setPosition(LEFT, top(i));
            label(LINES[i].id, LEFT / 2, top(i) + 20);
            label(LINES[i].what, LEFT / 2, top(i) + 50);
        }
        addChild(_curves);
        label("columns: volume     dots: position", LEFT + LONG / 2, 570);
        DisplayUtil::addTouchAction(*this, {.onRelease = [this](Point) { begin(); }});

        for (const char* id : {"mapMusic1", "gameMusic1"})
            sounds.loadSound(id, "/assets/sounds/music/" + std::string(id) + ".mp3", 0.8, true);
        sounds.loadSoundsPackage("/assets/sounds/SoundsM", [this] { begin(); });
    }

private:
    struct Line {
        const char* id;
        const char* what;
        double longest; // milliseconds that fill the height
    };
    static constexpr Line LINES[] = {{"mapMusic1", "fades away", 6000},
                                     {"gameMusic1", "is muted", 6000},
                                     {"levelComplete1", "pauses", 6000},
                                     {"plantGrow", "0.5 s, three times", 500}};

    SoundsManager sounds;
    Ref<Container> _curves = make<Container>();
    Timer _drawing;

    static double top(size_t line) { return 20 + static_cast<double>(line) * (HIGH + GAP); }

    void begin()
    {
        if (_drawing.isRunning())
            return;
        while (_curves->childCount() > 0)
            _curves->childAt(0)->dispose();
        sounds.stopAllSounds();
        sounds.playSound("mapMusic1", 0.9, 0, 0);
        later(0.5, [this] { sounds.playSound("levelComplete1", 0.5); });
        later(1, [this] { sounds.playSoundRange("plantGrow", 0.7, 0, 500, 3); });
        later(2, [this] { sounds.fadeSound("mapMusic1"); });
        later(2, [this] { sounds.playSound("gameMusic1", 0.6, 0, 0); });
        later(2.5, [this] { sounds.pauseSound("levelComplete1"); });
        later(3.5, [this] { sounds.resumeSound("levelComplete1"); });
        later(4, [this] { sounds.muteSound(true, "gameMusic1"); });
        later(4.7, [this] { sounds.muteSound(false, "gameMusic1"); });
        later(SECONDS, [this] { sounds.fadeAllSound(); });
        _drawing = repeat(40ms, &Sounds::draw);
        _drawing.setLimit(static_cast<int>(SECONDS / STEP));
    }
    void draw()
    {
        constexpr double WIDE = STEP / SECONDS * LONG;
        const double x = LEFT + (_drawing.count() - 1) * WIDE;
        for (size_t i = 0; i < std::size(LINES); ++i) {
            const auto& [id, what, longest] = LINES[i];
            if (!sounds.isPlaying(id))
                continue;
            const double volume = sounds.getVolume(id) * HIGH;
            const double position = sounds.getPosition(id) / longest * (HIGH - 3);
            if (volume > 0)
                _curves->addChild(make<Quad>(WIDE, volume, SEA))->setPosition(x, top(i) + HIGH - volume);
            _curves->addChild(make<Quad>(3, 3, INK))->setPosition(x, top(i) + HIGH - 3 - position);
        }
    }
};

const Sample::Page page("sounds", "Volume and position of what plays", make<Sounds>, 7);

} // namespace
