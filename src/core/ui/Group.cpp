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
    if (_layout != VERTICAL_LAYOUT)
        _horizontalGap = gap;
    if (_layout != HORIZONTAL_LAYOUT)
        _verticalGap = gap;
}

void Group::dispose()
{
    isUpdateBlocked = true;
    Container::dispose();
}

void Group::change(double& setting, double value)
{
    setting = value;
    layOut();
}

void Group::setLayout(const std::string& layout)
{
    assert(layout == VERTICAL_LAYOUT || layout == HORIZONTAL_LAYOUT || layout == TILE_LAYOUT);
    _layout = layout;
    for (const auto& child : children())
        child->setPosition(0, 0);
    layOut();
}

void Group::setRequestedRows(int rows)
{
    _fillsColumns = true;
    _perLine = rows;
    layOut();
}

void Group::setRequestedColumns(int columns)
{
    _fillsColumns = false;
    _perLine = columns;
    layOut();
}

void Group::invalidate()
{
    timer(0ms, &Group::layOut);
}

void Group::move(double x, double y)
{
    setPosition(MathUtil::round(x), MathUtil::round(y));
}

void Group::makeInversion()
{
    for (size_t i = 1; i < childCount(); ++i)
        moveChild(*childAt(i), 0);
}

void Group::makeParabolaAlign(double offset, double radius, double angle, double startAngle)
{
    const double middle = std::trunc(width() / 2 - offset);
    if (middle == 0)
        return;
    for (const auto& child : children()) {
        const double part = std::abs(middle - child->x()) / middle;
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

void Group::layOut()
{
    if (isUpdateBlocked)
        return;
    if (_layout == TILE_LAYOUT)
        return layOutGrid();
    layOutLine(_layout == VERTICAL_LAYOUT);
    std::vector<DisplayObject*> elements;
    for (const auto& child : children())
        elements.push_back(child.get());
    AlignUtil::multiAlign(elements, _align);
}

void Group::layOutLine(bool isVertical)
{
    double offset = 0;
    for (const auto& child : children()) {
        if (isVertical)
            child->setY(offset);
        else
            child->setX(offset);
        offset = std::trunc(offset + (isVertical ? heightOf(*child) + _verticalGap : widthOf(*child) + _horizontalGap));
    }
}

void Group::layOutGrid()
{
    double width = 0, height = 0;
    for (const auto& child : children()) {
        width = std::max(width, widthOf(*child));
        height = std::max(height, heightOf(*child));
    }
    for (size_t i = 0; i < childCount(); ++i) {
        const size_t line = _perLine > 0 ? i / static_cast<size_t>(_perLine) : 0;
        const size_t place = _perLine > 0 ? i % static_cast<size_t>(_perLine) : i;
        const double column = static_cast<double>(_fillsColumns ? line : place);
        const double row = static_cast<double>(_fillsColumns ? place : line);
        childAt(i)->setPosition(std::trunc(column * (width + _horizontalGap)),
                                std::trunc(row * (height + _verticalGap)));
    }
    if (!_fillsColumns && _align == AlignUtil::ALIGN_CENTER && _perLine > 0)
        centerShortRows();
}

void Group::centerShortRows()
{
    std::map<size_t, double> widths; // the width of each row
    const auto perLine = static_cast<size_t>(_perLine);
    for (size_t i = 0; i < childCount(); ++i)
        widths[i / perLine] = std::max(widths[i / perLine], childAt(i)->x() + widthOf(*childAt(i)));
    for (size_t i = perLine; i < childCount(); ++i)
        childAt(i)->setX(childAt(i)->x() + std::max(0.0, std::trunc((widths[0] - widths[i / perLine]) / 2)));
}
