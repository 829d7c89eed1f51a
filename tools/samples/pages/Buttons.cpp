/*
 * Lays out eight buttons, each forced into one state, above three live ones that share a tap
 * counter. Plain buttons fill the first row and toggles the second. All of them go through `put`,
 * which scales and centers them.
 */
#include "GameSample.h"
#include "ui/Button.h"
#include "utils/LayoutManager.h"

namespace {

/// Shows each state of a button and of a toggle, and buttons to try.
struct Buttons : GameSample {
    void showContent() override
    {
        // The index is cast to `Button::State` below, so the names must keep the order of that
        // enum; another order would label the wrong states.
        const char* names[] = {"up",          "over",          "down",          "disabled",
                               "selected up", "selected over", "selected down", "selected disabled"};
        for (int i = 0; i < 8; ++i) {
            const bool isToggle = i >= 4;
            const Ref<Button> button =
                isToggle ? Button::createToggleButton(picture("panels/cancelButton"), picture("panels/okButton"), {},
                                                      "Sound", style("Styles.goButton"))
                         : Button::createButton(picture("panels/okButton"), {}, "Play", style("Styles.goButton"));
            // i = 5 lands in the second column and row, at x = 360 and y = 170.
            put(button, 122 + i % 4 * 238, 30 + i / 4 * 140);
            button->setSelected(isToggle);
            // Comes after `setSelected`, so that the forced state has the last word.
            button->changeState(static_cast<Button::State>(i));
            label(names[i], 122 + i % 4 * 238, 110 + i / 4 * 140);
        }
        const Ref<Button> go = Button::createButton(
            picture("panels/okButton"), [this] { count(); }, "Tap me", style("Styles.goButton"));
        go->addShadow();
        put(go, 200, 345);
        go->highlight(1000);
        const Ref<Button> gold = Button::createButton(
            picture("panels/purchaseButton"), [this] { count(); }, "150", style("Styles.goldButton"));
        Button::addIcon(*gold, picture("bars/coin"), "alignLeft-alignMiddle", Point{24, -6});
        put(gold, 500, 340);
        put(Button::createButton(picture("panels/closeButton"), [this] { count(); }), 760, 340);
        // `count` writes to this label, so it is created in the same call as the buttons.
        _count = label("0 taps", 480, 460);
    }

private:
    Ref<TextField> _count;
    int _taps = 0;

    static TextStyle style(const char* key)
    {
        // The change is made to a local copy, so other users of the style keep their own y.
        TextStyle style = LayoutManager::askStyle(key);
        style.y = -5; // centers the label on the upper face; the lower edge of the picture is the button's side
        return style;
    }
    void put(const Ref<Button>& button, double x, double y)
    {
        addChild(button);
        // The scale is set before the width is read, so that x is the middle of the button as
        // shown.
        button->setScale(0.6);
        button->setPosition(x - button->width() / 2, y);
    }
    void count() { _count->setText(std::to_string(++_taps) + " taps"); }
};

const Sample::Page page("buttons", "Buttons in all their states", make<Buttons>, 1.2);

} // namespace
