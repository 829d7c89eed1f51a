/*
 * Holds what display objects have in common: placement, visibility, touch state, filter, mask and
 * the way up to the root. Position, scale, rotation, skew and pivot are the source of a matrix
 * that is computed on demand, and `setMatrix` goes the opposite way. Parent, mask and filter links
 * have a counterpart on the other side, so both ends must change together. Changes climb through
 * `_parentOrMaskOwner`, coordinates and touch times through `_parent`.
 */
#include "display/DisplayObject.h"

#include "display/Container.h"
#include "display/DisposedViews.h"
#include "display/Filter.h"
#include "display/Stage.h"
#include "time/Clock.h"

#include <numbers>

DisplayObject::DisplayObject() = default;

DisplayObject::~DisplayObject()
{
    // The mask may live on through other references and must not point to a destroyed owner.
    if (_mask)
        _mask->_parentOrMaskOwner = nullptr;
    detachFromFilter();
}

namespace {

struct Direction {
    double cosine;
    double sine;
};

/// Takes half the time of `std::sin` and `std::cos`. The error is at most 2e-11, and 0 for multiples of 90°, so that
/// these keep edges exactly horizontal and vertical.
inline Direction directionOf(double angle)
{
    constexpr double RIGHT_ANGLE = std::numbers::pi / 2;
    // Splits the angle into the nearest quarter turn and a rest of at most 45°, where the short
    // polynomial is accurate. For 100° this is 1 quarter and 10°, which gives {-sin 10°, cos 10°}.
    const long quarters = std::lrint(angle * (1 / RIGHT_ANGLE));
    const double r = angle - static_cast<double>(quarters) * RIGHT_ANGLE, q = r * r;
    const double sine =
        r * (1 + q * (-0.16666666663844 + q * (0.00833333187034 + q * (-0.000198400843764 + q * 2.724962008e-6))));
    // The cosine is positive within 45° of 0, so the root needs no sign.
    const double cosine = std::sqrt(1 - sine * sine);
    // The mask also works for negative turns: -1 & 3 is 3, so -90° gives {0, -1}.
    switch (quarters & 3) {
    case 0:
        return {cosine, sine};
    case 1:
        return {-sine, cosine};
    case 2:
        return {-cosine, -sine};
    default:
        return {sine, -cosine};
    }
}

} // namespace

void DisplayObject::updateMatrix() const
{
    _isMatrixStale = false;
    Direction across{1, 0}, down{1, 0}; // rotations of the object's x axis and y axis
    if (_isSkewed) {
        across = directionOf(_rotation + _skewY);
        down = directionOf(_rotation + _skewX);
    } else if (_rotation != 0) {
        across = down = directionOf(_rotation);
    }
    const double a = _scaleX * across.cosine, b = _scaleX * across.sine;
    const double c = -_scaleY * down.sine, d = _scaleY * down.cosine;
    // Moves the pivot to the position. With x = 100, pivot 10 and scale 2, the shift is 80, and
    // the local point 10 lands at 2 * 10 + 80 = 100.
    _matrix = {a, b, c, d, _x - _pivotX * a - _pivotY * c, _y - _pivotX * b - _pivotY * d};
}

/// Sets position, scale, rotation and skew so that they result in this matrix. The pivot stays the same.
void DisplayObject::setMatrix(const Matrix& matrix)
{
    const bool isUpright = matrix.b == 0 && matrix.c == 0 && matrix.a > 0 && matrix.d > 0; // the usual case
    const double skewX = isUpright ? 0 : std::atan2(-matrix.c, matrix.d);
    const double skewY = isUpright ? 0 : std::atan2(matrix.b, matrix.a);
    // Equal skews of both axes are a plain rotation. Otherwise the rotation is 0 and the skews
    // carry everything, including mirroring: a = -1 and d = 1 result in positive scales and a
    // `skewY` of 180°.
    const bool isTurned = std::abs(skewX - skewY) < 1e-9;
    setScaleX(isUpright ? matrix.a : std::hypot(matrix.a, matrix.b));
    setScaleY(isUpright ? matrix.d : std::hypot(matrix.c, matrix.d));
    setRotation(isTurned ? skewX : 0);
    setSkewX(isTurned ? 0 : skewX);
    setSkewY(isTurned ? 0 : skewY);
    setPosition(matrix * Point{_pivotX, _pivotY});
}

