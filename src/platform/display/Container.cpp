/*
 * Keeps an ordered list of children and passes drawing, bounds, touches and disposal on to them.
 * Adding and removing go through `insert` and `detach`, which keep the list and the children's
 * parent pointers in step before they send stage events, since listeners may change the tree
 * again. A flattened container draws its children into a texture once and then shows that texture
 * instead.
 */
#include "display/Container.h"

#include "display/Painter.h"
#include "display/Stage.h"
#include "display/Texture.h"
#include "gpu/Gpu.h"

Container::Container() = default;
Container::~Container()
{
    // Children can outlive the container through other references and would otherwise point to a
    // destroyed parent.
    for (const auto& child : _children)
        child->_parent = nullptr, child->_parentOrMaskOwner = nullptr;
}

void Container::insert(Ref<DisplayObject> child, size_t index)
{
    // `isDescendantOf` is also true for the object itself, so this refuses both adding a container
    // to itself and adding one of its ancestors, which would create a cycle.
    if (!child || isDescendantOf(*child) || isDisposed() || child->isDisposed())
        return;
    // A child that is already here only changes its place, without stage events.
    if (child->_parent == this) {
        moveChild(*child, index);
        return onChildrenChanged();
    }
    child->removeFromParent();
    // Limited only after the removal, because listeners called by it may have changed the number
    // of children.
    index = std::min(index, _children.size());
    _children.insert(_children.begin() + static_cast<ptrdiff_t>(index), child);
    child->_parent = this;
    child->_parentOrMaskOwner = this;
    child->_mustRedrawDescendants = true;
    child->ignoreEarlierPresses();
    redraw();
    if (stage())
        sendEventToTree(*child, DisplayEvent::ADDED_TO_STAGE);
    onChildrenChanged();
}

void Container::addChildKeepingPosition(DisplayObject& object)
{
    // Must be computed before `insert`, which cuts the link to the old parent. For example, an
    // object at x = 10 in a parent at 100 gets x = 80 in a container at 30, if both are in the
    // same unscaled space.
    const Matrix place = object.matrixTo(this);
    insert(&object, _children.size());
    object.setMatrix(place);
}

void Container::removeChild(DisplayObject& child)
{
    if (const auto index = indexOf(child))
        detach(*index);
}

void Container::removeChildren()
{
    // Checks the list again after each removal, so children added by listeners in the meantime are
    // removed as well.
    while (!_children.empty())
        detach(_children.size() - 1);
}

void Container::detach(size_t index)
{
    // Keeps the child alive until the events are sent, even if the list held the last reference.
    const Ref<DisplayObject> child = _children[index];
    const bool wasOnStage = stage() != nullptr;
    _children.erase(_children.begin() + static_cast<ptrdiff_t>(index));
    child->_parent = nullptr;
    child->_parentOrMaskOwner = nullptr;
    child->ignoreEarlierPresses();
    redraw();
    // Sent after the links are cut, so listeners already see the child without a parent.
    if (wasOnStage)
        sendEventToTree(*child, DisplayEvent::REMOVED_FROM_STAGE);
    onChildrenChanged();
}

/// Sends the event to the object and all its descendants. Iterates over copies, since listeners may change the tree.
void Container::sendEventToTree(DisplayObject& object, EventType<DisplayEvent> type)
{
    object.send(type);
    if (const auto* container = dynamic_cast<const Container*>(&object)) {
        const std::vector<Ref<DisplayObject>> children = container->_children;
        // Skips children that a listener has moved elsewhere since the copy was made.
        for (const auto& child : children)
            if (child->_parent == container)
                sendEventToTree(*child, type);
    }
}

void Container::moveToTop(DisplayObject& child)
{
    moveChild(child, _children.size());
}

void Container::moveChild(DisplayObject& child, size_t index)
{
    // The index counts the list without the child: moving A in A, B, C to index 1 gives B, A, C.
    // Does not call `onChildrenChanged`; `insert` does that itself.
    const auto from = indexOf(child);
    if (!from)
        return;
    // Holds a reference while the child is not in the list.
    const Ref<DisplayObject> moved = &child;
    _children.erase(_children.begin() + static_cast<ptrdiff_t>(*from));
    _children.insert(_children.begin() + static_cast<ptrdiff_t>(std::min(index, _children.size())), moved);
    redraw();
}

