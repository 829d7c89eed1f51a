/*
 * Places linear bars, dials and a counting number on one page. Bars and dials come in pairs, a
 * plain one and an inverted one with the same value, so that they can be compared. They get their
 * values as initial values, while the number is queued and counts up over time.
 */
#include "GameSample.h"
#include "ui/CircularProgress.h"
#include "ui/LinearProgress.h"
#include "ui/TweenedTextField.h"
#include "utils/StringUtil.h"

namespace {

/// Shows progress bars and dials with different values, and a number that counts up.
struct Meters : GameSample {
    Meters() : GameSample({"game.png", "game.xml"}) {}
    void showContent() override
    {
        const double values[] = {0, 0.25, 0.6, 1};
        // Rows are 60 apart, at y = 40, 100, 160 and 220, with the inverted bar to the right.
        for (int i = 0; i < 4; ++i) {
            const Ref<LinearProgress> bar = addChild(
                make<LinearProgress>(picture("bars/gameProgressBar"), picture("bars/gameProgressMeter"), Point{3, 3}));
            bar->setInitialValue(values[i]);
            bar->setPosition(40, 40 + i * 60);
            const Ref<LinearProgress> inverted =
                addChild(make<LinearProgress>(picture("bars/gameProgressBar"), picture("bars/gameProgressMeter"),
                                              Point{3, 3}, false, LinearProgress::Axis::HORIZONTAL, true));
            inverted->setInitialValue(values[i]);
            inverted->setPosition(500, 40 + i * 60);
        }
        for (int i = 0; i < 6; ++i) {
            // Odd dials are inverted. Two neighbours share a value: 0 and 1 show 0.3, 2 and 3 show
            // 0.5, 4 and 5 show 0.85.
            const Ref<CircularProgress> dial =
                addChild(make<CircularProgress>(picture("bars/lampProgressMeter"), i % 2 == 1));
            dial->setInitialValue(i < 2 ? 0.3 : i < 4 ? 0.5 : 0.85);
            dial->setScale(0.9);
            dial->setPosition(20 + i * 152, 300);
            label(i % 2 == 1 ? "inverted" : "a dial", 81 + i * 152, 440);
        }
        const Ref<TextField> number = label("", 480, 530);
        number->setSize(40);
        number->setHeight(60);
        // Kept in a member, as a local object would be destroyed at the end of this method, before
        // the two seconds of counting are over.
        _number =
            std::make_unique<TweenedTextField>(number, TweenedTextField::DurationMode::FIXED, 2,
                                               [](int64_t value) { return StringUtil::addDigitSeparators(value); });
        _number->setQueuedText(1234567);
    }

private:
    std::unique_ptr<TweenedTextField> _number;
};

const Sample::Page page("meters", "Meters", make<Meters>, 1.3);

} // namespace
