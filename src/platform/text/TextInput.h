#pragma once

#include "display/Container.h"
#include "touch/Touch.h"

class Quad;
class TextField;

/// Keys that are no characters.
enum class TextKey { LEFT, RIGHT, HOME, END, BACKSPACE, DELETE, ENTER, ESCAPE, SELECT_ALL };

struct TextInputEvent {
    static constexpr EventType<TextInputEvent> CHANGE{"change"}; // the player changed the text
    static constexpr EventType<TextInputEvent> FOCUS_IN{"focusIn"};
    static constexpr EventType<TextInputEvent> FOCUS_OUT{"focusOut"};
    static constexpr EventType<TextInputEvent> KEY{"key"}; // after the key has done its work here
    TextKey key = TextKey::ENTER;
};

/// One line that a player can write. A touch gives it the focus and puts the caret at the finger; a touch anywhere else
/// takes the focus away, and so do enter and escape. A text longer than the input scrolls with the caret.
class TextInput : public Container {
public:
    TextInput(double width, double height);
    ~TextInput() override;

    std::string text() const;
    /// Puts the caret at the end; sends no event.
    void setText(std::string_view text);

    /// What is shown while there is no text: in the input's own look, until it is changed here.
    TextField& prompt() { return *_prompt; }
    /// The look of the text.
    void setFont(std::string_view font);
    void setSize(double size);
    void setColor(Color color);

    bool hasFocus() const;
    void takeFocus();
    void leaveFocus();

    // What the keyboard says.

    void type(std::string_view characters);
    void press(TextKey key, bool isShiftHeld = false);

    std::string selectedText() const;

    void setWidth(double width) override;
    void setHeight(double height) override;
    Rect measure(const Matrix& space) const override;
    DisplayObject* hitTest(Point local) override;
    void dispose() override;

private:
    friend class Keyboard;

    double _width, _height;
    std::u32string _text;
    size_t _caret = 0;
    size_t _anchor = 0; // where the selection began; at the caret when nothing is selected
    Ref<TextField> _prompt, _field;
    Ref<Quad> _mark, _line; // behind what is selected; the caret

    void onFocusGained();
    void onFocusLost();
    void onTouch(const TouchEvent& event);
    void onStageTouch(const TouchEvent& event);
    void blink();
    void replaceSelection(std::u32string_view characters);
    void moveCaret(size_t to, bool isSelecting);
    void erase(TextKey key);
    void show();
};
