/*
 * Keeps a number and its circle aligned while the number's length changes. Both setters end in the
 * same layout step, which starts from the stored original positions, so repeated changes do not
 * add up.
 */
#include "view/components/CountBadge.h"

#include "managers/AssetsManager.h"

#include <algorithm>

namespace {

constexpr Rect CIRCLE_STRETCH_AREA{24, 0, 1, 52}; // only the middle of the circle is stretched

} // namespace

CountBadge::CountBadge(const std::string& picture)
    : _circle(addChild(make<NineSlice>(AssetsManager::current().getTexture(picture), CIRCLE_STRETCH_AREA))),
      _txtNumber(addChild(make<TextField>(_circle->width(), _circle->height())))
{
    setTouchable(false);
    _circle->name = "circle";
    _txtNumber->name = "number";
}

double CountBadge::circleWidth() const
{
    return _circle->texture()->width();
}

void CountBadge::setNumber(int number)
{
    const std::string text = std::to_string(number);
    if (text == _txtNumber->text())
        return;
    _txtNumber->setText(text);
    updateLayout();
}

void CountBadge::setLayout(Point circle, const TextStyle& number)
{
    _circlePosition = circle;
    _numberStyle = number;
    updateLayout();
}

void CountBadge::updateLayout()
{
    if (_numberStyle.width == 0) // `setLayout` has not been called yet
        return;
    constexpr double CIRCLE_MARGIN = 10;  // the edge and shadow of the circle, on each side
    constexpr int MAX_NUMBER_WIDTH = 500; // wide enough for any number
    // The first pass uses a very wide field to measure the text without the limit of the circle;
    // the second one sets the final place.
    TextStyle style = _numberStyle;
    style.width = MAX_NUMBER_WIDTH;
    style.applyTo(*_txtNumber);
    // On a circle 52 wide, a text of 50 needs 50 + 20 - 52 = 18 more. Circle and number move 18 to
    // the left and get 18 wider, so their right edges stay in place. Short texts give 0.
    const double extraWidth = std::max(0.0, _txtNumber->textBounds().width + 2 * CIRCLE_MARGIN - circleWidth());
    style.x = _numberStyle.x - static_cast<int>(extraWidth);
    style.width = _numberStyle.width + static_cast<int>(extraWidth);
    style.applyTo(*_txtNumber);
    _circle->setPosition(_circlePosition.x - extraWidth, _circlePosition.y);
    _circle->setWidth(circleWidth() + extraWidth);
}
