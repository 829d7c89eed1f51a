#include "text/Keyboard.h"

bool Keyboard::type(std::string_view characters)
{
    if (!_focus)
        return false;
    _focus->type(characters);
    return true;
}

bool Keyboard::press(TextKey key, bool isShiftHeld)
{
    if (!_focus)
        return false;
    _focus->press(key, isShiftHeld);
    return true;
}

void Keyboard::setFocus(TextInput* input)
{
    TextInput* before = _focus.get();
    if (input == before)
        return;
    _focus = input;
    if (before)
        before->onFocusLost();
    if (_focus.get() != input) // a listener has moved the focus again
        return;
    if (!input)
        return close();
    open(input->transformedBounds(input->matrixTo(nullptr)));
    input->onFocusGained();
}
