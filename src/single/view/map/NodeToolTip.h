#pragma once

#include "display/Container.h"
#include "ui/Group.h"
#include "view/components/PointedPlate.h"

/// A strip with a row of small pictures, above a node of the world map. What flies to the node lands in the row.
class NodeToolTip : public Container {
public:
    /// With the map's scale it is as large as the node is seen; taken anew each time that it comes up.
    NodeToolTip(const std::string& layout, bool useMapScale);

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
    const bool _useMapScale;
    Ref<PointedPlate> _background;
    Ref<Group> _row;

    void onAdded();
    void onItems() { update(true); }
    void onUser() { update(); }
};
