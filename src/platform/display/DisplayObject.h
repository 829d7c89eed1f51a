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

/// Sent to a display object and all its descendants when it is added to the display stage or removed from it.
struct DisplayEvent {
    static constexpr EventType<DisplayEvent> ADDED_TO_STAGE{"addedToStage"};
    static constexpr EventType<DisplayEvent> REMOVED_FROM_STAGE{"removedFromStage"};
};

/// Base class of everything that can be drawn on the screen. Display objects form a tree. Position, scale and rotation
/// are relative to the parent.
///
/// Angles are in radians, clockwise. Setters ignore NaN. `dispose` removes the object from the screen and cancels all
/// its listeners, timers and other callbacks. The object stays in memory until the end of the frame, so that code that
/// is still running in it can finish.
class DisplayObject : public RefCounted, public Owner, public EventSender {
public:
    ~DisplayObject() override;

    // The pivot is the point in the object's own space that is placed at (x, y). The object rotates and scales around
    // it.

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
        const bool hasXChanged = assignIfChanged(_x, x), hasYChanged = assignIfChanged(_y, y);
        if (hasXChanged || hasYChanged)
            markMoved();
    }
    void setPosition(Point place) { setPosition(place.x, place.y); }
    void setPivotX(double x) { set(_pivotX, x); }
    void setPivotY(double y) { set(_pivotY, y); }
    void setPivot(double x, double y) { set(_pivotX, x), set(_pivotY, y); }
    void setScaleX(double scale) { changeScale(_scaleX, scale); }
    void setScaleY(double scale) { changeScale(_scaleY, scale); }
    void setScale(double scale) { setScaleX(scale), setScaleY(scale); }
    void setRotation(double angle) { set(_rotation, angle); }
    void setSkewX(double angle) { set(_skewX, angle), _isSkewed = _skewX != 0 || _skewY != 0; }
    void setSkewY(double angle) { set(_skewY, angle), _isSkewed = _skewX != 0 || _skewY != 0; }

    /// The size of the object's bounds in its parent's space. The setters change the scale; they do nothing if the size
    /// is 0. `TextField` and `NineSlice` override them to change their layout instead of the scale.
    virtual double width() const;
    virtual double height() const;
    virtual void setWidth(double width);
    virtual void setHeight(double height);

    /// Transforms from this object's space to its parent's.
    const Matrix& matrix() const
    {
        if (_isMatrixStale)
            updateMatrix();
        return _matrix;
    }
    void setMatrix(const Matrix& matrix);

    /// Returns the transformation from this object's space to that of another object in the same tree, or to the screen
    /// (the space that contains the root) if `space` is null.
    Matrix matrixTo(const DisplayObject* space) const;
    Point toGlobal(Point local) const { return matrixTo(nullptr) * local; }
    Point fromGlobal(Point global) const { return matrixTo(nullptr).inverse() * global; }

    // The smallest axis-aligned rectangle around the object: in its parent's space, in its own, or in another object's.
    Rect bounds() const { return transformedBounds(matrix()); }
    Rect localBounds() const { return transformedBounds({}); }
    Rect bounds(const DisplayObject& space) const { return transformedBounds(matrixTo(&space)); }
    /// Returns the smallest axis-aligned rectangle around the object's content after a transformation.
    virtual Rect transformedBounds(const Matrix& space) const = 0;

    double alpha() const { return _alpha; }
    void setAlpha(double alpha)
    {
        if (alpha == _alpha || alpha != alpha)
            return;
        const bool wasTransparent = _alpha == 0;
        _alpha = std::clamp(alpha, 0.0, 1.0);
        markVisibilityChanged();
        if (wasTransparent || _alpha == 0)
            ignoreEarlierPresses();
    }
    bool isVisible() const { return _isVisible; }
    void setVisible(bool isVisible);

    /// Changes the colours of the whole object, blurs it, or adds a shadow or glow. An object has at most one filter.
    const Ref<Filter>& filter() const { return _filter; }
    void setFilter(Ref<Filter> filter);

    /// Only the part of the object that the mask covers is visible and touchable. The mask's position is relative to
    /// this object.
    const Ref<DisplayObject>& mask() const { return _mask; }
    void setMask(Ref<DisplayObject> mask);

    /// If false, the object and its descendants ignore touches, which reach the objects behind them.
    bool isTouchable() const { return _isTouchable; }
    void setTouchable(bool isTouchable);

    /// The time in seconds at which the object or one of its parents was last added, removed, shown, hidden or made
    /// untouchable. Buttons ignore a press that began before: the player meant what was there until then.
    double earliestValidPressTime() const;
    /// Call this when the object gets another function, so that a press that has already begun does not trigger it.
    void ignoreEarlierPresses();

    /// Returns the topmost touchable object at a point, which is in this object's space, or null.
    virtual DisplayObject* hitTest(Point local);

    std::string name;
    Container* parent() const { return _parent; }
    /// The topmost parent, or the object itself if it has none.
    const DisplayObject& root() const;
    /// The display stage if the object is on one, otherwise null.
    Stage* stage() const;
    bool isDescendantOf(const DisplayObject& other) const;
    void removeFromParent();

    /// Sends the event to the listeners of this object, then to those of each parent up to the root.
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

    /// Draws the object. All coordinates are in its own space. Not called for invisible objects, nor if nothing has
    /// changed since the last frame.
    virtual void draw(Painter& painter) = 0;
    /// Call this when the result of `draw` has changed. Otherwise the object's quads of the last frame are used again.
    void redraw()
    {
        _isChanged = true;
        notifyParentsOfChange();
    }
    /// Call this when all descendants have to be drawn again, too.
    void redrawDescendants()
    {
        _mustRedrawDescendants = true;
        redraw();
    }

