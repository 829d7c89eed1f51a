#pragma once

#include "base/Owner.h"
#include "base/Ref.h"
#include "display/Geometry.h"
#include "event/EventSender.h"

#include <cstdint>
#include <string>

class Container;
class Filter;
class Painter;
class Stage;

/// What a display object is told about its place in the tree.
struct DisplayEvent {
    static constexpr EventType<DisplayEvent> ADDED_TO_STAGE{"addedToStage"};
    static constexpr EventType<DisplayEvent> REMOVED_FROM_STAGE{"removedFromStage"};
};

/// Everything that can lie on the screen. Its parent holds it; it has a place, size and turn in the parent's space.
///
/// Angles are in radians, clockwise. A value that is not a number is ignored. `dispose` ends everything that was
/// registered with the object and takes it off the screen; from then on it can still be asked and does nothing. It
/// stays in memory until the turn of the main loop ends.
class DisplayObject : public Counted, public Owner, public EventSender {
public:
    ~DisplayObject() override;

    // Place and shape. The pivot is the point of the object that lies at x, y and about which it turns and grows.

    double x() const { return _x; }
    double y() const { return _y; }
    Point position() const { return {_x, _y}; }
    double pivotX() const { return _pivotX; }
    double pivotY() const { return _pivotY; }
    double scaleX() const { return _scaleX; }
    double scaleY() const { return _scaleY; }
    double rotation() const { return _rotation; }
    double skewX() const { return _skewX; }
    double skewY() const { return _skewY; }

    void setX(double x) { set(_x, x); }
    void setY(double y) { set(_y, y); }
    void setPosition(double x, double y)
    {
        const bool isXNew = assign(_x, x), isYNew = assign(_y, y);
        if (isXNew || isYNew)
            markMoved();
    }
    void setPosition(Point place) { setPosition(place.x, place.y); }
    void setPivotX(double x) { set(_pivotX, x); }
    void setPivotY(double y) { set(_pivotY, y); }
    void setPivot(double x, double y) { set(_pivotX, x), set(_pivotY, y); }
    void setScaleX(double scale) { stretch(_scaleX, scale); }
    void setScaleY(double scale) { stretch(_scaleY, scale); }
    void setScale(double scale) { setScaleX(scale), setScaleY(scale); }
    void setRotation(double angle) { set(_rotation, angle); }
    void setSkewX(double angle) { set(_skewX, angle), _isSkewed = _skewX != 0 || _skewY != 0; }
    void setSkewY(double angle) { set(_skewY, angle), _isSkewed = _skewX != 0 || _skewY != 0; }

    /// The size of the bounds in the parent. Writing it changes the scale; an object of size 0 stays as it is.
    /// Texts and stretched pictures take a written size as their real size instead.
    virtual double width() const;
    virtual double height() const;
    virtual void setWidth(double width);
    virtual void setHeight(double height);

    /// From this object's space to its parent's.
    const Matrix& matrix() const
    {
        if (_isMatrixStale)
            updateMatrix();
        return _matrix;
    }
    void setMatrix(const Matrix& matrix);

    /// From this object's space to that of any other in the same tree; to the root of its tree when none is named.
    Matrix matrixTo(const DisplayObject* space) const;
    Point toGlobal(Point local) const { return matrixTo(nullptr) * local; }
    Point fromGlobal(Point global) const { return matrixTo(nullptr).inverse() * global; }

    /// The upright rectangle around it in its parent, in its own space, in the space of any other object.
    Rect bounds() const { return measure(matrix()); }
    Rect ownBounds() const { return measure({}); }
    Rect bounds(const DisplayObject& space) const { return measure(matrixTo(&space)); }
    /// The smallest upright rectangle around what it shows, seen through a matrix.
    virtual Rect measure(const Matrix& space) const = 0;

    // Look.

    double alpha() const { return _alpha; }
    void setAlpha(double alpha)
    {
        if (alpha == _alpha || alpha != alpha)
            return;
        const bool wasClear = _alpha == 0;
        _alpha = std::clamp(alpha, 0.0, 1.0);
        showOrHide();
        if (wasClear || _alpha == 0)
            renew();
    }
    bool isVisible() const { return _isVisible; }
    void setVisible(bool isVisible);

