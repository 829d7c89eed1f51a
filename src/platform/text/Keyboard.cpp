/*
 * Forwards characters and keys to the focused text input, and opens or closes the keyboard when
 * the focus moves.
 */
#include "text/Keyboard.h"

bool Keyboard::type(std::string_view characters)
{
    if (!_focusedInput)
        return false;
    _focusedInput->type(characters);
    return true;
}

bool Keyboard::press(TextKey key, bool isShiftHeld)
{
    if (!_focusedInput)
        return false;
    _focusedInput->press(key, isShiftHeld);
    return true;
}

void Keyboard::setFocus(TextInput* input)
{
    TextInput* before = _focusedInput.get();
    if (input == before)
        return;
    // Set before `onFocusLost` is called, so that a focus change made in there is kept and ends
    // this call.
    _focusedInput = input;
    if (before)
        before->onFocusLost();
    if (_focusedInput.get() != input) // a listener has moved the focus again
        return;
    if (!input)
        return close();
    open(input->transformedBounds(input->matrixTo(nullptr)));
    input->onFocusGained();
}
