#include "view/panels/bonus/DailyBonusPanel.h"

#include "controller/Context.h"
#include "controller/EventsMap.h"
#include "events/AdEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/PopUpManager.h"
#include "managers/SoundsManager.h"
#include "model/LevelsModel.h"
#include "model/LivesModel.h"
#include "model/UserModel.h"
#include "ui/Parts.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "utils/MathUtil.h"
#include "view/bars/CoinsBar.h"
#include "view/bars/LivesBar.h"
#include "view/components/Landing.h"

#include <numbers>

namespace {

constexpr double DARK = 0.7;
constexpr double REWARD_WAIT = 2, MARK_WAIT = 2; // seconds, behind the machine and behind the reward
constexpr double LANDED_SIZE = 0.6;
constexpr GiftDisplay::Frames GIFT{15, 39};
constexpr const char* WEEK = "DailyBonusWeek"; // its layout

void play(const char* sound)
{
    SoundsManager::current().playSound(sound);
}

// ---- examples

/// A player who has been there for some days.
void prepare(int day, bool isFree, int cost = 0)
{
    constexpr int LEVELS = 30;
    for (int level = 1; level <= LEVELS; ++level)
        UserModel::current().user()->levels[level].stars = 3;
    DailyBonusModel::current().loadDailyBonus(
        Value::record({{"config", Value::record({{"spinCost", cost}, {"spinCostCurrency", "coins"}})}}),
        Value::record({{"paytable", toValue(DailyBonusModel::DAILY_BONUS_CONFIG->payTable)},
                       {"spin", isFree},
                       {"sequential_spin", day}}),
        DailyBonusModel::DAILY_BONUS_REWARDS_NONBUYERS);
}

void spin()
{
    PopUpManager::current().getPanel<DailyBonusPanel>()->slots().spin();
}

const EventsMap::Route<DailyBonusPanel> route{OpenPanelEvent::DAILY_BONUS_PANEL,
                                              {{"free", {}, [] { prepare(2, true); }},
                                               {"paid", {}, [] { prepare(4, false, 50); }},
                                               {"spinning", {}, [] { prepare(2, true); }, spin, 2.3},
                                               {"prize", {}, [] { prepare(2, true); }, spin, 5.2},
                                               {"done", {}, [] { prepare(2, true); }, spin, 13},
                                               {"gift", {}, [] { prepare(6, true); }, spin, 10}}};

} // namespace

DailyBonusPanel::DailyBonusPanel()
{
    DailyBonusModel::current().updateConsecutiveDailyBous();
}

void DailyBonusPanel::createChildren()
{
    const LangManager& texts = LangManager::current();
    const std::string layout = LayoutManager::held("DailyBonusPanel");
    createCommonChildren(layout, texts.getLang("panel_dailyBonus_title"));
    const Parts parts(*this, layout);
    _slots = parts.place("slots", make<Slots>());
    listen(*_slots, SlotsEvent::SPIN_STARTED, &DailyBonusPanel::onSpinStarted);
    listen(*_slots, SlotsEvent::SPIN_ANSWERED, &DailyBonusPanel::onSpinAnswered);
    listen(*_slots, SlotsEvent::SPIN_ENDED, &DailyBonusPanel::onSpinEnded);
    parts.mascot("mascot", "panels/mascotPoi", LevelsModel::SELECTED_MAP)->setTouchable(false);
    raise(*txtTitle); // a long tail hangs over the ribbon
    _week = parts.place("week", make<Container>());
    createWeek();
    const bool hasPaidSpins = DailyBonusModel::DAILY_BONUS_CONFIG->spinCost > 0; // the spin button comes back
    _shareButton = parts.button(hasPaidSpins ? "continueButtonBelow" : "continueButton", "panels/continueBlueButton",
                                texts.getLang("button_continue"), [this] { close(); });
    _shareButton->setAlpha(0); // the panel is placed with room for it
    _shareButton->setTouchable(false);
    closeOnce([this] { // another device has turned it
        return !_isSpinning && !_slots->resultSymbol() && !DailyBonusModel::current().freeSpin();
    });
    fitPlate();
    announceContentReady();
    PopUpManager::current().setBackgroundScreenAlpha(DARK);
}

/// The machine may be turning.
void DailyBonusPanel::onTurn()
{
    LayoutManager::arrange(*this, LayoutManager::held("DailyBonusPanel"));
    fitPlate();
}

