/*
 * Builds an alert from the fields that a derived class has filled in. The background comes first
 * because it is drawn lowest and icon, close button and buttons are aligned to it. Text, icon or
 * buttons without data are left out. The announcement comes last, since it opens the panel.
 */
#include "ui/OAlert.h"

#include "display/Image.h"
#include "display/NineSlice.h"
#include "text/TextField.h"
#include "ui/Button.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"

Ref<TextField> OAlert::createText(const std::string& text, const std::optional<TextStyle>& style)
{
    // `txtTitle` and `txtBody` stay null in this case, so derived classes have to check them
    // before use.
    if (text.empty() || !style)
        return nullptr;
    const Ref<TextField> field = addChild(DisplayUtil::createTextFieldFromStyle(*style));
    field->setText(text);
    return field;
}

void OAlert::createChildren()
{
    if (!support && supportTexture) {
        if (supportGrid)
            support = make<NineSlice>(supportTexture, supportGrid);
        else
            support = make<Image>(supportTexture);
        if (!supportLayout.empty())
            LayoutManager::apply(support.get(), supportLayout);
        addChild(support);
    }
    if (!iconImage && icon) {
        iconImage = addChild(make<Image>(icon));
        if (iconPosition)
            iconImage->setPosition(*iconPosition);
        else
            AlignUtil::align(support, iconImage.get(), AlignUtil::ALIGN_LEFT_TOP);
    }
    if (!txtTitle)
        txtTitle = createText(title, titleStyle);
    if (!txtBody)
        txtBody = createText(message, messageStyle);
    // The close button is not created here. One that a derived class has made is placed and added
    // only if it also has an offset.
    if (closeButton && closeButtonOffset) {
        AlignUtil::align(support, closeButton.get(), AlignUtil::ALIGN_RIGHT_TOP, *closeButtonOffset);
        addChild(closeButton);
    }
    if (!buttons.empty())
        setButtons(buttons, buttonsGap, buttonsOffset, buttonsLayout, buttonsAlign);
    announceContentReady();
}

void OAlert::setButtons(const std::vector<Ref<Button>>& buttons, double gap, Point offset, const std::string& layout,
                        std::string_view align)
{
    buttonsContainer = addChild(make<Group>(layout, gap, align));
    for (const Ref<Button>& button : buttons)
        buttonsContainer->addChild(button);
    // The group gets its size from its buttons, so it can be aligned only after they have been
    // added.
    alignButtons(offset);
}

void OAlert::alignButtons(Point offset)
{
    AlignUtil::align(support, buttonsContainer.get(), AlignUtil::ALIGN_CENTER_BOTTOM, offset);
}

Rect OAlert::contentRect() const
{
    // Empty until the first child is found. Starting with `Rect()` could stretch the result to the
    // origin, although a single child at 100, 50 should give just its own bounds.
    std::optional<Rect> all;
    for (const Ref<DisplayObject>& child : children())
        if (child != support.get())
            all = all ? unite(*all, child->bounds()) : child->bounds();
    return all.value_or(Rect());
}
