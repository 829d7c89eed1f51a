/*
 * Builds a tutorial's panel from its layout and adapts the text and the guide to a given size. The
 * layout describes the usual size, so the text's box is corrected by the difference in height, and
 * the guide and its frame shrink in proportion to it. Without a size, the scale is 1.
 */
#include "view/components/TutorialMessage.h"

#include "model/LevelsModel.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/LayoutManager.h"

constexpr double SHADOW_HEIGHT = 12; // the message's picture ends with a shadow of this height

TutorialMessage::TutorialMessage(const std::string& text, std::optional<Point> size, const std::string& face)
{
    const LayoutParts parts(*this, "TutorialPanel");
    const double usualHeight = LayoutManager::ask(parts.key("support.height")).number();
    // the guide gets smaller if the message is flatter than usual
    const double scale = size ? std::min(1.0, size->y / usualHeight) : 1;
    const Ref<NineSlice> support =
        parts.frame("support", "panels/tutorialPanel", LayoutManager::askRectangle(parts.key("support.grid")));
    if (size) {
        support->setWidth(size->x);
        support->setHeight(size->y);
    }
    const Ref<TextField> message = parts.text("txtTutorial", "");
    // A smaller guide takes less room, so the text begins further to the left. This comes before
    // the width is set, which depends on the new x.
    message->setX(message->x() * scale);
    // If the usual height is 200 and the panel has 150, the box loses 50. A higher panel leaves it
    // as it is.
    message->setHeight(message->height() - std::max(0.0, usualHeight - support->height()));
    message->setWidth(support->width() - message->x() -
                      LayoutManager::ask(parts.key("txtTutorial.paddingRight")).number());
    message->setText(text);
    // Moved up by 6, half the shadow, so that the text is centred on the panel without its shadow.
    AlignUtil::middle(support, message.get(), -SHADOW_HEIGHT / 2);
    const int map = LevelsModel::SELECTED_MAP;
    const Ref<Image> frame = parts.image("mascotSupport", "panels/itemsSupport");
    const Ref<Image> mascot = face.empty()
                                  ? parts.mascot("mascot", "panels/tutorialMascot", map)
                                  : parts.image("mascot" + face, "panels/tutorialMascot" + std::to_string(map) + face);
    for (const Ref<Image>& picture : {frame, mascot}) {
        picture->setPosition(picture->position() * scale);
        picture->setScale(picture->scaleX() * scale);
    }
}
