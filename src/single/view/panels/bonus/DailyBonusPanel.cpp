#include "view/panels/bonus/DailyBonusPanel.h"

#include "events/AdEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/PopUpManager.h"
#include "managers/SoundsManager.h"
#include "model/LevelsModel.h"
#include "model/LivesModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "utils/MathUtil.h"
#include "view/bars/CoinsBar.h"
#include "view/bars/LivesBar.h"
#include "view/components/FlightTarget.h"

#include <numbers>

namespace {

constexpr double BACKGROUND_ALPHA = 0.7;
// Seconds from the end of a spin until the day's reward is given, and from then until the day is marked as done.
constexpr double DAY_REWARD_DELAY_AFTER_SPIN = 2, DAY_DONE_MARK_DELAY = 2;
constexpr double LANDED_REWARD_SCALE = 0.6;
constexpr RewardDisplay::GiftClipFrames GIFT_CLIP_FRAMES{15, 39};
constexpr const char* WEEK_LAYOUT = "DailyBonusWeek";

void playSound(const char* sound)
{
    SoundsManager::current().playSound(sound);
}

// ---- example states for `./play --open`

/// Loads the bonus of a player who has collected the rewards of `day` days.
void prepareExampleDay(int day, bool isFree, int cost = 0)
{
    constexpr int WON_LEVELS = 30;
    for (int level = 1; level <= WON_LEVELS; ++level)
        UserModel::current().user()->levels[level].stars = 3;
    DailyBonusModel::current().loadDailyBonus(
        Value::record({{"config", Value::record({{"spinCost", cost}, {"spinCostCurrency", "coins"}})}}),
        Value::record({{"paytable", toValue(DailyBonusModel::DAILY_BONUS_CONFIG->payTable)},
                       {"spin", isFree},
                       {"sequential_spin", day}}),
        DailyBonusModel::DAILY_BONUS_REWARDS_NONBUYERS);
}

void startExampleSpin()
{
    PopUpManager::current().getPanel<DailyBonusPanel>()->slots().spin();
}

const EventsMap::Route<DailyBonusPanel> route{
    OpenPanelEvent::DAILY_BONUS_PANEL,
    {{"free", {}, [] { prepareExampleDay(2, true); }},
     {"paid", {}, [] { prepareExampleDay(4, false, 50); }},
     {"spinning", {}, [] { prepareExampleDay(2, true); }, startExampleSpin, 2.3},
     {"prize", {}, [] { prepareExampleDay(2, true); }, startExampleSpin, 5.2},
     {"done", {}, [] { prepareExampleDay(2, true); }, startExampleSpin, 13},
     {"gift", {}, [] { prepareExampleDay(6, true); }, startExampleSpin, 10}}};

} // namespace

DailyBonusPanel::DailyBonusPanel()
{
    DailyBonusModel::current().updateConsecutiveDailyBous();
}

void DailyBonusPanel::createChildren()
{
    const LangManager& texts = LangManager::current();
    const std::string layout = LayoutManager::keyForOrientation("DailyBonusPanel");
    createCommonChildren(layout, texts.getLang("panel_dailyBonus_title"));
    const LayoutParts parts(*this, layout);
    _slots = parts.add("slots", make<Slots>());
    listen(*_slots, SlotsEvent::SPIN_STARTED, &DailyBonusPanel::onSpinStarted);
    listen(*_slots, SlotsEvent::SPIN_REWARD_RECEIVED, &DailyBonusPanel::onSpinResultReceived);
    listen(*_slots, SlotsEvent::SPIN_ENDED, &DailyBonusPanel::onSpinEnded);
    parts.mascot("mascot", "panels/mascotPoi", LevelsModel::SELECTED_MAP)->setTouchable(false);
    moveToTop(*txtTitle); // otherwise the tails of some guides cover the title
    _weekView = parts.add("week", make<Container>());
    createWeek();
    // If further spins can be bought, the spin button appears again after a spin, so "Continue" has to be elsewhere.
    const bool hasPaidSpins = DailyBonusModel::DAILY_BONUS_CONFIG->spinCost > 0;
    _continueButton = parts.button(hasPaidSpins ? "continueButtonBelow" : "continueButton", "panels/continueBlueButton",
                                   texts.getLang("button_continue"), [this] { close(); });
    _continueButton->setAlpha(0); // not hidden, so that the panel's size includes the button
    _continueButton->setTouchable(false);
    closeWhen([this] { // the spin was used on another device
        return !_isSpinning && !_slots->resultSymbol() && !DailyBonusModel::current().freeSpin();
    });
    resizeBackgroundForPaidSpins();
    announceContentReady();
    PopUpManager::current().setBackgroundScreenAlpha(BACKGROUND_ALPHA);
}

/// Moves the views instead of creating them again, since the slot machine may be spinning.
void DailyBonusPanel::onOrientationChange()
{
    LayoutManager::positionChildren(*this, LayoutManager::keyForOrientation("DailyBonusPanel"));
    resizeBackgroundForPaidSpins();
}