void Container::swapChildren(DisplayObject& one, DisplayObject& other)
{
    const auto a = indexOf(one), b = indexOf(other);
    if (!a || !b)
        return;
    std::swap(_children[*a], _children[*b]);
    redraw();
}

DisplayObject* Container::childAt(size_t index) const
{
    return index < _children.size() ? _children[index].get() : nullptr;
}

DisplayObject* Container::childByName(std::string_view name) const
{
    // Looks at direct children only; of several with the same name, the lowest one is returned.
    for (const auto& child : _children)
        if (child->name == name)
            return child.get();
    return nullptr;
}

std::optional<size_t> Container::indexOf(const DisplayObject& child) const
{
    if (child._parent != this)
        return {};
    for (size_t i = 0; i < _children.size(); ++i)
        if (_children[i] == &child)
            return i;
    return {};
}

void Container::setClip(std::optional<Rect> clip)
{
    if (clip == _clip)
        return;
    _clip = clip;
    redrawDescendants();
}

Rect Container::transformedBounds(const Matrix& space) const
{
    // Without any child of some size, the result is an empty rectangle at the container's origin.
    Rect all{space.tx, space.ty, 0, 0};
    bool isEmpty = true;
    for (const auto& child : _children) {
        const Rect one = child->transformedBounds(space * child->matrix());
        // An empty child must not stretch the bounds to its position. A line, with just one side
        // of 0, still counts.
        if (one.width == 0 && one.height == 0)
            continue;
        all = isEmpty ? one : unite(all, one);
        isEmpty = false;
    }
    return _clip && !isEmpty ? intersect(all, space.boundsOf(*_clip)) : all;
}

DisplayObject* Container::hitTest(Point local)
{
    if (!isVisible() || !isTouchable() || (_clip && !_clip->contains(local)))
        return nullptr;
    if (mask() && !mask()->hitTest(mask()->matrix().inverse() * local))
        return nullptr;
    // Goes from the topmost child down, so the one drawn last gets the touch. The container itself
    // is not returned, which lets touches pass through the gaps between children.
    for (size_t i = _children.size(); i-- > 0;) {
        const Matrix& matrix = _children[i]->matrix();
        if (matrix.determinant() == 0)
            continue; // invisible, because a scale is 0
        if (DisplayObject* hit = _children[i]->hitTest(matrix.inverse() * local))
            return hit;
    }
    return nullptr;
}

void Container::draw(Painter& painter)
{
    if (_isFlattened)
        drawFlatTexture(painter);
    else
        drawChildren(painter);
}

void Container::drawChildren(Painter& painter)
{
    // `endClip` is only called when `beginClip` returned true.
    if (_clip && !painter.beginClip(*_clip))
        return;
    for (const auto& child : _children)
        painter.drawChild(*child);
    if (_clip)
        painter.endClip();
}

void Container::drawFlatTexture(Painter& painter)
{
    const unsigned context = Gpu::current().contextNumber();
    // The picture is made again after `flatten` or in another GPU context, but not when the scale
    // changes. If no texture could be created, the next draw tries again.
    if (!_flatTexture || _flatTextureContextNumber != context) {
        // A transparent pixel at each side keeps the edges smooth when the picture is rotated.
        const double margin = 1 / std::max(painter.pixelScale(), 1e-6);
        const Rect all = localBounds();
        _flatTextureArea =
            painter.alignToPixels({all.x - margin, all.y - margin, all.width + 2 * margin, all.height + 2 * margin});
        _flatTexture = painter.drawToTexture(_flatTextureArea, painter.pixelScale(),
                                             [this](Painter& inner) { drawChildren(inner); });
        _flatTextureContextNumber = context;
    }
    if (_flatTexture)
        painter.drawQuad(*_flatTexture,
                         {_flatTextureArea.x, _flatTextureArea.y, _flatTexture->width(), _flatTexture->height()},
                         {0, 0, 1, 1});
}

void Container::flatten()
{
    _isFlattened = true;
    // Dropping the old picture makes a repeated `flatten` show the children's current state at the
    // next draw.
    _flatTexture = nullptr;
    redrawDescendants();
}

void Container::unflatten()
{
    _isFlattened = false;
    _flatTexture = nullptr;
    redrawDescendants();
}

void Container::dispose()
{
    // Iterates over a copy, because each child removes itself from `_children` while it is
    // disposed.
    const std::vector<Ref<DisplayObject>> children = _children;
    for (const auto& child : children)
        child->dispose();
    DisplayObject::dispose();
}
