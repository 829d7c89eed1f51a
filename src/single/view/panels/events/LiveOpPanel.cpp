/*
 * Holds the common course of the panels about a live event. A subclass first calls setEventOrClose
 * and then createViews, which draws the frame and the picture and has the subclass fill in the
 * rest through createContent. The panel remembers only the event's id and looks the event up at
 * each use, so it can close itself when a reload drops the event. A change of orientation rebuilds
 * all views, and _isOpened carries over whether the button may be pressed.
 */
#include "view/panels/events/LiveOpPanel.h"

#include "events/LiveOpsEvent.h"
#include "events/MapEvent.h"
#include "events/PanelEvent.h"
#include "managers/AssetsManager.h"
#include "managers/ScreensManager.h"
#include "model/LevelsModel.h"
#include "model/LiveOpsModel.h"
#include "services/ScreensMap.h"
#include "utils/AlignUtil.h"
#include "utils/LayoutManager.h"
#include "view/components/LiveOpReward.h"
#include "view/components/LiveOpRewardItem.h"
#include "view/screens/LiveOpMapScreen.h"

namespace {

constexpr double REWARDS_HEIGHT = 130;

} // namespace

LiveOpPanel::LiveOpPanel(std::string layout, PictureIndex art, std::string mascot)
    : _layout(std::move(layout)), _pictureIndex(art), _mascot(std::move(mascot))
{
}

const LiveOpVO* LiveOpPanel::liveOp() const
{
    // Callers should not keep the pointer beyond the current call, as a reload can remove the
    // event.
    return LiveOpsModel::current().getOpByEventId(_eventId);
}

bool LiveOpPanel::setEventOrClose(int eventId)
{
    // Stored first, because liveOp() searches by this id.
    _eventId = eventId;
    if (!liveOp()) {
        close();
        return false;
    }
    // Registered here, once per panel, and not in createViews, which runs again after each
    // rotation.
    listen(*dispatcher, LiveOpsEvent::EVENTS_LOADED, &LiveOpPanel::onEventsLoaded);
    listen(*this, PanelEvent::ON_OPEN_TRANSITION_COMPLETE, &LiveOpPanel::onPanelOpened);
    return true;
}

void LiveOpPanel::onEventsLoaded()
{
    if (!liveOp())
        close();
}

void LiveOpPanel::onOrientationChange()
{
    // createViews dereferences the event without a check, so it must not run once the event is
    // gone.
    if (liveOp())
        createViews();
}

void LiveOpPanel::createViews()
{
    // Loops over a copy of the list, because disposing of a child can change the list itself.
    for (const Ref<DisplayObject>& child : std::vector(children()))
        child->dispose();
    const std::string root = LayoutManager::keyForOrientation(_layout);
    createCommonChildren(root, "", {}, [this] { onCloseButton(); });
    const LayoutParts parts(*this, root);
    createPicture(*liveOp(), parts);
    createContent(*liveOp(), parts);
}

/// Shows the event's picture for this panel. A picture without a number in `panelArt` shows no guide, so the guide of
/// the world is added beside it.
void LiveOpPanel::createPicture(const LiveOpVO& op, const LayoutParts& parts)
{
    // With the number "2" the picture's name ends in "Picture2" and no mascot is added; with an
    // empty number it ends in "Picture" and the mascot follows.
    const std::string number = op.panelArt()[_pictureIndex];
    const Ref<Image> picture = parts.fittedImage("picture", op.artName() + "Picture" + number);
    if (!number.empty())
        return;
    const Ref<Image> mascot = parts.mascot("mascot", _mascot, LevelsModel::SELECTED_MAP);
    // Lets touches pass to whatever the mascot overlaps.
    mascot->setTouchable(false);
    AlignUtil::rightBottom(picture, mascot.get(), {-5, 0});
}

void LiveOpPanel::createContinueButton(const LayoutParts& parts, const std::string& name, const std::string& label,
                                       Button::Action action)
{
    continueButton = parts.button(name, "panels/playButton", label, std::move(action));
    continueButton->addShadow();
    // False on the first build, until enableContinueButton runs. After a rotation of an open panel
    // it is true, so the rebuilt button works at once.
    continueButton->setTouchable(_isOpened);
}

void LiveOpPanel::createRewards(const LayoutParts& parts, const Value& rewards, double buttonShift)
{
    // The continue button must exist before this call, because reducePanelHeight moves it without
    // a check.
    if (rewards.size() == 0)
        return reducePanelHeight(REWARDS_HEIGHT, buttonShift);
    const Ref<NineSlice> box = parts.frame("itemsSupport", "panels/imagesSupportSmall", {25, 20, 270, 40});
    const Ref<Group> row = parts.row("itemsGroup");
    row->setHorizontalGap(5);
    for (const LiveOpReward& reward : LiveOpReward::all(rewards))
        row->addChild(make<LiveOpRewardItem>(reward));
    // Set after the row is filled, since an empty row has no size.
    LayoutManager::scale(row.get(), parts.key("itemsGroup"));
    // Centred last, since the scaling above changes the row's size.
    AlignUtil::center(box, row.get());
}

void LiveOpPanel::reducePanelHeight(double by, double buttonShift)
{
    // A height of 600 reduced by 130 becomes 470. Without a support only the button moves.
    if (support)
        support->setHeight(support->height() - by);
    continueButton->setY(continueButton->y() - buttonShift);
}

void LiveOpPanel::onPanelOpened()
{
    _isOpened = true;
    timer(10ms, &LiveOpPanel::enableContinueButton);
}

void LiveOpPanel::enableContinueButton()
{
    // A panel can open without a button, as LiveOpsEventStartPanel does when its event is
    // unavailable.
    if (continueButton)
        continueButton->setTouchable(true);
}

void LiveOpPanel::sendMapStableEvent() const
{
    dispatcher->send(MapEvent::MAP_STABLE, {.fromStartPanel = true});
}

void LiveOpPanel::returnToWorldMap() const
{
    const ScreensManager& screens = ScreensManager::current();
    // The name check is what makes the cast valid, so both must be changed together. On any other
    // screen the map is only told that it can go on.
    if (screens.currentScreenName() == ScreensMap::LIVE_OP_MAP_SCREEN)
        static_cast<LiveOpMapScreen*>(screens.currentScreen())->onClose();
    else
        sendMapStableEvent();
}
