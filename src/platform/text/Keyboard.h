#pragma once

#include "base/Current.h"
#include "display/Geometry.h"
#include "text/TextInput.h"

/// What a player types, on the device's keyboard or on one of keys. It goes to the text input that has the focus.
/// The application passes on what it hears and shows the device's keyboard while it is asked for.
class Keyboard : public Current<Keyboard> {
public:
    virtual ~Keyboard() = default;

    TextInput* focus() const { return _focus.get(); }

    /// Characters that were typed or pasted; false when no input takes them.
    bool type(std::string_view characters);
    bool press(TextKey key, bool isShiftHeld = false);

protected:
    /// An input got the focus; it lies at this place on the stage, which the keyboard must not cover.
    virtual void open(const Rect&) {}
    virtual void close() {}

private:
    friend class TextInput;
    Weak<TextInput> _focus;

    void setFocus(TextInput* input);
};
