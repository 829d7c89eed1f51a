#pragma once

#include "display/DisplayObject.h"

#include <optional>
#include <vector>

class Texture;

/// A display object with children; later ones are drawn above earlier ones. Adding an object removes it from its
/// previous parent.
class Container : public DisplayObject {
public:
    Container();
    ~Container() override;

    /// Adds the child above all others and returns it, so that `addChild(make<Image>(texture))` can be kept in a
    /// member.
    template <class T>
    Ref<T> addChild(Ref<T> child)
    {
        insert(child, _children.size());
        return child;
    }
    /// Adds the child at this index. If the index is too large, the child is added above all others.
    template <class T>
    Ref<T> addChildAt(Ref<T> child, size_t index)
    {
        insert(child, index);
        return child;
    }
    /// Moves an object from another container to this one. It keeps its position, size and rotation on the screen.
    void addChildKeepingPosition(DisplayObject& object);
    void removeChild(DisplayObject& child);
    void removeChildren();

    void moveToTop(DisplayObject& child);
    void moveChild(DisplayObject& child, size_t index);
    void swapChildren(DisplayObject& one, DisplayObject& other);

    size_t childCount() const { return _children.size(); }
    // `childAt` and `childByName` return null if there is no such child.
    DisplayObject* childAt(size_t index) const;
    DisplayObject* childByName(std::string_view name) const;
    std::optional<size_t> indexOf(const DisplayObject& child) const;
    const std::vector<Ref<DisplayObject>>& children() const { return _children; }

    /// Only the part of the content inside this rectangle is visible and touchable. It is in the container's own space.
    const std::optional<Rect>& clip() const { return _clip; }
    void setClip(std::optional<Rect> clip);

    /// Draws the content once into a texture and shows that until `unflatten`, which is faster. Later changes of the
    /// children only appear after another `flatten`. Touches still reach the children.
    void flatten();
    void unflatten();

    /// Returns the bounds of all children whose size is not 0, cut off at the clip rectangle.
    Rect transformedBounds(const Matrix& space) const override;
    DisplayObject* hitTest(Point local) override;
    /// Also disposes all children.
    void dispose() override;

protected:
    void draw(Painter& painter) override;
    /// Called after a child was added, removed, or added again at another index.
    virtual void onChildrenChanged() {}

private:
    std::vector<Ref<DisplayObject>> _children;
    std::optional<Rect> _clip;
    bool _isFlattened = false;
    Ref<Texture> _flatTexture; // the picture of a flattened container; null until it is first drawn
    Rect _flatTextureArea;
    unsigned _flatTextureContextNumber = 0;

    void drawChildren(Painter& painter);
    void drawFlatTexture(Painter& painter);

    void insert(Ref<DisplayObject> child, size_t index);
    void detach(size_t index);
    static void sendEventToTree(DisplayObject& object, EventType<DisplayEvent> type);
};
