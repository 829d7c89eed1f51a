/*
 * Supplies the frame, buttons and guide from which the alerts are put together. A subclass must
 * call `createFrame` before the inherited `createChildren`, which shows the title and message
 * stored here. The frame and buttons take their positions from `_layout`.
 */
#include "view/alerts/PictureAlert.h"

#include "ui/LayoutParts.h"
#include "utils/LayoutManager.h"

void PictureAlert::createFrame(const std::string& title, const std::string& message)
{
    const LayoutParts parts(*this, _layout);
    support = parts.frame("support", "panels/panelBack", LayoutManager::askRectangle(parts.key("support.grid")));
    // The inner frame is optional: a layout without this entry gets none.
    if (LayoutManager::has(parts.key("imagesSupport")))
        parts.frame("imagesSupport");

    this->title = title;
    // The styles are stored too, so a subclass can use `messageStyle` for its own text fields
    // after this call.
    titleStyle = LayoutManager::askStyle(parts.key("titleStyle"));
    this->message = message;
    messageStyle = LayoutManager::askStyle(parts.key("messageStyle"));
}

Ref<Button> PictureAlert::createButton(const std::string& name, const std::string& label, std::function<void()> action)
{
    const Ref<Button> button = LayoutParts(*this, _layout).button(name, "panels/okButton", label, std::move(action));
    button->addShadow();
    return button;
}

void PictureAlert::createMascot(int map, bool isSorry)
{
    const LayoutParts parts(*this, "ServerErrorAlert");
    parts.image("itemsSupport", "panels/itemsSupport");
    parts.mascot("mascot", isSorry ? "panels/levelFailedPicture" : "panels/levelStartPicture", map);
}