/// With paid spins, "Continue" stands below the days, because the spin button appears again.
void DailyBonusPanel::resizeBackgroundForPaidSpins()
{
    if (DailyBonusModel::DAILY_BONUS_CONFIG->spinCost > 0)
        resizeBackground(LayoutManager::keyForOrientation("DailyBonusPanel") + ".supportWithPaidSpins");
}

// ---- the row of days with their rewards

void DailyBonusPanel::createWeek()
{
    const LangManager& texts = LangManager::current();
    const LayoutParts parts(*_weekView, WEEK_LAYOUT);
    parts.text("txtDailyBonus", texts.getLang("panel_dailyBonus_play_everyday"));
    parts.image("daysSupport", "panels/daysSupport");
    parts.frame("bonusListSupport", "panels/panelShopBack",
                LayoutManager::askRectangle(parts.key("bonusListSupport.grid")));
    createDays(parts);
    parts.text("txtDaysRaw", texts.getLang("daily_bonus_bottom_label"));
}

void DailyBonusPanel::createDays(const LayoutParts& parts)
{
    const DailyBonusModel& model = DailyBonusModel::current();
    for (const Value& reward : model.getConsecutiveRewards()) {
        const int number = static_cast<int>(_days.size()), today = model.getSequentialDay();
        const std::string key = "txDay" + std::to_string(number + 1);
        const Rect column = LayoutManager::askRectangle(parts.key(key));
        const RewardVO content = RewardVO::read(reward);
        Day& day = _days.emplace_back(Day{.position = {column.x, column.y}});
        if (number == today) {
            _todayHighlight = parts.image("currentDayItem", "slots/currentDayItem");
            AlignUtil::centerMiddle(column, _todayHighlight.get());
        }
        if (number < today)
            addDayImage(day, "itemMark", "panels/itemMark");
        else if (content.hasMoreThanCoins()) // a closed box, which doesn't tell what is in it
            day.icon = addDayImage(day, "rewardCDB", "slots/rewardCDB");
        else
            day.icon = addDayImage(day, "coin", "bars/coin");
        if (!content.hasMoreThanCoins()) {
            const Ref<TextField> amount = parts.text("txtCount", std::to_string(content.coins));
            amount->setPosition(amount->position() + day.position);
        }
        parts.text(key, LangManager::current().getLang("panel_dailyBonus_day", number + 1));
    }
}

Ref<Image> DailyBonusPanel::addDayImage(const Day& day, const char* name, const char* texture) const
{
    const LayoutParts parts(*_weekView, WEEK_LAYOUT);
    const Ref<Image> image = parts.image(name, texture);
    image->setPosition(day.position + LayoutManager::askPoint(parts.key(name)));
    return image;
}

// ---- closing of the panel, and the buttons for it

void DailyBonusPanel::close(std::function<void()> onClose)
{
    Panel::close(std::move(onClose));
    if (!std::exchange(_isClosed, true))
        dispatcher->send(AdEvent::TRIGGER_AD, {.trigger = "DailyBonusCollect"});
}

void DailyBonusPanel::dispose()
{
    if (!isDisposed() && DailyBonusModel::exists())
        DailyBonusModel::current().skipRewardAnimations();
    if (_giftDisplay)
        _giftDisplay->dispose();
    Panel::dispose();
}

/// The buttons can't be enabled while the slot machine spins.
void DailyBonusPanel::setButtonsEnabled(bool isOn, bool withContinue)
{
    if (isOn && _isSpinning)
        return;
    const bool hasContinue = isOn && withContinue;
    closeButton->setEnabled(isOn);
    _continueButton->setTouchable(hasContinue);
    tween(*_continueButton, 0.3, {.alpha = hasContinue ? 1 : 0});
}

// ---- a spin of the slot machine, and the rewards after it

/// Until the server has answered, the player can close the panel. He then gets the reward without an animation.
void DailyBonusPanel::onSpinStarted()
{
    _isSpinning = true;
    setButtonsEnabled(false);
    closeButton->setEnabled(true);
}

void DailyBonusPanel::onSpinResultReceived()
{
    closeButton->setEnabled(false);
}

void DailyBonusPanel::onSpinEnded()
{
    _isSpinning = false;
    _slots->enableSpinAgain();
    playSound("combo2");
    later(DAY_REWARD_DELAY_AFTER_SPIN, &DailyBonusPanel::showDayReward,
          animateSpinRewardToBar() - DAY_REWARD_DELAY_AFTER_SPIN);
}

