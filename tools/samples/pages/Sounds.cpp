/*
 * Offers buttons for single sounds and plots how one piece of music gives way to another. The
 * buttons are made when the sound package has been loaded, while the music is started at once and
 * changed after a second. Meanwhile a timer calls drawLoudness(), which adds a mark for each piece
 * that is playing, so the page gradually fills with two curves.
 */
#include "GameSample.h"
#include "display/Quad.h"
#include "managers/SoundsManager.h"
#include "ui/Button.h"
#include "utils/LayoutManager.h"

namespace {

/// Shows buttons that play some sounds, and how the music fades from one piece to the next.
struct Sounds : GameSample {
    void showContent() override
    {
        sounds.loadSoundsPackage(*this, "assets/sounds/SoundsM", [this] { showButtons(); });
        sounds.loadSound(*this, "mapMusic", "assets/sounds/music/mapMusic1.mp3", 0.9);
        sounds.loadSound(*this, "gameMusic", "assets/sounds/music/gameMusic1.mp3", 0.6);
        // Both pieces are put into the music category before either is played.
        sounds.addCategory(SoundsManager::MUSIC_CATEGORY, {"mapMusic", "gameMusic"});
        sounds.playSound("mapMusic", 0, 0, 0);
        later(1, [this] {
            sounds.fadeSound("mapMusic");
            sounds.playSound("gameMusic", 0, 0, 0);
        });
        repeat(50ms, &Sounds::drawLoudness);
        label("volume over time: the map's music (red) fades, the level's (blue) begins", WIDTH / 2, 570);
    }

private:
    static constexpr double BASELINE_Y = 550, MAX_BAR_HEIGHT = 200;

    SoundsManager sounds;
    double _time = 0;

    void showButtons()
    {
        const char* ids[] = {"tileClick", "match", "matchGolden", "coinsGeneral", "useBombHelper",
                             "reward",    "kel1",  "unlockGate",  "openPanel",    "levelFailed"};
        int place = 0;
        for (const char* id : ids) {
            // The callback may keep the bare pointer, because the ids are string literals and
            // outlive the array.
            const Ref<Button> button = addChild(Button::createButton(
                picture("panels/okButton"), [this, id] { sounds.playSound(id); }, id,
                LayoutManager::askStyle("Styles.goButton")));
            button->sound = "";
            button->setScale(0.52);
            // Five buttons to a row: place 7 goes to (394, 120).
            button->setPosition(30 + place % 5 * 182, 30 + place / 5 * 90);
            ++place;
        }
    }
    void drawLoudness()
    {
        // Must match the 50 ms of the timer. Time is counted in ticks, not measured, so a change
        // to one without the other would stretch the curve.
        _time += 0.05;
        // Each tick moves 11 to the right, which leaves a gap of 3 between marks 8 wide. Past the
        // right margin nothing more is drawn, though the timer goes on.
        const double x = 40 + _time * 220;
        if (x > WIDTH - 40)
            return;
        // Volume 1 is drawn at y = 350 and volume 0.6 at y = 430.
        for (const auto& [id, color] : {std::pair("mapMusic", 0xD6453D), std::pair("gameMusic", 0x2B7BBB)})
            if (sounds.isPlaying(id))
                addChild(make<Quad>(8, 8, color))->setPosition(x, BASELINE_Y - sounds.getVolume(id) * MAX_BAR_HEIGHT);
    }
};

const Sample::Page page("sounds", "Sounds and music", make<Sounds>, 4);

} // namespace
