/*
 * Places children by their index, and works out the whole arrangement anew each time from sizes,
 * gaps and settings. A column or row sets one coordinate per child and leaves the other to
 * `AlignUtil`; a grid uses equal cells as large as the largest child. Setters and changes of the
 * children lead to `updateLayout`, which does nothing while `isUpdateBlocked` is true.
 */
#include "ui/Group.h"

#include "time/Timer.h"
#include "utils/MathUtil.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <map>

Group::Group(const std::string& layout, double gap, std::string_view align) : _align(align)
{
    setLayout(layout);
    // The gaps can be set directly, without another update, because there are no children yet.
    if (_layout != VERTICAL_LAYOUT)
        _horizontalGap = gap;
    if (_layout != HORIZONTAL_LAYOUT)
        _verticalGap = gap;
}

void Group::dispose()
{
    // Keeps `onChildrenChanged` from arranging the remaining children if some are removed during
    // disposal.
    isUpdateBlocked = true;
    Container::dispose();
}

void Group::setAndUpdateLayout(double& setting, double value)
{
    setting = value;
    updateLayout();
}

void Group::setLayout(const std::string& layout)
{
    assert(layout == VERTICAL_LAYOUT || layout == HORIZONTAL_LAYOUT || layout == TILE_LAYOUT);
    _layout = layout;
    // A line layout sets only one coordinate. Without this reset, a column turned into a row would
    // keep its old y values and run diagonally.
    for (const auto& child : children())
        child->setPosition(0, 0);
    updateLayout();
}

void Group::setRequestedRows(int rows)
{
    _fillsColumns = true;
    _childrenPerLine = rows;
    updateLayout();
}

void Group::setRequestedColumns(int columns)
{
    _fillsColumns = false;
    _childrenPerLine = columns;
    updateLayout();
}

void Group::invalidate()
{
    timer(0ms, &Group::updateLayout);
}

void Group::move(double x, double y)
{
    setPosition(MathUtil::round(x), MathUtil::round(y));
}

void Group::makeInversion()
{
    // Each step brings the next child to the front of the list: A B C becomes B A C, then C B A.
    for (size_t i = 1; i < childCount(); ++i)
        moveChild(*childAt(i), 0);
}

void Group::makeParabolaAlign(double offset, double radius, double angle, double startAngle)
{
    // The distance from the middle is measured as a part of `middle`: with a width of 300 and no
    // offset, a child at x 150 has part 0 and one at x 0 has part 1. If `middle` is 0, the
    // division is impossible and the children stay as they are.
    const double middle = std::trunc(width() / 2 - offset);
    if (middle == 0)
        return;
    for (const auto& child : children()) {
        const double part = std::abs(middle - child->x()) / middle;
        // Subtracting `radius` puts a child at y 0 where the sine is 1, so a `startAngle` of 90
        // leaves the middle of the row at 0.
        child->setY(radius * std::sin(MathUtil::degreesToRadians(startAngle + part * angle)) - radius);
    }
}

double Group::widthOf(const DisplayObject& child) const
{
    return _standardWidth == 0 ? child.width() : _standardWidth;
}

double Group::heightOf(const DisplayObject& child) const
{
    return _standardHeight == 0 ? child.height() : _standardHeight;
}

void Group::updateLayout()
{
    if (isUpdateBlocked)
        return;
    if (_layout == TILE_LAYOUT)
        return arrangeInGrid();
    arrangeInLine(_layout == VERTICAL_LAYOUT);
    std::vector<DisplayObject*> elements;
    for (const auto& child : children())
        elements.push_back(child.get());
    AlignUtil::multiAlign(elements, _align);
}

void Group::arrangeInLine(bool isVertical)
{
    double offset = 0;
    for (const auto& child : children()) {
        if (isVertical)
            child->setY(offset);
        else
            child->setX(offset);
        // The running offset itself is truncated, so positions stay whole: heights of 10.5 with a
        // gap of 2 give 0, 12 and 24.
        offset = std::trunc(offset + (isVertical ? heightOf(*child) + _verticalGap : widthOf(*child) + _horizontalGap));
    }
}

void Group::arrangeInGrid()
{
    double width = 0, height = 0;
    for (const auto& child : children()) {
        width = std::max(width, widthOf(*child));
        height = std::max(height, heightOf(*child));
    }
    for (size_t i = 0; i < childCount(); ++i) {
        const size_t line = _childrenPerLine > 0 ? i / static_cast<size_t>(_childrenPerLine) : 0;
        const size_t place = _childrenPerLine > 0 ? i % static_cast<size_t>(_childrenPerLine) : i;
        const double column = static_cast<double>(_fillsColumns ? line : place);
        const double row = static_cast<double>(_fillsColumns ? place : line);
        childAt(i)->setPosition(std::trunc(column * (width + _horizontalGap)),
                                std::trunc(row * (height + _verticalGap)));
    }
    if (!_fillsColumns && _align == AlignUtil::ALIGN_CENTER && _childrenPerLine > 0)
        centerShortRows();
}

void Group::centerShortRows()
{
    std::map<size_t, double> widths; // by the index of the row
    const auto perLine = static_cast<size_t>(_childrenPerLine);
    // The width of a row is the right edge of the child that reaches furthest. All widths are
    // known before the first child moves.
    for (size_t i = 0; i < childCount(); ++i)
        widths[i / perLine] = std::max(widths[i / perLine], childAt(i)->x() + widthOf(*childAt(i)));
    // The first row is the measure and stays in place. With cells of 50, a gap of 10 and 3 per
    // row, it is 170 wide, so a single child below moves by 60. A row wider than the first isn't
    // moved to the left.
    for (size_t i = perLine; i < childCount(); ++i)
        childAt(i)->setX(childAt(i)->x() + std::max(0.0, std::trunc((widths[0] - widths[i / perLine]) / 2)));
}
