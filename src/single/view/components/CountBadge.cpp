#include "view/components/CountBadge.h"

#include "managers/AssetsManager.h"

#include <algorithm>

namespace {

constexpr Rect GRID{24, 0, 1, 52}; // the circle's middle

} // namespace

CountBadge::CountBadge(const std::string& picture)
    : _circle(addChild(make<NineSlice>(AssetsManager::current().getTexture(picture), GRID))),
      _number(addChild(make<TextField>(_circle->width(), _circle->height())))
{
    setTouchable(false);
    _circle->name = "circle";
    _number->name = "number";
}

double CountBadge::circleWidth() const
{
    return _circle->texture()->width();
}

void CountBadge::setNumber(int number)
{
    const std::string text = std::to_string(number);
    if (text == _number->text())
        return;
    _number->setText(text);
    layOut();
}

void CountBadge::place(Point circle, const TextStyle& number)
{
    _place = circle;
    _style = number;
    layOut();
}

void CountBadge::layOut()
{
    if (_style.width == 0) // nobody has said where
        return;
    constexpr double RIM = 10;       // and the shadow, on each side
    constexpr int ROOM_ENOUGH = 500; // for any number
    TextStyle style = _style;
    style.width = ROOM_ENOUGH;
    style.applyTo(*_number);
    const double more = std::max(0.0, _number->textBounds().width + 2 * RIM - circleWidth());
    style.x = _style.x - static_cast<int>(more);
    style.width = _style.width + static_cast<int>(more);
    style.applyTo(*_number);
    _circle->setPosition(_place.x - more, _place.y);
    _circle->setWidth(circleWidth() + more);
}
