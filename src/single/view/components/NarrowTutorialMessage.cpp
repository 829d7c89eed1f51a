/*
 * Builds a message panel of a given width whose height follows from its text.
 */
#include "view/components/NarrowTutorialMessage.h"

#include "model/LevelsModel.h"
#include "ui/LayoutParts.h"

NarrowTutorialMessage::NarrowTutorialMessage(const std::string& text, double width)
{
    const LayoutParts parts(*this, "NarrowTutorialMessage");
    const Ref<NineSlice> support =
        parts.frame("support", "panels/tutorialPanel", LayoutManager::askRectangle("TutorialPanel.support.grid"));
    const Ref<TextField> message = parts.text("txtTutorial", "");
    // The width is set before the height is measured, as it decides where lines break. With x at
    // 20, a panel of 300 leaves 260.
    message->setWidth(width - 2 * message->x());
    message->setText(text);
    message->setHeight(message->textBounds().height);
    support->setWidth(width);
    // The height from the layout remains as the space around the text.
    support->setHeight(support->height() + message->height());
    const Ref<Image> mascot = parts.mascot("mascot", "panels/tutorialMascot", LevelsModel::SELECTED_MAP);
    // The layout's x counts from the middle of the panel.
    mascot->setX(mascot->x() + width / 2);
}
