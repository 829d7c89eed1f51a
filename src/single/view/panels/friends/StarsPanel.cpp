/*
 * Draws the picture that the derived panels share: a frame, the mascot for the user's `maxMap()`
 * and five full stars.
 */
#include "view/panels/friends/StarsPanel.h"

#include "model/UserModel.h"
#include "ui/LayoutParts.h"

void StarsPanel::createPicture(const LayoutParts& parts)
{
    parts.frame("imagesSupport");
    parts.image("itemsSupport", "panels/itemsSupport");
    parts.mascot("mascot", "panels/levelCompletedPicture", UserModel::current().maxMap());
    for (int star = 1; star <= 5; ++star)
        parts.image("star" + std::to_string(star), "fullStar");
}
