/*
 * Keeps a plate fitted around a row of pictures that subclasses fill. The row is built when the
 * tooltip reaches the stage and rebuilt when item data changes or a user is loaded.
 */
#include "view/map/NodeToolTip.h"

#include "display/Stage.h"
#include "events/ItemsEvent.h"
#include "events/UserEvent.h"
#include "services/Context.h"
#include "ui/LayoutParts.h"
#include "ui/TouchSheet.h"

NodeToolTip::NodeToolTip(const std::string& layout, const DisplayObject* node)
    : _layout(layout), _node(node), _background(addChild(make<ToolTipPlate>()))
{
    setTouchable(false);
    listen(Context::dispatcher(), ItemsEvent::ITEMS_DATA_CHANGE, &NodeToolTip::onItemsChange);
    listen(Context::dispatcher(), UserEvent::USER_LOADED, &NodeToolTip::onItemsChange);
    listen(Context::dispatcher(), UserEvent::USER_DATA_CHANGE, &NodeToolTip::onUserDataChange);
    // The row cannot be filled in this constructor, because `fillSlotRow` is pure virtual and the
    // subclass does not exist yet.
    listen(*this, DisplayEvent::ADDED_TO_STAGE, &NodeToolTip::onAdded);
}

void NodeToolTip::update(bool updateItems)
{
    if (_slotRow && !updateItems)
        return;
    if (_slotRow)
        _slotRow->dispose();
    _slotRow = LayoutParts(*this, _layout).row("itemsGroup");
    fillSlotRow(*_slotRow);
    // The left margin is repeated on the right: a row at x = 10 with a width of 100 gives 120.
    _background->setWidth(2 * _slotRow->x() + _slotRow->width());
}

double NodeToolTip::bgHeight() const
{
    constexpr double SHADOW_HEIGHT = 5;
    return (_background->height() - SHADOW_HEIGHT) * scaleY();
}

void NodeToolTip::onAdded()
{
    if (_node) {
        setScale(TouchSheet::SCALE);
        later(0, &NodeToolTip::pointAtNode); // in the next frame, when the tooltip has its position
    }
    update();
}

void NodeToolTip::pointAtNode()
{
    // Checked again, because the node may have gone since the last frame.
    if (_node)
        _background->pointAt(_background->fromGlobal(_node->bounds(Context::stage()).center()));
}