private:
    friend class Container;
    friend class Filter;
    friend class Painter;

    double _x = 0, _y = 0, _pivotX = 0, _pivotY = 0, _scaleX = 1, _scaleY = 1, _rotation = 0, _skewX = 0, _skewY = 0;
    double _alpha = 1;
    double _earliestValidPressTime = 0;
    mutable Matrix _matrix;
    mutable bool _isMatrixStale = false;
    bool _isSkewed = false;
    // `Painter::drawChild` only calls `draw` on changed objects and copies the quads of all others from the last frame.
    // To find a changed object it has to draw all its parents, so a change marks these, too.
    /// The content of the object or of a descendant has changed since it was last drawn.
    bool _isChanged = true;
    /// The object's position or appearance has changed since it was last drawn, so all descendants have to be drawn
    /// again.
    bool _mustRedrawDescendants = true;
    bool _isInLastFrame = false; // the last frame contains the object's quads
    bool _isVisible = true;
    bool _isTouchable = true;
    bool _isDisposed = false;
    uint32_t _firstQuadInLastFrame =
        0; // index of the object's first quad in the last frame, relative to its parent's first quad
    uint32_t _quadCountInLastFrame = 0;
    Container* _parent = nullptr;
    DisplayObject* _parentOrMaskOwner = nullptr;
    Ref<Filter> _filter;
    Ref<DisplayObject> _mask;

    /// Returns false if the value is the same or invalid.
    static bool assignIfChanged(double& property, double value)
    {
        if (value == property || !(std::abs(value) < 1e15)) // also rejects NaN and infinity
            return false;
        property = value;
        return true;
    }
    void set(double& property, double value)
    {
        if (assignIfChanged(property, value))
            markMoved();
    }
    void markMoved()
    {
        _isMatrixStale = true;
        if (_mustRedrawDescendants) // then the parents are marked already, or the object is invisible
            return;
        _mustRedrawDescendants = true;
        notifyParentsOfChange();
    }
    void changeScale(double& side, double scale)
    {
        const bool wasZero = side == 0;
        if (!assignIfChanged(side, scale))
            return;
        _isMatrixStale = true, markVisibilityChanged();
        if (wasZero || side == 0)
            ignoreEarlierPresses();
    }
    void markVisibilityChanged()
    {
        _mustRedrawDescendants = true;
        notifyParentsOfChange();
    }
    void notifyParentsOfChange()
    {
        if (_parentOrMaskOwner && !_parentOrMaskOwner->_isChanged)
            markParentsChanged();
    }
    void updateMatrix() const;
    void markParentsChanged();
    void detachFromFilter();
    DisplayObject* parentAsObject() const;
};
