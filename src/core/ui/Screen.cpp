#include "ui/Screen.h"

void Screen::show(const InitObject& initObj)
{
    this->initObj = initObj;
    if (!std::exchange(_isShow, true))
        _objectLifetime = replaceLifetime(Lifetime::begin());
}

void Screen::hide()
{
    if (!std::exchange(_isShow, false))
        return;
    removeCallbacks();
    replaceLifetime(std::exchange(_objectLifetime, {}));
    for (const Ref<DisplayObject>& child : std::vector(children()))
        child->dispose();
}

void Screen::dispose()
{
    Screen::hide();
    Container::dispose();
}
