#pragma once

#include "display/Container.h"
#include "touch/Touch.h"

class Quad;
class TextField;

/// Keys of a text input that don't write a character.
enum class TextKey { LEFT, RIGHT, HOME, END, BACKSPACE, DELETE, ENTER, ESCAPE, SELECT_ALL };

struct TextInputEvent {
    static constexpr EventType<TextInputEvent> CHANGE{"change"}; // the player changed the text
    static constexpr EventType<TextInputEvent> FOCUS_IN{"focusIn"};
    static constexpr EventType<TextInputEvent> FOCUS_OUT{"focusOut"};
    static constexpr EventType<TextInputEvent> KEY{"key"}; // sent after the input has handled the key
    TextKey key = TextKey::ENTER;
};

/// A text field of one line that the player can edit. A touch gives it the focus and sets the caret. It loses the focus
/// by a touch outside, Enter or Escape. Long texts scroll with the caret.
class TextInput : public Container {
public:
    TextInput(double width, double height);
    ~TextInput() override;

    std::string text() const;
    /// Moves the caret to the end. Does not send `CHANGE`.
    void setText(std::string_view text);

    /// The text that is shown while the input is empty. It has the same font, size and colour, unless they are changed
    /// here.
    TextField& placeholder() { return *_placeholder; }
    // The setters of the font, size and colour also change the placeholder.
    void setFont(std::string_view font);
    void setSize(double size);
    void setColor(Color color);

    bool hasFocus() const;
    void takeFocus();
    void clearFocus();

    void type(std::string_view characters);
    void press(TextKey key, bool isShiftHeld = false);

    std::string selectedText() const;

    void setWidth(double width) override;
    void setHeight(double height) override;
    Rect transformedBounds(const Matrix& space) const override;
    DisplayObject* hitTest(Point local) override;
    void dispose() override;

private:
    friend class Keyboard;

    double _width, _height;
    std::u32string _text;
    size_t _caretIndex = 0;
    size_t _selectionStart = 0; // the other end of the selection; equal to `_caretIndex` if nothing is selected
    Ref<TextField> _placeholder, _field;
    Ref<Quad> _selectionMark, _caretLine; // the background of the selected text; the caret

    void onFocusGained();
    void onFocusLost();
    void onTouch(const TouchEvent& event);
    void onStageTouch(const TouchEvent& event);
    void blinkCaret();
    void replaceSelection(std::u32string_view characters);
    void moveCaret(size_t to, bool isSelecting);
    void erase(TextKey key);
    void updateView();
};