    /// One filter at a time: colours, shadow, glow or blur of the whole object.
    const Ref<Filter>& filter() const { return _filter; }
    void setFilter(Ref<Filter> filter);

    /// Only what lies under the mask is seen and can be touched. The mask lies in this object's space.
    const Ref<DisplayObject>& mask() const { return _mask; }
    void setMask(Ref<DisplayObject> mask);

    // Touch.

    /// False lets touches through, for the object and all that is in it.
    bool isTouchable() const { return _isTouchable; }
    void setTouchable(bool isTouchable);

    /// Since when it has been what it is for whoever looks at it, in seconds of the clock: it or something that holds
    /// it came, went, was shown, hidden or locked then, or became something else.
    double newSince() const;
    /// It is something else from now on.
    void renew();

    /// The topmost object at a point of this object's space that takes a touch, or none.
    virtual DisplayObject* hitTest(Point local);

    // Place in the tree.

    std::string name;
    Container* parent() const { return _parent; }
    /// The topmost of its parents, or the object itself.
    const DisplayObject& root() const;
    /// The stage it stands on, or none.
    Stage* stage() const;
    bool isInside(const DisplayObject& other) const;
    void removeFromParent();

    /// Sends the event here, then on each parent up to the root.
    template <class E>
    void bubble(EventType<E> type, const E& event = {})
    {
        for (Ref<DisplayObject> at = this; at; at = at->parentAsObject())
            at->send(type, event);
    }

    virtual void dispose();
    bool isDisposed() const { return _isDisposed; }

protected:
    DisplayObject();

    /// Shows the object with its own space as the painter's; called only when something can be seen of it.
    virtual void draw(Painter& painter) = 0;
    /// To be called when `draw` would show something else than the last time.
    void redraw()
    {
        _isChanged = true;
        tellAbove();
    }
    /// To be called when all that is in the object would look different as well.
    void redrawAll()
    {
        _isMoved = true;
        redraw();
    }

private:
    friend class Container;
    friend class Filter;
    friend class Painter;

    double _x = 0, _y = 0, _pivotX = 0, _pivotY = 0, _scaleX = 1, _scaleY = 1, _rotation = 0, _skewX = 0, _skewY = 0;
    double _alpha = 1;
    double _newSince = 0;
    mutable Matrix _matrix;
    mutable bool _isMatrixStale = false;
    bool _isSkewed = false;
    // How a change reaches the painter: everything above a changed object is marked, so that the way down to it is
    // open; what is not marked is taken over from the last frame. See `Painter::child`.
    bool _isChanged = true; // what it shows, since it was last drawn; so is everything above it that is seen
    bool _isMoved = true;   // its place or look, since it was last drawn: all in it has to be drawn anew
    bool _isKept = false;   // its pieces are in the last frame
    bool _isVisible = true;
    bool _isTouchable = true;
    bool _isDisposed = false;
    uint32_t _keptFirst = 0; // its pieces in the last frame, counted from the first one of what is above it
    uint32_t _keptCount = 0;
    Container* _parent = nullptr;
    DisplayObject* _above = nullptr; // its parent, or the object whose mask it is
    Ref<Filter> _filter;
    Ref<DisplayObject> _mask;

    /// False when that changes nothing.
    static bool assign(double& property, double value)
    {
        if (value == property || !(std::abs(value) < 1e15)) // nor one beyond all sense
            return false;
        property = value;
        return true;
    }
    void set(double& property, double value)
    {
        if (assign(property, value))
            markMoved();
    }
    void markMoved()
    {
        _isMatrixStale = true;
        if (_isMoved) // then those above know it, or it is not seen
            return;
        _isMoved = true;
        tellAbove();
    }
    void stretch(double& side, double scale)
    {
        const bool wasFlat = side == 0;
        if (!assign(side, scale))
            return;
        _isMatrixStale = true, showOrHide();
        if (wasFlat || side == 0)
            renew();
    }
    void showOrHide()
    {
        _isMoved = true;
        tellAbove();
    }
    void tellAbove()
    {
        if (_above && !_above->_isChanged)
            markAbove();
    }
    void updateMatrix() const;
    void markAbove();
    void leaveFilter();
    DisplayObject* parentAsObject() const;
};
