#pragma once

#include "display/Container.h"
#include "ui/Group.h"
#include "view/components/ToolTipPlate.h"

/// A plate with a row of small pictures above a house or a gate of the world map. Items that fly to the house or gate
/// land in the row.
class NodeToolTip : public Container {
public:
    /// With a `node` this is the node's tooltip: it takes the map's zoom each time it appears, and points at the node.
    /// Without one it lies on the map.
    NodeToolTip(const std::string& layout, const DisplayObject* node);

    /// Shows what the player owns now. Creates existing pictures again only if `updateItems` is true.
    virtual void update(bool updateItems = false);

    /// The height of the plate without its shadow.
    double bgHeight() const;
    /// Moves the plate's pointer towards `place`, a position in the parent.
    void pointAt(Point place) { _background->pointAt(matrix().inverse() * place); }
    void close() { removeFromParent(); }

protected:
    virtual void fillSlotRow(Group& slotRow) = 0;

    const Ref<Group>& itemSlotRow() const { return _slotRow; }
    const Ref<ToolTipPlate>& background() const { return _background; }

private:
    const std::string _layout;
    const Weak<const DisplayObject> _node;
    Ref<ToolTipPlate> _background;
    Ref<Group> _slotRow;

    void onAdded();
    void pointAtNode();
    void onItemsChange() { update(true); }
    void onUserDataChange() { update(); }
};
