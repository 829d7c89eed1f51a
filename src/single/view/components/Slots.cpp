/*
 * Runs a slot machine with three reels. spin() checks the connection and the price, starts the
 * reels at once and asks the model for a result; the answer gives each reel its symbol, and the
 * last reel to stop shows the result and sends SPIN_ENDED. The buttons stay off from the start of
 * a spin until enableSpinAgain() is called from outside. The list of symbols is shared by all
 * machines and has to be final before the reels are made.
 */
#include "view/components/Slots.h"

#include "events/OpenAlertEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/SoundsManager.h"
#include "model/HelpersModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "tween/Tweens.h"
#include "ui/LayoutParts.h"
#include "ui/Panel.h"
#include "utils/AlignUtil.h"
#include "utils/ArrayUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "utils/StringUtil.h"

#include <algorithm>

namespace {

/// If the server's row names a picture that does not exist, the reward itself is shown.
std::string symbolOnReel(const DailyBonusVO::PayTableRow& row, size_t reel)
{
    // A row with fewer names than reels repeats its last one: with a single name, all three reels
    // show it. The combination needs at least one entry, because size() - 1 would wrap around for
    // an empty one.
    const std::string& named = row.combination[std::min(reel, row.combination.size() - 1)];
    if (ArrayUtil::arrayContainsValue(*Slots::AVAILABLE_SYMBOLS, named))
        return named;
    return row.award.helper.empty() ? "coins" : row.award.helper;
}

/// Indexes in a shuffled list of symbols, one row for each line of the machine. No symbol appears twice in a line or on
/// a reel.
const std::vector<std::array<size_t, Slots::REELS_NO>> INITIAL_SYMBOL_INDEXES{{4, 2, 1}, {3, 1, 0}, {2, 0, 4}};

} // namespace

Slots::Slots()
{
    // Has to come before createReels(), which draws from this list. The change is permanent, and
    // another machine finds nothing left to erase. Five of the six symbols remain, enough for the
    // highest index, 4.
    if (Context::config()["REMOVE_LAMP_BOOSTER"])
        std::erase(AVAILABLE_SYMBOLS.change(), HelpersModel::LAMP);
    addChild(make<Image>(AssetsManager::current().getTexture("slots/slotsSupport")));
    createReels();
    createButton();
    enableSpinAgain();
}

void Slots::createReels()
{
    const std::vector<std::string> symbols = ArrayUtil::shuffle(*AVAILABLE_SYMBOLS);
    const auto rows = ArrayUtil::shuffle(INITIAL_SYMBOL_INDEXES);
    for (size_t i = 0; i < REELS_NO; ++i) {
        std::vector<std::string> own;
        // Each reel takes one column of the table; unshuffled, the first reel gets the indexes 4,
        // 3 and 2. Shuffling whole rows changes which line is on top but keeps the symbols in each
        // line and column different.
        for (const auto& row : rows)
            own.push_back(symbols.at(row[i]));
        _reels[i] = addChild(make<SlotsReel>(static_cast<int>(i) + 1, own));
        LayoutManager::apply(_reels[i].get(), "Slots.reel" + std::to_string(i + 1));
    }
}

/// The button and the lever do the same.
void Slots::createButton()
{
    const LayoutParts parts(*this, "Slots");
    _leverButton = addChild(Button::createButton(nullptr, [this] { spin(); }));
    _leverButton->name = "lever";
    // The clip is inside a button without a picture of its own, so it is what the player taps.
    _lever = _leverButton->container().addChild(AssetsManager::current().createClipOrEmpty("SlotsLever", "Common"));
    _lever->setLooping(false);
    LayoutManager::apply(_lever.get(), "Slots.slotsLever");
    _spinButton = parts.button("spinButton", "panels/spinButton", LangManager::current().getLang("button_freeSpin"),
                               [this] { spin(); });
    const bool isCash = DailyBonusModel::DAILY_BONUS_CONFIG->spinCostCurrency == UserModel::CASH_CURRENCY;
    const LayoutParts content(_spinButton->container(), "Slots");
    _txtSpinCost = content.text("txtSpinCost", "");
    _currencyIcon = _spinButton->container().addChild(
        make<Image>(AssetsManager::current().getTexture(isCash ? "bars/cash" : "bars/coinSmall")));
    _currencyIcon->setTouchable(false);
    const Rect cost = _txtSpinCost->bounds();
    // A square as high as the text, 6 to its left. For a text at x 100 with height 30 it reaches
    // from 64 to 94.
    AlignUtil::fit(Rect{cost.x - cost.height - 6, cost.y, cost.height, cost.height}, _currencyIcon.get());
}

// The spinning sound is normally stopped by onReelsStopped(), which does not happen if the view
// goes away during a spin. The sounds manager may already be gone when the program ends, and a
// repeated call must not stop a sound that another machine has started.
void Slots::dispose()
{
    if (!isDisposed() && SoundsManager::exists())
        SoundsManager::current().stopSound("slotSpin");
    Container::dispose();
}

