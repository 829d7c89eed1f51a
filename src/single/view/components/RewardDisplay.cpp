/*
 * Shows a reward in steps: the gift flies to the middle and plays to its open frame, then the row
 * of contents and the claim button appear, and a timer starts that claims if the player does not.
 * Everything but the dark background is in `_content`, which is scaled as a whole, so the parts
 * can use layout coordinates on any screen size. Claiming works once: it fades the view out,
 * reports the flight time to the caller and disposes the view.
 */
#include "view/components/RewardDisplay.h"

#include "events/ScreenEvent.h"
#include "managers/LangManager.h"
#include "managers/PopUpManager.h"
#include "managers/SoundsManager.h"
#include "model/EndGameLoopModel.h"
#include "services/Context.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/LayoutManager.h"
#include "view/components/ClaimFlight.h"
#include "view/components/RewardRow.h"

namespace {

constexpr double MODAL_BACKGROUND_ALPHA = 0.7, MAX_CONTENT_TO_STAGE_RATIO = 0.97;
// The gift's clip plays at the first speed until the gift is open, then at the second one.
constexpr double GIFT_OPENING_FPS = 18, REWARDS_SPREADING_FPS = 24;
constexpr double MAX_REWARD_ROW_WIDTH = 700, MAX_REWARD_ROW_SCALE = 1.4, REWARD_ROW_OFFSET_Y = 190;

} // namespace

Ref<RewardDisplay> RewardDisplay::show(ClipFrameAnimator& gift, GiftClipFrames frames, const RewardVO& reward,
                                       OnClaim onClaim)
{
    // The view has to be on the display root before the gift is moved into it, because the gift
    // keeps its place on the screen and that needs a common root for both.
    const Ref<RewardDisplay> display =
        PopUpManager::current().displayRoot().addChild(make<RewardDisplay>(frames, reward, std::move(onClaim)));
    display->moveAndOpenGift(gift);
    return display;
}

RewardDisplay::RewardDisplay(GiftClipFrames frames, RewardVO reward, OnClaim onClaim)
    : _giftClipFrames(frames), _reward(std::move(reward)), _onClaim(std::move(onClaim))
{
    _modalBackground = addChild(make<Quad>(1, 1, PopUpManager::BACKGROUND_SCREEN_COLOR));
    _modalBackground->setAlpha(MODAL_BACKGROUND_ALPHA);
    _content = addChild(make<Container>());
    const LayoutParts parts(*_content, "EglBar");
    const Ref<Image> rays = parts.image("rays", "rays"), title = parts.image("reward", "reward");
    _claimButton = parts.button("continueButton", "panels/playButton", LangManager::current().getLang("button_claim"),
                                [this] { claimReward(); });
    _claimButton->addShadow();
    // Measured while the button is still visible and before the gift and the row are added, so
    // those do not change the scale later. updateLayout() divides by this size and has to come
    // after it.
    _contentBounds = _content->localBounds();
    _claimButton->setVisible(false);
    updateLayout();

    for (DisplayObject* light : std::initializer_list<DisplayObject*>{_modalBackground.get(), rays.get()})
        tweenFrom(*light, 0.5, {.alpha = 0}).after(0.5);
    tweenFrom(*title, 0.5, {.y = -AlignUtil::STAGE_HEIGHT}, Ease::backOut).after(0.6);
    later(0.6, [] { SoundsManager::current().playSound("reward"); });
    listen(Context::dispatcher(), ScreenEvent::RESIZE, &RewardDisplay::updateLayout);
}

void RewardDisplay::updateLayout()
{
    const Point stage = AlignUtil::screenSize();
    _modalBackground->setWidth(stage.x);
    _modalBackground->setHeight(stage.y);
    // The contents shrink to fit but never grow. On a stage of 1000 by 600, contents of 1200 by
    // 500 get min(1, 970 / 1200, 582 / 500), about 0.81.
    const double scale = std::min({1.0, stage.x * MAX_CONTENT_TO_STAGE_RATIO / _contentBounds.width,
                                   stage.y * MAX_CONTENT_TO_STAGE_RATIO / _contentBounds.height});
    _content->setScale(scale);
    // The bounds need not start at 0, so their scaled centre is taken off to bring it to the
    // middle of the stage.
    _content->setPosition(stage * 0.5 - _contentBounds.center() * scale);
}

void RewardDisplay::moveAndOpenGift(ClipFrameAnimator& gift)
{
    const Rect target = LayoutManager::askRectangle("EglBar.giftTarget");
    // Computed from the unscaled width, since the tween sets the gift's final scale and does not
    // multiply the current one.
    const double size = target.width / gift.localBounds().width;
    _content->addChildKeepingPosition(gift);
    AlignUtil::pivotCenter(&gift);
    tween(gift, 0.8, {.x = target.center().x, .y = target.center().y, .scale = size}, Ease::cubicInOut).after(0.5);
    gift.fps = GIFT_OPENING_FPS;
    gift.playToFrame(_giftClipFrames.open, 0.38, Ease::linear, [this, &gift] { onGiftOpened(gift); });
}

void RewardDisplay::onGiftOpened(ClipFrameAnimator& gift)
{
    gift.fps = REWARDS_SPREADING_FPS;
    gift.playToFrame(_giftClipFrames.last, 0, Ease::linear);
    const Ref<RewardRow> row = _content->addChild(make<RewardRow>(_reward));
    const Rect target = LayoutManager::askRectangle("EglBar.giftTarget");
    // An empty reward gives a row without width, which must not be divided by. A row of 1000 is
    // scaled to 0.7 to fit; one of 400 would allow 1.75 but stops at 1.4.
    if (const double width = row->width(); width > 0)
        row->setScale(std::min(MAX_REWARD_ROW_SCALE, MAX_REWARD_ROW_WIDTH / width));
    row->setPosition(target.center().x - row->width() / 2, target.y - REWARD_ROW_OFFSET_Y);
    tweenFrom(*row, 0.5, {.x = target.center().x, .y = target.center().y, .scale = 0}, Ease::backOut).after(0.1);

    _claimButton->setVisible(true);
    // The row was added after the button and would otherwise lie above it.
    _content->moveToTop(*_claimButton);
    tweenFrom(*_claimButton, 0.5, {.y = _claimButton->y() + AlignUtil::STAGE_HEIGHT}, Ease::backOut).after(0.3);
    // The time counts from the opening of the gift, so the player has the full time to look at the
    // contents.
    _autoClaimDelay = later(EndGameLoopModel::current().autoCloseTime(), &RewardDisplay::claimReward);
}

void RewardDisplay::claimReward()
{
    // The button and the timer both lead here. Taking the callback out lets the first of them win
    // and makes later calls return at once, so the reward is not reported twice. The callback must
    // not be empty, as the view would then stay open.
    const auto onClaim = std::exchange(_onClaim, {});
    if (!onClaim)
        return;
    _autoClaimDelay.cancel();
    setTouchable(false);
    // delayed, so that the modal background of a victory panel can replace this one
    tween(*_modalBackground, 0.35, {.alpha = 0}).after(0.1);
    tween(*_content, 0.5, {.alpha = 0}).then([this] { dispose(); });
    // `_content` still exists here, since it is disposed when its fade of half a second ends. The
    // flights can therefore start from it.
    onClaim(ClaimFlight::animateCoinsAndLivesToBars(*_content));
}
