#pragma once

#include "display/DisplayObject.h"

#include <optional>
#include <vector>

class Texture;

/// Holds other objects, one above the other. Whatever is added leaves its old parent.
class Container : public DisplayObject {
public:
    Container();
    ~Container() override;

    /// Adds on top; `addChild(make<Image>(texture))` gives the picture back.
    template <class T>
    Ref<T> addChild(Ref<T> child)
    {
        insert(child, _children.size());
        return child;
    }
    /// Adds so that it stands at the index afterwards; an index beyond the end means on top.
    template <class T>
    Ref<T> addChildAt(Ref<T> child, size_t index)
    {
        insert(child, index);
        return child;
    }
    /// Takes an object over from elsewhere in the tree so that it keeps its place, size and turn on the screen.
    void adopt(DisplayObject& object);
    void removeChild(DisplayObject& child);
    void removeChildren();

    /// Brings a child to the top of its siblings.
    void raise(DisplayObject& child);
    void moveChild(DisplayObject& child, size_t index);
    void swapChildren(DisplayObject& one, DisplayObject& other);

    size_t childCount() const { return _children.size(); }
    /// None when there is no such child.
    DisplayObject* childAt(size_t index) const;
    DisplayObject* childByName(std::string_view name) const;
    std::optional<size_t> indexOf(const DisplayObject& child) const;
    const std::vector<Ref<DisplayObject>>& children() const { return _children; }

    /// Only what lies in this rectangle of the container's space is seen and can be touched.
    const std::optional<Rect>& clip() const { return _clip; }
    void setClip(std::optional<Rect> clip);

    /// Draws everything in it once into a picture and shows that, until `unflatten`. Touches still reach the children.
    /// Flattening again takes a new picture.
    void flatten();
    void unflatten();

    /// Around all children that have a size, as far as the clip shows them.
    Rect measure(const Matrix& space) const override;
    DisplayObject* hitTest(Point local) override;
    /// Disposes its children as well.
    void dispose() override;

protected:
    void draw(Painter& painter) override;
    /// A child has come, gone or taken another place among the others.
    virtual void onChildrenChanged() {}

private:
    std::vector<Ref<DisplayObject>> _children;
    std::optional<Rect> _clip;
    bool _isFlattened = false;
    Ref<Texture> _flat; // the picture of all, once it was drawn
    Rect _flatArea;
    unsigned _flatContext = 0;

    void drawChildren(Painter& painter);
    void drawFlat(Painter& painter);

    void insert(Ref<DisplayObject> child, size_t index);
    void detach(size_t index);
    static void tell(DisplayObject& object, EventType<DisplayEvent> type);
};
