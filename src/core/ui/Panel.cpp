/*
 * Leads a panel from creation to disposal and builds its common frame from layout entries. `init`
 * sends the creation event and starts the content, `announceContentReady` reports it complete, and
 * `close` only sends a request. The close callback waits in `_onClose` until `dispose` runs it.
 * Frame parts without a layout entry stay null.
 */
#include "ui/Panel.h"

#include "display/Image.h"
#include "display/NineSlice.h"
#include "events/PanelEvent.h"
#include "managers/AssetsManager.h"
#include "managers/PopUpManager.h"
#include "text/TextField.h"
#include "time/Timer.h"
#include "ui/Button.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "utils/MathUtil.h"

void Panel::init()
{
    // Sent before the children exist, so listeners can't rely on the content yet.
    bubble(PanelEvent::ON_CREATE, {this});
    createChildren();
}

void Panel::announceContentReady()
{
    // Set before the event so that listeners already see `isReady()` as true.
    _isContentReady = true;
    bubble(PanelEvent::ON_CONTENT_READY, {this});
}

void Panel::handleBackKey()
{
    // The back key works only where a tap on the close button would, so a panel that hides or
    // disables the button can't be left this way.
    if (!_isClosing && closeButton && closeButton->isVisible() && closeButton->alpha() > 0 &&
        closeButton->isEnabled() && closeButton->isTouchable())
        closeByBackKey();
}

void Panel::close(std::function<void()> onClose)
{
    // Stored even if the panel is already closing, so a late caller is still notified. A new
    // callback replaces the earlier one, while a call without one keeps it.
    if (onClose)
        _onClose = std::move(onClose);
    if (!_isClosing)
        bubble(PanelEvent::ON_CLOSE, {this});
}

void Panel::closeWhen(std::function<bool()> condition)
{
    if (condition())
        return;
    repeat(50ms, [this, condition = std::move(condition)] {
        // The condition is not evaluated while another panel lies on top; it is asked again 50 ms
        // later.
        if (PopUpManager::current().getTopPanel<Panel>() == this && condition())
            close();
    });
}

void Panel::dispose()
{
    if (isDisposed())
        return;
    Container::dispose();
    // The callback is taken out of the field before the call, so it can't run twice, and it finds
    // the panel already disposed.
    if (const auto onClose = std::exchange(_onClose, {}))
        onClose();
}

void Panel::showArrowAt(const DisplayObject& button)
{
    const Ref<Texture> arrow = AssetsManager::current().getTexture("panels/tutorialArrow");
    DisplayUtil::Arrow look{.angle = MathUtil::degreesToRadians(270), .delay = 0.1};
    Point place{button.x(), button.y() + button.height() / 2};
    // Turned by 270 degrees, the arrow lies sideways, so its height is the room it needs to the
    // left. With a height of 80 and a displacement of 20, a button at x 90 gets the smaller arrow
    // from above.
    if (place.x < arrow->height() + look.displacement) {
        look = {.scale = 0.6, .displacement = 10, .delay = look.delay};
        place = {button.x() + button.width() / 4, button.y() + 14}; // the tip touches the light edge of the button
    }
    addChild(DisplayUtil::showArrow(arrow, place, look));
}

Ref<DisplayObject> Panel::createFramePart(const std::string& layout, const std::string& name,
                                          const std::string& texture)
{
    const std::string key = layout + "." + name;
    if (!LayoutManager::has(key))
        return nullptr;
    const Ref<Texture> picture = AssetsManager::current().getTexture(texture);
    Ref<DisplayObject> plate;
    // The optional `.grid` entry decides whether the picture is stretched in nine parts or used as
    // a plain image.
    if (LayoutManager::has(key + ".grid"))
        plate = make<NineSlice>(picture, LayoutManager::askRectangle(key + ".grid"));
    else
        plate = make<Image>(picture);
    plate->name = name;
    LayoutManager::apply(plate.get(), key);
    return addChild(plate);
}

void Panel::resizeBackground(const std::string& entry)
{
    _openTransition.finish(); // the animation would end at the old position
    LayoutManager::scale(support.get(), entry);
    // Has to follow the scaling, because the position depends on the new size.
    PopUpManager::current().positionPanel(*this);
}

void Panel::createCommonChildren(const std::string& layoutKey, const std::string& title, const CommonElements& elements,
                                 std::function<void()> onClose)
{
    const auto key = [&layoutKey](const std::string& name) { return layoutKey + "." + name; };
    AssetsManager& assets = AssetsManager::current();
    // Offsets that are already set win over the layout. The constructor sets 5, 20, so the entry
    // is read only if they have been cleared since.
    if (!offsets && LayoutManager::has(key(elements.offsets)))
        offsets = LayoutManager::askPoint(key(elements.offsets));
    // The order of creation is the drawing order: background, header, decorations, then close
    // button and title on top.
    support = createFramePart(layoutKey, elements.support, elements.supportTexture);
    header = createFramePart(layoutKey, elements.header, elements.headerTexture);

    for (const auto& [layout, texture] : elements.decorations) {
        const Ref<Image> image =
            addChild(make<Image>(assets.getTexture(texture.empty() ? "panels/" + layout : texture)));
        // Lets touches reach what lies beneath the decoration.
        image->setTouchable(false);
        image->name = layout;
        LayoutManager::apply(image.get(), key(layout));
        decorations[layout] = image;
    }
    if (LayoutManager::has(key(elements.closeSupport))) {
        closeSupport = addChild(make<Image>(assets.getTexture(elements.closeSupportTexture)));
        closeSupport->name = elements.closeSupport;
        LayoutManager::apply(closeSupport.get(), key(elements.closeSupport));
    }
    if (LayoutManager::has(key(elements.closeButton))) {
        // A given `onClose` replaces the default action, so it has to call `close` itself if the
        // panel should go away.
        closeButton = addChild(Button::createButton(
            assets.getTexture(elements.closeButtonTexture), onClose ? std::move(onClose) : [this] { close(); }));
        closeButton->name = elements.closeButton;
        closeButton->addShadow();
        LayoutManager::apply(closeButton.get(), key(elements.closeButton));
    }
    if (LayoutManager::has(key(elements.txtTitle))) {
        txtTitle = addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle(key(elements.txtTitle))));
        txtTitle->name = elements.txtTitle;
        txtTitle->setText(title);
    }
}