/// "Continue" stands below the days while the machine keeps its button.
void DailyBonusPanel::fitPlate()
{
    if (DailyBonusModel::DAILY_BONUS_CONFIG->spinCost > 0)
        resizePlate(LayoutManager::held("DailyBonusPanel") + ".supportWithPaidSpins");
}

// ---- the days

void DailyBonusPanel::createWeek()
{
    const LangManager& texts = LangManager::current();
    const Parts parts(*_week, WEEK);
    parts.text("txtDailyBonus", texts.getLang("panel_dailyBonus_play_everyday"));
    parts.image("daysSupport", "panels/daysSupport");
    parts.frame("bonusListSupport", "panels/panelShopBack",
                LayoutManager::askRectangle(parts.key("bonusListSupport.grid")));
    createDays(parts);
    parts.text("txtDaysRaw", texts.getLang("daily_bonus_bottom_label"));
}

void DailyBonusPanel::createDays(const Parts& parts)
{
    const DailyBonusModel& model = DailyBonusModel::current();
    for (const Value& reward : model.getConsecutiveRewards()) {
        const int number = static_cast<int>(_days.size()), today = model.getSequentialDay();
        const std::string key = "txDay" + std::to_string(number + 1);
        const Rect column = LayoutManager::askRectangle(parts.key(key));
        const RewardVO content = RewardVO::read(reward);
        Day& day = _days.emplace_back(Day{.place = {column.x, column.y}});
        if (number == today) {
            _currentBack = parts.image("currentDayItem", "slots/currentDayItem");
            AlignUtil::centerMiddle(column, _currentBack.get());
        }
        if (number < today)
            addToDay(day, "itemMark", "panels/itemMark");
        else if (content.isGift()) // a box says nothing of what is in it
            day.icon = addToDay(day, "rewardCDB", "slots/rewardCDB");
        else
            day.icon = addToDay(day, "coin", "bars/coin");
        if (!content.isGift()) {
            const Ref<TextField> amount = parts.text("txtCount", std::to_string(content.coins));
            amount->setPosition(amount->position() + day.place);
        }
        parts.text(key, LangManager::current().getLang("panel_dailyBonus_day", number + 1));
    }
}

Ref<Image> DailyBonusPanel::addToDay(const Day& day, const char* name, const char* texture) const
{
    const Parts parts(*_week, WEEK);
    const Ref<Image> image = parts.image(name, texture);
    image->setPosition(day.place + LayoutManager::askPoint(parts.key(name)));
    return image;
}

// ---- open and closed

void DailyBonusPanel::close(std::function<void()> onClose)
{
    Panel::close(std::move(onClose));
    if (!std::exchange(_isClosed, true))
        dispatcher->send(AdEvent::TRIGGER_AD, {.trigger = "DailyBonusCollect"});
}

void DailyBonusPanel::dispose()
{
    if (!isDisposed() && DailyBonusModel::exists())
        DailyBonusModel::current().settle();
    if (_rewardPanel)
        _rewardPanel->dispose();
    Panel::dispose();
}

/// Not while the machine turns.
void DailyBonusPanel::setButtonsEnabled(bool isOn, bool withContinue)
{
    if (isOn && _isSpinning)
        return;
    const bool hasContinue = isOn && withContinue;
    closeButton->setEnabled(isOn);
    _shareButton->setTouchable(hasContinue);
    tween(*_shareButton, 0.3, {.alpha = hasContinue ? 1 : 0});
}

// ---- a turn

/// A silent server holds nobody here. What it brings then comes without the show.
void DailyBonusPanel::onSpinStarted()
{
    _isSpinning = true;
    setButtonsEnabled(false);
    closeButton->setEnabled(true);
}

void DailyBonusPanel::onSpinAnswered()
{
    closeButton->setEnabled(false);
}

void DailyBonusPanel::onSpinEnded()
{
    _isSpinning = false;
    _slots->enableSpinAgain();
    play("combo2");
    later(REWARD_WAIT, &DailyBonusPanel::showDayReward, flyPrize() - REWARD_WAIT);
}

