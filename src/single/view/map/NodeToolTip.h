#pragma once

#include "display/Container.h"
#include "ui/Group.h"
#include "view/components/PointedPlate.h"

/// A strip with a row of small pictures, above a node of the world map. What flies to the node lands in the row.
class NodeToolTip : public Container {
public:
    /// As a tooltip of a node it is as large as that is seen, each time that it comes up, and points at it.
    NodeToolTip(const std::string& layout, const DisplayObject* node);

    /// Shows what the player has by now. The row is only made anew if asked for.
    virtual void update(bool updateItems = false);

    /// Of the strip's own plate.
    double bgHeight() const;
    /// The strip belongs to what stands at this place of the parent.
    void pointAt(Point place) { _background->pointAt(matrix().inverse() * place); }
    void close() { removeFromParent(); }

protected:
    virtual void fill(Group& row) = 0;

    const Ref<Group>& row() const { return _row; }
    const Ref<PointedPlate>& background() const { return _background; }

private:
    const std::string _layout;
    const Weak<const DisplayObject> _node;
    Ref<PointedPlate> _background;
    Ref<Group> _row;

    void onAdded();
    void point();
    void onItems() { update(true); }
    void onUser() { update(); }
};