Matrix DisplayObject::matrixTo(const DisplayObject* space) const
{
    Matrix up;
    // If `space` is this object or an ancestor, the product up to it is the answer. Otherwise the
    // way leads up to the root and back down by the inverse of the other object's matrix, which
    // assumes that both share a root. Null gives the matrix including the root's own.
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
    // At scale 0 the size of the content cannot be measured, and the division below would fail.
    if (_scaleX == 0)
        setScaleX(1);
    // Divides the current scale out: 50 wide at scale 0.5 means 100 unscaled, so a width of 200
    // sets scale 2. Because of the absolute value, a positive width also ends mirroring. Content
    // without a size keeps its scale.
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

void DisplayObject::setVisible(bool isVisible)
{
    if (isVisible == _isVisible)
        return;
    _isVisible = isVisible;
    markVisibilityChanged();
    ignoreEarlierPresses();
}

/// Only calls `ignoreEarlierPresses` when touches are switched off: an object that is touchable again has the same
/// function as before.
void DisplayObject::setTouchable(bool isTouchable)
{
    if (std::exchange(_isTouchable, isTouchable) && !isTouchable)
        ignoreEarlierPresses();
}

double DisplayObject::earliestValidPressTime() const
{
    // A press must be later than the last change of the object and of its ancestors: with 3
    // seconds here and 5 at the parent, the result is 5.
    double since = _earliestValidPressTime;
    for (const DisplayObject* at = _parent; at; at = at->_parent)
        since = std::max(since, at->_earliestValidPressTime);
    return since;
}

void DisplayObject::ignoreEarlierPresses()
{
    if (Clock::exists())
        _earliestValidPressTime = Clock::current().seconds();
}

void DisplayObject::setFilter(Ref<Filter> filter)
{
    if (filter == _filter)
        return;
    // The old filter must be told before `_filter` is replaced, so that it can drop what it keeps
    // for this object.
    detachFromFilter();
    _filter = std::move(filter);
    if (_filter)
        _filter->_filteredObjects.push_back(this);
    redrawDescendants();
}

void DisplayObject::detachFromFilter()
{
    // Leaves `_filter` set, since `setFilter` overwrites it next and the destructor releases it.
    if (!_filter)
        return;
    std::erase(_filter->_filteredObjects, this);
    _filter->onRemovedFrom(*this);
}

void DisplayObject::setMask(Ref<DisplayObject> mask)
{
    if (mask == _mask)
        return;
    // The former mask may also be a child of some container, so its changes are reported to that
    // parent again.
    if (_mask)
        _mask->_parentOrMaskOwner = _mask->_parent;
    _mask = std::move(mask);
    if (_mask)
        _mask->_parentOrMaskOwner = this;
    redrawDescendants();
}

DisplayObject* DisplayObject::hitTest(Point local)
{
    // The mask's matrix leads into this object's space, so its inverse takes the point into the
    // mask's own space.
    if (!_isVisible || !_isTouchable || (_mask && !_mask->hitTest(_mask->matrix().inverse() * local)))
        return nullptr;
    return localBounds().contains(local) ? this : nullptr;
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
    // Null if the topmost object is not a stage, which means that this object is not displayed.
    return dynamic_cast<Stage*>(const_cast<DisplayObject*>(&root()));
}

bool DisplayObject::isDescendantOf(const DisplayObject& other) const
{
    // Starts at the object itself, so an object counts as its own descendant. `Container::insert`
    // relies on that.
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

void DisplayObject::markParentsChanged()
{
    // Stops at the first marked object and relies on those above it being marked already.
    // Following mask owners lets a change inside a mask reach the object that it cuts.
    for (DisplayObject* at = _parentOrMaskOwner; at && !at->_isChanged; at = at->_parentOrMaskOwner)
        at->_isChanged = true;
}

void DisplayObject::dispose()
{
    // Only the first call hands the object to `DisposedViews`, however often it is disposed.
    if (!std::exchange(_isDisposed, true) && DisposedViews::exists())
        DisposedViews::current().keep(*this);
    removeCallbacks();
    setFilter(nullptr);
    setMask(nullptr);
    removeFromParent(); // last, because this may release the last reference outside of `DisposedViews`
}
