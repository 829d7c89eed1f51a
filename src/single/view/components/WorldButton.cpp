/*
 * Shows one world, whose state is fixed when the button is made. An open or current world plays a
 * sound and passes its number to the action; a closed one gets no action, only a grey picture and
 * perhaps a tooltip. The picture, not the whole container, takes the touches and gives the
 * tutorial its shape.
 */
#include "view/components/WorldButton.h"

#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/SoundsManager.h"
#include "managers/ToolTipManager.h"
#include "model/LevelsModel.h"
#include "model/UserModel.h"
#include "utils/DisplayUtil.h"

WorldButton::WorldButton(int no, State state, std::function<void(int no)> action)
    : _picture(addChild(make<Image>(AssetsManager::current().getTexture("World" + std::to_string(no)))))
{
    name = "world" + std::to_string(no);
    if (state == State::CLOSED) {
        DisplayUtil::greyOut(*_picture);
        addUnlockToolTip(no);
        // Leaves before the touch action is added, so a closed world cannot be chosen.
        return;
    }
    DisplayUtil::addTouchAction(*_picture, {.onRelease =
                                                [no, action = std::move(action)](Point) {
                                                    SoundsManager::current().playSound("buttonSound");
                                                    action(no);
                                                },
                                            .viewObject = _picture.get()});
    // the arrow points at the roof in the picture, which extends beyond the picture's frame
    constexpr Point ARROW_POSITION{166, 50};
    if (state == State::CURRENT)
        _arrow = addChild(
            DisplayUtil::showArrow(AssetsManager::current().getTexture("panels/tutorialArrow"), ARROW_POSITION, {}));
}

void WorldButton::addUnlockToolTip(int no)
{
    // If world 2 ends with level 40, world 3 is opened by level 41. A first level beyond the last
    // released one gets no tooltip.
    const int first = LevelsModel::current().getMaxLevelForMap(no - 1) + 1;
    if (first <= UserModel::lastReleasedLevel())
        ToolTipManager::current().assignToolTip(LangManager::current().getLang("tooltip_unlockHelper", first),
                                                *_picture, {}, {.showsOnTap = true});
}

BubbleVO WorldButton::getButtonAsTutorialBubble()
{
    // The arrow stays hidden afterwards, since nothing here shows it again.
    if (_arrow)
        _arrow->setVisible(false);
    return BubbleVO::withShapeOf(*_picture);
}
