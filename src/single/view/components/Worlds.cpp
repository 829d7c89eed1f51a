/*
 * Shows the worlds as a list of buttons joined by routes, which moves under a fixed title and
 * close button. Touches on the screen become a drag, measured from the positions stored when it
 * began, and each vertical move goes through `scrollTo`, which keeps the limits. Closing uses the
 * same callback as a choice, with the highest world reached.
 */
#include "view/components/Worlds.h"

#include "display/Quad.h"
#include "managers/AssetsManager.h"
#include "managers/ToolTipManager.h"
#include "model/LevelsModel.h"
#include "model/UserModel.h"
#include "touch/Touch.h"
#include "ui/Button.h"
#include "ui/TouchSheet.h"
#include "utils/AlignUtil.h"
#include "utils/LayoutManager.h"

namespace {

constexpr double TITLE_SCALE = 0.8, TITLE_TOP = 20, CLOSE_BUTTON_MARGIN = 10, LIST_BOTTOM_MARGIN = 150;
constexpr double TITLE_HEIGHT = 170; // the newest world and its arrow stay below the title

} // namespace

Worlds::Worlds(std::function<void(int no)> onSelect)
{
    const double width = AlignUtil::STAGE_WIDTH;
    // receives touches between the worlds, so that the list can be dragged anywhere
    addChild(make<Quad>(width, AlignUtil::STAGE_HEIGHT))->setAlpha(0);
    _worldList = addChild(make<Container>());
    // Has to come before the list is placed, because that needs the list's bounds and
    // `_newestWorld`. The latter is set only if the highest world reached is among those listed.
    createButtons(onSelect);
    // The contents need not begin at 0, so their left edge is subtracted. On a stage 800 wide, a
    // list 600 wide that begins at 50 gets x = 100 - 50 = 50.
    _worldList->setX((width - _worldList->width()) / 2 - _worldList->localBounds().x);
    // Aims at the middle of the space below the title: on a stage 1000 high, this is (1000 + 170)
    // / 2 = 585.
    scrollTo((AlignUtil::STAGE_HEIGHT + TITLE_HEIGHT) / 2 - _newestWorld->bounds().center().y);

    const Ref<Image> title = addChild(make<Image>(AssetsManager::current().getTexture("choseWorld")));
    // Lets a drag of the list begin on the title as well.
    title->setTouchable(false);
    title->setScale(TITLE_SCALE);
    title->setPosition((width - title->width()) / 2, TITLE_TOP);
    const Ref<Button> close = addChild(Button::createButton(AssetsManager::current().getTexture("panels/closeButton"),
                                                            [onSelect] { onSelect(UserModel::current().maxMap()); }));
    close->setPosition(width - close->width() - CLOSE_BUTTON_MARGIN, CLOSE_BUTTON_MARGIN);
    listen(*this, TouchEvent::TOUCH, &Worlds::onTouch);
}

void Worlds::createButtons(const std::function<void(int no)>& onSelect)
{
    const int reached = UserModel::current().maxMap();
    for (int no = 1; no <= LevelsModel::current().worldsNo(); ++no) {
        // If world 3 is the highest reached, 1 and 2 are open, 3 is current and the rest are
        // closed.
        const auto state = no < reached    ? WorldButton::State::OPEN
                           : no == reached ? WorldButton::State::CURRENT
                                           : WorldButton::State::CLOSED;
        // The first world has no route. The others get theirs before their button, so that the
        // button covers its end.
        if (no > 1)
            createRoute(no, state == WorldButton::State::CLOSED);
        const Ref<WorldButton> button = _worldList->addChild(make<WorldButton>(no, state, onSelect));
        LayoutManager::apply(button.get(), "Worlds.world" + std::to_string(no));
        if (no == reached)
            _newestWorld = button;
    }
}

/// A dotted line from the previous world to this one.
void Worlds::createRoute(int no, bool isClosed)
{
    constexpr double CLOSED_ROUTE_ALPHA = 0.45;
    const Ref<Image> route = _worldList->addChild(make<Image>(AssetsManager::current().getTexture("worldsRoute")));
    route->setTouchable(false);
    route->setAlpha(isClosed ? CLOSED_ROUTE_ALPHA : 1);
    LayoutManager::apply(route.get(), "Worlds.route" + std::to_string(no));
}

void Worlds::scrollTo(double y)
{
    const Rect all = _worldList->localBounds();
    // On a stage 1000 high, a list whose contents end at 2000 can move between -1150 and 0. The
    // limit of 0 is applied last, so a short list stays at the top.
    _worldList->setY(std::min(0.0, std::max(y, AlignUtil::STAGE_HEIGHT - LIST_BOTTOM_MARGIN - all.bottom())));
}

void Worlds::onTouch(const TouchEvent& event)
{
    const Touch* touch = event.findTouch(*this);
    // A lost touch ends the drag like a released one. Movements without a stored start are
    // ignored.
    if (!touch || touch->phase == Touch::Phase::ENDED)
        _listDrag.reset();
    else if (touch->phase == Touch::Phase::BEGAN)
        _listDrag = {touch->position.y, _worldList->y()};
    else if (_listDrag && touch->phase == Touch::Phase::MOVED)
        dragListBy(touch->position.y - _listDrag->startTouchY);
}

void Worlds::dragListBy(double distance)
{
    scrollTo(_listDrag->startListY + distance);
    // Small movements during a tap leave the tooltips open.
    if (std::abs(distance) > TouchSheet::MIN_MOVE_DISTANCE)
        ToolTipManager::current().closeAllToolTips(); // the targets of the tooltips have moved
}

std::vector<BubbleVO> Worlds::getCurrentMapAsTutorialBubble()
{
    return {_newestWorld->getButtonAsTutorialBubble()};
}
