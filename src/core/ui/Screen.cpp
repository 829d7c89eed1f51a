/*
 * Gives each showing of a screen its own lifetime, which `hide` swaps back for the object's.
 */
#include "ui/Screen.h"

void Screen::show(const InitObject& initObj)
{
    this->initObj = initObj;
    if (!std::exchange(_isShown, true))
        _lifetimeUntilDestroyed = replaceLifetime(Lifetime::begin());
}

void Screen::hide()
{
    if (!std::exchange(_isShown, false))
        return;
    removeCallbacks();
    replaceLifetime(std::exchange(_lifetimeUntilDestroyed, {}));
    // A copy, since disposing a child may change `children()` during the loop.
    for (const Ref<DisplayObject>& child : std::vector(children()))
        child->dispose();
}

void Screen::dispose()
{
    Screen::hide();
    Container::dispose();
}
