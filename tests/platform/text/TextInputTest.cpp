/*
 * Checks a text input from the touch or key to the text, its events and its pixels. The fixture
 * puts one input on the stage and records its events in a string, while a simulated device
 * keyboard notes whether it is open. An input needs the focus, from tap() or takeFocus(), before
 * typed text can reach it.
 */
#include "display/Quad.h"
#include "platform/text/TextTest.h"
#include "text/Keyboard.h"
#include "touch/Touches.h"

namespace {

class TextInputTest : public TextTest, public Owner {
protected:
    struct DeviceKeyboard : Keyboard {
        bool isOpen = false;
        void open(const Rect&) override { isOpen = true; }
        void close() override { isOpen = false; }
    };
    DeviceKeyboard keyboard;
    Touches touches{*stage};
    Ref<TextInput> input = stage->addChild(make<TextInput>(60, 20));
    // Each event adds a word and a space, so the string shows both the order and the number of
    // events.
    std::string events;

    TextInputTest()
    {
        input->setFont("Plain");
        input->setSize(12);
        listen(*input, TextInputEvent::FOCUS_IN, &TextInputTest::onFocusIn);
        listen(*input, TextInputEvent::FOCUS_OUT, &TextInputTest::onFocusOut);
        listen(*input, TextInputEvent::CHANGE, &TextInputTest::onChange);
    }
    void onFocusIn() { events += "in "; }
    void onFocusOut() { events += "out "; }
    void onChange() { events += "\"" + input->text() + "\" "; }

    // The update between begin and end delivers them in separate frames, as with a real finger.
    void tap(Point place)
    {
        touches.begin(1, place);
        touches.update();
        touches.end(1, place);
        touches.update();
    }
};

TEST_F(TextInputTest, edits_text_with_the_keyboard)
{
    // Without a focused input nobody takes the text, which type() reports with false.
    EXPECT_FALSE(keyboard.type("lost"));
    tap({5, 10});
    EXPECT_TRUE(keyboard.isOpen);
    keyboard.type("Zoé");
    // One press must remove the whole é, although it takes more than one byte in UTF-8.
    keyboard.press(TextKey::BACKSPACE);
    keyboard.press(TextKey::HOME);
    // The line break is dropped, and the rest goes in front of "Zo".
    keyboard.type("\n-");
    keyboard.press(TextKey::ENTER);
    EXPECT_FALSE(keyboard.isOpen);
    EXPECT_EQ(events, "in \"Zoé\" \"Zo\" \"-Zo\" out ");
}

TEST_F(TextInputTest, typing_replaces_the_selection)
{
    input->setText("one two");
    input->takeFocus();
    // The caret stands at the end after takeFocus(), so three steps to the left with `true` select
    // "two".
    for (int i = 0; i < 3; ++i)
        keyboard.press(TextKey::LEFT, true);
    EXPECT_EQ(input->selectedText(), "two");
    keyboard.type("three");
    EXPECT_EQ(input->text(), "one three");
    keyboard.press(TextKey::SELECT_ALL);
    keyboard.press(TextKey::DELETE);
    EXPECT_EQ(input->text(), "");
}

TEST_F(TextInputTest, loses_the_focus_after_a_touch_elsewhere_or_when_it_is_disposed)
{
    tap({5, 10});
    // The input is 20 units high, so y = 50 lies below it.
    tap({5, 50});
    EXPECT_FALSE(input->hasFocus());
    tap({5, 10});
    input->dispose();
    EXPECT_FALSE(keyboard.isOpen);
    EXPECT_FALSE(keyboard.type("a"));
}

TEST_F(TextInputTest, scrolls_a_long_text_to_the_caret)
{
    input->setText("IIIIIIIIIIIIIIIIIIIIIIIIIIIIIIII");
    input->takeFocus();
    show();
    const Pixels end = shown;
    EXPECT_LE(inkBounds().right(), 60);
    EXPECT_GE(inkBounds().right(), 58) << "the caret at the end must be visible";
    keyboard.press(TextKey::HOME);
    show();
    EXPECT_LE(inkBounds().x, 1);
    EXPECT_NE(shown.rgba, end.rgba);
    // The text now shows its beginning, so a tap in the middle of the 60 units must place the
    // caret after a handful of letters, neither at the start nor at the end.
    tap({30, 10});
    keyboard.type("-");
    const size_t place = input->text().find('-');
    EXPECT_GT(place, 4u);
    EXPECT_LT(place, 12u);
}

} // namespace