/// Returns the seconds until the reward has landed.
double DailyBonusPanel::animateSpinRewardToBar()
{
    const DailyBonusVO::Award award = DailyBonusModel::current().award();
    const bool isLife = award.helper == DailyBonusVO::LIFE_REWARD, isCoins = award.helper.empty();
    constexpr double DISTANCE_ABOVE_STAGE = 80;
    const auto above = [] { return Point{AlignUtil::STAGE_WIDTH / 2, -DISTANCE_ABOVE_STAGE}; };
    const Ref<FlightTarget> target = isLife    ? make<FlightTarget>(LivesBar::iconPosition)
                                     : isCoins ? make<FlightTarget>(CoinsBar::iconPosition)
                                               : make<FlightTarget>(above);
    return animateCopiesToTarget(*_slots->resultSymbol(), target, "useBombHelper",
                                 isCoins ? *DailyBonusModel::DAILY_BONUS_NUMBER_OF_COINS_FLY : 1, award.coins,
                                 [isLife] { LivesModel::current().landLives(isLife); });
}

/// If the day's reward is a gift, it opens only after the spin's reward has landed, because the open gift would hide
/// that.
void DailyBonusPanel::showDayReward(double secondsToLanding)
{
    if (_giftDisplay) // removes the gift of the previous spin
        _giftDisplay->claimReward();
    DailyBonusModel& model = DailyBonusModel::current();
    const auto today = static_cast<size_t>(model.getSequentialDay());
    const RewardVO reward = RewardVO::read(model.sendRewardToServer());
    if (today < _days.size() && reward.hasMoreThanCoins())
        return void(later(std::max(0.0, secondsToLanding), [=, this] { openGift(_days[today], reward); }));
    later(DAY_DONE_MARK_DELAY, &DailyBonusPanel::markDayDone);
    if (today >= _days.size() || reward.coins == 0)
        return setButtonsEnabled(true);
    playSound("useBombHelper");
    flyCoins(_days[today], reward.coins);
}

void DailyBonusPanel::flyCoins(Day& day, int coins)
{
    const auto onLanded = [own = Weak<DailyBonusPanel>(this)] {
        if (own)
            own->later(1.2, [panel = own.get()] { panel->setButtonsEnabled(true); });
    };
    if (!day.icon)
        day.icon = addDayImage(day, "coin", "bars/coin");
    animateCopiesToTarget(*day.icon, make<FlightTarget>(CoinsBar::iconPosition), "collectFlower1",
                          DailyBonusModel::current().gatFlyCoinsCount(), coins, onLanded);
}

/// The day is only marked as done after the player has closed the gift, because the open gift hides the day.
void DailyBonusPanel::openGift(Day& day, const RewardVO& reward)
{
    playSound("useBombHelper");
    if (const Ref<Image> box = std::exchange(day.icon, nullptr)) // replaced by a clip that shows how the box opens
        box->dispose();
    const Ref<ClipFrameAnimator> gift =
        _weekView->addChild(make<ClipFrameAnimator>(AssetsManager::current().createClipOrEmpty("Reward", "Rewards")));
    const Rect box = LayoutManager::askRectangle(std::string(WEEK_LAYOUT) + ".rewardCDB");
    AlignUtil::fit(Rect{box.x + day.position.x, box.y + day.position.y, box.width, box.height}, gift.get());
    _giftDisplay = RewardDisplay::show(*gift, GIFT_CLIP_FRAMES, reward, [this](double seconds) {
        markDayDone();
        later(seconds, [this] { setButtonsEnabled(true, Context::isFBConnected()); });
    });
}

void DailyBonusPanel::markDayDone()
{
    DailyBonusModel& model = DailyBonusModel::current();
    const auto today = static_cast<size_t>(model.getSequentialDay());
    playSound("collectFlower3");
    if (!model.tryCompleteDay() || today >= _days.size())
        return;
    Day& day = _days[today];
    if (const Ref<Image> icon = std::exchange(day.icon, nullptr))
        DisplayUtil::fade(*icon, 1);

    constexpr double HALF_TURN = std::numbers::pi;
    AlignUtil::pivotCenter(_todayHighlight.get());
    timeline()
        .add(tween(*_todayHighlight, 1, {.scale = 2, .rotation = HALF_TURN}, Ease::backOut))
        .add(tween(*_todayHighlight, 1, {.scale = 1, .rotation = 2 * HALF_TURN}, Ease::backOut))
        .add(tween(*_todayHighlight, 0.3, {.alpha = 0}));
    const Ref<Image> mark = addDayImage(day, "itemMark", "panels/itemMark");
    AlignUtil::pivotCenter(mark.get());
    tweenFrom(*mark, 1, {.alpha = 0});
    timeline().add(tween(*mark, 1, {.scale = 2}, Ease::backOut)).add(tween(*mark, 1, {.scale = 1}, Ease::backOut));
}

/// Lets `count` copies of `source` fly to the target, each with its share of the coins. Returns the seconds until all
/// have landed.
double DailyBonusPanel::animateCopiesToTarget(const Image& source, const Ref<FlightTarget>& target, const char* sound,
                                              int count, int coins, const std::function<void()>& onLanded)
{
    PopUpManager::current().displayRoot().addChild(target);
    return target->animateCopiesToTarget(source, count, LANDED_REWARD_SCALE, sound, [=](int i) {
        UserModel::current().landCoins(MathUtil::evenSplitPart(coins, count, i));
        if (onLanded)
            onLanded();
    });
}