/// Answers with the seconds until it has landed.
double DailyBonusPanel::flyPrize()
{
    const DailyBonusVO::Award award = DailyBonusModel::current().award();
    const bool isLife = award.helper == DailyBonusVO::LIFE, isCoins = award.helper.empty();
    constexpr double OUTSIDE = 80;
    const auto above = [] { return Point{AlignUtil::STAGE_WIDTH / 2, -OUTSIDE}; };
    const Ref<Landing> target = isLife    ? make<Landing>(LivesBar::place)
                                : isCoins ? make<Landing>(CoinsBar::place)
                                          : make<Landing>(above);
    return fly(*_slots->resultSymbol(), target, "useBombHelper",
               isCoins ? *DailyBonusModel::DAILY_BONUS_NUMBER_OF_COINS_FLY : 1, award.coins,
               [isLife] { LivesModel::current().landLives(isLife); });
}

/// A gift waits until the prize has landed: it would hide it.
void DailyBonusPanel::showDayReward(double prizeFlies)
{
    if (_rewardPanel) // of the turn before
        _rewardPanel->claim();
    DailyBonusModel& model = DailyBonusModel::current();
    const auto today = static_cast<size_t>(model.getSequentialDay());
    const RewardVO reward = RewardVO::read(model.sendRewardToServer());
    if (today < _days.size() && reward.isGift())
        return void(later(std::max(0.0, prizeFlies), [=, this] { openGift(_days[today], reward); }));
    later(MARK_WAIT, &DailyBonusPanel::markDay);
    if (today >= _days.size() || reward.coins == 0)
        return setButtonsEnabled(true);
    play("useBombHelper");
    flyCoins(_days[today], reward.coins);
}

void DailyBonusPanel::flyCoins(Day& day, int coins)
{
    const auto onLanded = [own = Weak<DailyBonusPanel>(this)] {
        if (own)
            own->later(1.2, [panel = own.get()] { panel->setButtonsEnabled(true); });
    };
    if (!day.icon)
        day.icon = addToDay(day, "coin", "bars/coin");
    fly(*day.icon, make<Landing>(CoinsBar::place), "collectFlower1", DailyBonusModel::current().gatFlyCoinsCount(),
        coins, onLanded);
}

/// The day is ticked off once nothing hides it.
void DailyBonusPanel::openGift(Day& day, const RewardVO& reward)
{
    play("useBombHelper");
    if (const Ref<Image> box = std::exchange(day.icon, nullptr)) // it is the one that opens
        box->dispose();
    const Ref<ClipFrameAnimator> gift =
        _week->addChild(make<ClipFrameAnimator>(AssetsManager::current().createClip("Reward", "Rewards")));
    const Rect box = LayoutManager::askRectangle(std::string(WEEK) + ".rewardCDB");
    AlignUtil::fit(Rect{box.x + day.place.x, box.y + day.place.y, box.width, box.height}, gift.get());
    _rewardPanel = GiftDisplay::show(*gift, GIFT, reward, [this](double seconds) {
        markDay();
        later(seconds, [this] { setButtonsEnabled(true, Context::isFBConnected()); });
    });
}

void DailyBonusPanel::markDay()
{
    DailyBonusModel& model = DailyBonusModel::current();
    const auto today = static_cast<size_t>(model.getSequentialDay());
    play("collectFlower3");
    if (!model.tickOffDay() || today >= _days.size())
        return;
    Day& day = _days[today];
    if (const Ref<Image> icon = std::exchange(day.icon, nullptr))
        DisplayUtil::fade(*icon, 1);

    constexpr double HALF_TURN = std::numbers::pi;
    AlignUtil::pivotCenter(_currentBack.get());
    timeline()
        .add(tween(*_currentBack, 1, {.scale = 2, .rotation = HALF_TURN}, Ease::backOut))
        .add(tween(*_currentBack, 1, {.scale = 1, .rotation = 2 * HALF_TURN}, Ease::backOut))
        .add(tween(*_currentBack, 0.3, {.alpha = 0}));
    const Ref<Image> mark = addToDay(day, "itemMark", "panels/itemMark");
    AlignUtil::pivotCenter(mark.get());
    tweenFrom(*mark, 1, {.alpha = 0});
    timeline().add(tween(*mark, 1, {.scale = 2}, Ease::backOut)).add(tween(*mark, 1, {.scale = 1}, Ease::backOut));
}

/// Each with its share of the coins.
double DailyBonusPanel::fly(const Image& source, const Ref<Landing>& target, const char* sound, int count, int coins,
                            const std::function<void()>& onLanded)
{
    PopUpManager::current().displayRoot().addChild(target);
    return target->fly(source, count, LANDED_SIZE, sound, [=](int i) {
        UserModel::current().landCoins(MathUtil::share(coins, count, i));
        if (onLanded)
            onLanded();
    });
}
