#pragma once

#include "base/Current.h"
#include "display/Geometry.h"
#include "text/TextInput.h"

/// Passes keyboard input to the text input that has the focus. The application derives from this class to show the
/// device's on-screen keyboard.
class Keyboard : public Current<Keyboard> {
public:
    virtual ~Keyboard() = default;

    TextInput* focusedInput() const { return _focusedInput.get(); }

    /// Call this for typed or pasted characters. Returns false if no input has the focus.
    bool type(std::string_view characters);
    bool press(TextKey key, bool isShiftHeld = false);

protected:
    /// Called when an input gets the focus. The rectangle is its position on the display stage, which the keyboard must
    /// not cover.
    virtual void open(const Rect&) {}
    virtual void close() {}

private:
    friend class TextInput;
    Weak<TextInput> _focusedInput;

    void setFocus(TextInput* input);
};
