/*
 * Runs the scene in which a gift is opened and its reward handed over. show() creates the display
 * and passes it the gift's clip, which flies to the target of the layout while it plays its
 * opening frames. onOpened() then lets the reward grow out of the gift, reveals the button and
 * starts a timer. Button and timer both lead to claim(), which sends the reward on its way,
 * reports the duration to the caller and removes the display.
 */
#include "view/components/GiftDisplay.h"

#include "controller/Context.h"
#include "events/ScreenEvent.h"
#include "managers/LangManager.h"
#include "managers/PopUpManager.h"
#include "managers/SoundsManager.h"
#include "model/EndGameLoopModel.h"
#include "ui/Parts.h"
#include "utils/AlignUtil.h"
#include "utils/LayoutManager.h"
#include "view/components/ClaimFlight.h"
#include "view/components/RewardRow.h"

namespace {

constexpr double DARK = 0.7, USED_STAGE = 0.97;
constexpr double OPENING = 18, SPREADING = 24; // frames per second
constexpr double WIDEST_ROW = 700, LARGEST_ROW = 1.4, ROW_RISE = 190;

} // namespace

Ref<GiftDisplay> GiftDisplay::show(ClipFrameAnimator& gift, Frames frames, const RewardVO& reward, OnClaim onClaim)
{
    const Ref<GiftDisplay> display =
        PopUpManager::current().displayRoot().addChild(make<GiftDisplay>(frames, reward, std::move(onClaim)));
    display->takeGift(gift);
    return display;
}

GiftDisplay::GiftDisplay(Frames frames, RewardVO reward, OnClaim onClaim)
    : _frames(frames), _reward(std::move(reward)), _onClaim(std::move(onClaim))
{
    _veil = addChild(make<Quad>(1, 1, PopUpManager::BACKGROUND_SCREEN_COLOR));
    _veil->setAlpha(DARK);
    _content = addChild(make<Container>());
    const Parts parts(*_content, "EglBar");
    const Ref<Image> rays = parts.image("rays", "rays"), title = parts.image("reward", "reward");
    _claimButton = parts.button("continueButton", "panels/playButton", LangManager::current().getLang("button_claim"),
                                [this] { claim(); });
    _claimButton->addShadow();
    // Taken while the parts stand in their places from the layout, before the title is moved away
    // for its entrance. place() fits this rectangle into the screen after each resize.
    _area = _content->ownBounds();
    _claimButton->setVisible(false);
    place();

    for (DisplayObject* light : std::initializer_list<DisplayObject*>{_veil.get(), rays.get()})
        tweenFrom(*light, 0.5, {.alpha = 0}).after(0.5);
    tweenFrom(*title, 0.5, {.y = -AlignUtil::STAGE_HEIGHT}, Ease::backOut).after(0.6);
    later(0.6, [] { SoundsManager::current().playSound("reward"); });
    listen(Context::dispatcher(), ScreenEvent::RESIZE, &GiftDisplay::place);
}

void GiftDisplay::place()
{
    const Point stage = AlignUtil::screenSize();
    _veil->setWidth(stage.x);
    _veil->setHeight(stage.y);
    // Shrinks the content if needed but never enlarges it. An area of 1000 x 800 on a screen of
    // 500 x 800 gives the least of 1, 0.485 and 0.97, so 0.485.
    const double scale = std::min({1.0, stage.x * USED_STAGE / _area.width, stage.y * USED_STAGE / _area.height});
    _content->setScale(scale);
    _content->setPosition(stage * 0.5 - _area.center() * scale);
}

void GiftDisplay::takeGift(ClipFrameAnimator& gift)
{
    const Rect target = LayoutManager::askRectangle("EglBar.giftTarget");
    const double size = target.width / gift.ownBounds().width;
    // The gift becomes a child of the content before it moves, because the target is given in the
    // coordinates of the layout, and so that it is scaled and faded along with the rest.
    _content->adopt(gift);
    AlignUtil::pivotCenter(&gift);
    tween(gift, 0.8, {.x = target.center().x, .y = target.center().y, .scale = size}, Ease::cubicInOut).after(0.5);
    gift.fps = OPENING;
    // Flight and opening overlap: the clip starts after 0.38 seconds, the flight after 0.5.
    gift.playToFrame(_frames.open, 0.38, Ease::linear, [this, &gift] { onOpened(gift); });
}

void GiftDisplay::onOpened(ClipFrameAnimator& gift)
{
    gift.fps = SPREADING;
    gift.playToFrame(_frames.last, 0, Ease::linear);
    const Ref<RewardRow> row = _content->addChild(make<RewardRow>(_reward));
    const Rect target = LayoutManager::askRectangle("EglBar.giftTarget");
    // A reward without contents has no width, and the check avoids a division by 0. A row 1000
    // wide is scaled to 0.7, while one 200 wide would get 3.5 and is held at 1.4.
    if (const double width = row->width(); width > 0)
        row->setScale(std::min(LARGEST_ROW, WIDEST_ROW / width));
    // This is where the row ends up, centred above the gift. The tween below starts from the
    // gift's centre at scale 0, so the row seems to come out of it.
    row->setPosition(target.center().x - row->width() / 2, target.y - ROW_RISE);
    tweenFrom(*row, 0.5, {.x = target.center().x, .y = target.center().y, .scale = 0}, Ease::backOut).after(0.1);

    _claimButton->setVisible(true);
    // The row was added after the button and would otherwise lie above it.
    _content->raise(*_claimButton);
    tweenFrom(*_claimButton, 0.5, {.y = _claimButton->y() + AlignUtil::STAGE_HEIGHT}, Ease::backOut).after(0.3);
    _autoClaim = later(EndGameLoopModel::current().autoCloseTime(), &GiftDisplay::claim);
}

void GiftDisplay::claim()
{
    // Emptying the callback makes the claim happen once: a second tap, or the timer after a tap,
    // finds nothing and returns.
    const auto onClaim = std::exchange(_onClaim, {});
    if (!onClaim)
        return;
    _autoClaim.cancel();
    setTouchable(false);
    // a moment later, so that the background of a victory panel can replace it
    tween(*_veil, 0.35, {.alpha = 0}).after(0.1);
    // The veil is gone after 0.1 + 0.35 = 0.45 seconds, just before the display is disposed of
    // here at 0.5.
    tween(*_content, 0.5, {.alpha = 0}).then([this] { dispose(); });
    onClaim(ClaimFlight::begin(*_content));
}
