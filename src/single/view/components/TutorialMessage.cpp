#include "view/components/TutorialMessage.h"

#include "model/LevelsModel.h"
#include "ui/Parts.h"
#include "utils/AlignUtil.h"
#include "utils/LayoutManager.h"

constexpr double SHADOW = 12; // below the plate

TutorialMessage::TutorialMessage(const std::string& text, std::optional<Point> size, const std::string& face)
{
    const Parts parts(*this, "TutorialPanel");
    const Ref<NineSlice> support =
        parts.frame("support", "panels/tutorialPanel", LayoutManager::askRectangle(parts.key("support.grid")));
    if (size) {
        support->setWidth(size->x);
        support->setHeight(size->y);
    }
    const Ref<TextField> message = parts.text("txtTutorial", text);
    message->setWidth(support->width() - message->x() -
                      LayoutManager::ask(parts.key("txtTutorial.paddingRight")).number());
    AlignUtil::middle(support, message.get(), -SHADOW / 2);
    parts.image("mascotSupport", "panels/itemsSupport");
    if (face.empty())
        parts.mascot("mascot", "panels/tutorialMascot", LevelsModel::SELECTED_MAP);
    else
        parts.image("mascot" + face, "panels/tutorialMascot" + std::to_string(LevelsModel::SELECTED_MAP) + face);
}
