#include "view/components/Landing.h"

#include "controller/Context.h"
#include "events/ScreenEvent.h"

Landing::Landing(std::function<Point()> place) : _place(std::move(place))
{
    setTouchable(false);
    listen(Context::dispatcher(), ScreenEvent::RESIZE, &Landing::follow);
    follow();
}

void Landing::follow()
{
    setPosition(_place());
}