void Slots::enableSpinAgain()
{
    const bool isFree = DailyBonusModel::current().freeSpin();
    const int cost = DailyBonusModel::DAILY_BONUS_CONFIG->spinCost;
    // A cost of 0 without a free spin means that there is no further spin: the button disappears
    // and the lever stops reacting.
    const bool isOffered = isFree || cost > 0;
    // spin() has shrunk the button. That tween has to end before the reset, or it would go on
    // changing the restored values.
    Tweens::current().stop(*_spinButton);
    DisplayUtil::reset(*_spinButton);
    LayoutManager::apply(_spinButton.get(), "Slots.spinButton");
    _spinButton->setVisible(isOffered);
    for (const Ref<Button>& button : {_spinButton, _leverButton}) {
        button->setTouchable(isOffered);
        button->setPrice(isFree ? "" : std::to_string(cost));
    }
    _spinButton->setLabel(LangManager::current().getLang(isFree ? "button_freeSpin" : "button_paidSpin"));
    _spinButton->setLabelStyle(
        Button::UP_STATE, LayoutManager::askStyle(isFree ? "Slots.spinButton.freeLabel" : "Slots.spinButton.label"));
    _txtSpinCost->setText(StringUtil::addDigitSeparators(int64_t{cost}));
    for (DisplayObject* price : std::initializer_list<DisplayObject*>{_currencyIcon.get(), _txtSpinCost.get()})
        price->setVisible(!isFree);
}

bool Slots::canPaySpin() const
{
    const auto& config = *DailyBonusModel::DAILY_BONUS_CONFIG;
    return UserModel::current().balance(config.spinCostCurrency) >= config.spinCost;
}

void Slots::offerCoins()
{
    const auto& config = *DailyBonusModel::DAILY_BONUS_CONFIG;
    // The player may close the machine before the coins arrive, so the callback holds it weakly.
    // It goes through spin() again, which repeats the checks.
    UserModel::waitForCoins({"spin", config.spinCost, config.spinCostCurrency}, [slots = Weak(this)] {
        if (slots)
            slots->spin();
    });
}

void Slots::spin()
{
    EventSender& dispatcher = Context::dispatcher();
    DailyBonusModel& model = DailyBonusModel::current();
    if (!Context::isOnline())
        return dispatcher.send(OpenAlertEvent::SERVER_ERROR_ALERT, {.initObj = {.error = "alert_serverError_offline"}});
    // Both checks come before the first visible change, so a refused spin leaves the last result
    // and the buttons as they are.
    if (!model.freeSpin() && !canPaySpin())
        return offerCoins();
    send(SlotsEvent::SPIN_STARTED);
    // The field is emptied first, so resultSymbol() is null for the whole spin and does not return
    // a disposed picture.
    if (const Ref<Image> shown = std::exchange(resultSymbolImage, nullptr))
        shown->dispose();
    _lever->playFrom(1);
    for (const Ref<SlotsReel>& reel : _reels)
        reel->onSpinStarted();
    _spinButton->setTouchable(false);
    _leverButton->setTouchable(false);
    DisplayUtil::shrink(*_spinButton, 0.3, false);
    model.spinSlots(
        *this, [this](const DailyBonusVO::PayTableRow& row) { onSpinResultReceived(row); }, [this] { onError(); });
}

void Slots::onSpinResultReceived(const DailyBonusVO::PayTableRow& row)
{
    send(SlotsEvent::SPIN_REWARD_RECEIVED);
    for (size_t i = 0; i < REELS_NO; ++i) {
        const std::string symbol = symbolOnReel(row, i);
        // The last reel alone gets a callback. Reels wait longer the higher their index, so the
        // others have stopped by then.
        _reels[i]->spin(
            symbol, i + 1 < REELS_NO ? std::function<void()>() : [=, this] { onReelsStopped(symbol); });
    }
}

void Slots::onError()
{
    Context::dispatcher().send(OpenAlertEvent::SERVER_ERROR_ALERT,
                               {.initObj = {.error = "alert_serverError_dailyBonus"}});
    if (Panel* panel = dynamic_cast<Panel*>(parent()))
        panel->close();
}

void Slots::onReelsStopped(const std::string& symbol)
{
    // `symbol` is the one on the last reel, but it is shown over the middle reel.
    resultSymbolImage = addChild(make<Image>(AssetsManager::current().getTexture("slots/" + symbol)));
    LayoutManager::apply(resultSymbolImage.get(), "Slots.reel2");
    SoundsManager::current().stopSound("slotSpin");
    // Sent last, so that listeners already find the picture in resultSymbol().
    send(SlotsEvent::SPIN_ENDED);
}
