#include "display/DisplayObject.h"

#include "display/Container.h"
#include "display/Filter.h"
#include "display/Stage.h"

DisplayObject::DisplayObject() = default;

DisplayObject::~DisplayObject()
{
    if (_mask)
        _mask->_above = nullptr;
}

void DisplayObject::updateMatrix() const
{
    _isMatrixStale = false;
    double a = _scaleX, b = 0, c = 0, d = _scaleY;
    if (_skewX != 0 || _skewY != 0) {
        a = _scaleX * std::cos(_skewY), b = _scaleX * std::sin(_skewY);
        c = -_scaleY * std::sin(_skewX), d = _scaleY * std::cos(_skewX);
    }
    if (_rotation != 0) {
        const double sine = std::sin(_rotation), cosine = std::cos(_rotation);
        _matrix = {a * cosine - b * sine, a * sine + b * cosine, c * cosine - d * sine, c * sine + d * cosine};
    } else {
        _matrix = {a, b, c, d};
    }
    _matrix.tx = _x - _pivotX * _matrix.a - _pivotY * _matrix.c;
    _matrix.ty = _y - _pivotX * _matrix.b - _pivotY * _matrix.d;
}

/// Finds place, scale, turn and skew that give this matrix; the pivot stays.
void DisplayObject::setMatrix(const Matrix& matrix)
{
    const double skewX = std::atan2(-matrix.c, matrix.d), skewY = std::atan2(matrix.b, matrix.a);
    const bool isTurned = std::abs(skewX - skewY) < 1e-9;
    setScaleX(std::hypot(matrix.a, matrix.b));
    setScaleY(std::hypot(matrix.c, matrix.d));
    setRotation(isTurned ? skewX : 0);
    setSkewX(isTurned ? 0 : skewX);
    setSkewY(isTurned ? 0 : skewY);
    setPosition(matrix * Point{_pivotX, _pivotY});
}

Matrix DisplayObject::matrixTo(const DisplayObject* space) const
{
    Matrix up;
    for (const DisplayObject* at = this; at; at = at->_parent) {
        if (at == space)
            return up;
        up = at->matrix() * up;
    }
    return space ? space->matrixTo(nullptr).inverse() * up : up;
}

double DisplayObject::width() const
{
    return bounds().width;
}
double DisplayObject::height() const
{
    return bounds().height;
}

void DisplayObject::setWidth(double width)
{
    if (_scaleX == 0)
        setScaleX(1);
    const double unscaled = std::abs(this->width() / _scaleX);
    if (unscaled > 0)
        setScaleX(width / unscaled);
}

void DisplayObject::setHeight(double height)
{
    if (_scaleY == 0)
        setScaleY(1);
    const double unscaled = std::abs(this->height() / _scaleY);
    if (unscaled > 0)
        setScaleY(height / unscaled);
}

void DisplayObject::setAlpha(double alpha)
{
    if (alpha == _alpha || alpha != alpha)
        return;
    _alpha = alpha;
    _isMoved = true;
    tellAbove();
}

void DisplayObject::setVisible(bool isVisible)
{
    if (isVisible == _isVisible)
        return;
    _isVisible = isVisible;
    _isMoved = true;
    tellAbove();
}

void DisplayObject::setFilter(Ref<Filter> filter)
{
    _filter = std::move(filter);
    redrawAll();
}

void DisplayObject::setMask(Ref<DisplayObject> mask)
{
    if (mask == _mask)
        return;
    if (_mask)
        _mask->_above = _mask->_parent;
    _mask = std::move(mask);
    if (_mask)
        _mask->_above = this;
    redrawAll();
}

DisplayObject* DisplayObject::hitTest(Point local)
{
    if (!_isVisible || !_isTouchable || (_mask && !_mask->hitTest(_mask->matrix().inverse() * local)))
        return nullptr;
    return ownBounds().contains(local) ? this : nullptr;
}

DisplayObject* DisplayObject::parentAsObject() const
{
    return _parent;
}

const DisplayObject& DisplayObject::root() const
{
    const DisplayObject* top = this;
    while (top->_parent)
        top = top->_parent;
    return *top;
}

Stage* DisplayObject::stage() const
{
    return dynamic_cast<Stage*>(const_cast<DisplayObject*>(&root()));
}

bool DisplayObject::isInside(const DisplayObject& other) const
{
    for (const DisplayObject* at = this; at; at = at->_parent)
        if (at == &other)
            return true;
    return false;
}

void DisplayObject::removeFromParent()
{
    if (_parent)
        _parent->removeChild(*this);
}

void DisplayObject::markAbove()
{
    for (DisplayObject* at = _above; at && !at->_isChanged; at = at->_above)
        at->_isChanged = true;
}

void DisplayObject::dispose()
{
    const Ref<DisplayObject> kept = this; // its parent may be the last who holds it
    _isDisposed = true;
    endOwnership();
    removeFromParent();
    setFilter(nullptr);
    setMask(nullptr);
}
