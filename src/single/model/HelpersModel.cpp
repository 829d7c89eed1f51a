#include "model/HelpersModel.h"

#include "controller/CallsMap.h"
#include "controller/StatsController.h"
#include "controller/Wiring.h"
#include "events/HelperEvent.h"
#include "events/OpenAlertEvent.h"
#include "managers/StorageManager.h"
#include "model/GameModel.h"
#include "model/UserModel.h"
#include "systems/difficulty/PredictionLevelSystem.h"

#include <algorithm>

static const Wiring::Tables tables{[](const Value& data) { HelpersModel::current().loadHelpers(data["HELPERS"]); }};
static const Wiring::Player player{
    Wiring::BELONGINGS, [](const Value& answer) { HelpersModel::current().loadUserHelpers(answer["helpers"]); },
    [](const Value& stored) { HelpersModel::current().loadUserHelpers(stored["helpers"]); }};

void HelpersModel::loadHelpers(const Value& rows)
{
    _helpers.clear();
    for (const Value& row : rows.items()) {
        const auto whole = [&row](size_t cell) { return static_cast<int>(row[cell].whole()); };
        _helpers.push_back({.name = row[0].text(),
                            .type = row[1].text(),
                            .minLevel = whole(5),
                            .cost = whole(2),
                            .realCost = whole(2),
                            .currency = row[3].text(),
                            .allowAsGift = static_cast<bool>(row[4]),
                            .params = row[6],
                            .modes = fromValue<std::vector<std::string>>(row[7])});
    }
}

void HelpersModel::loadUserHelpers(const Value& list)
{
    if (list.isNone() || _helpers.empty())
        return;
    for (const Value& entry : list.items())
        if (HelperVO* helper = find(entry["name"].text()))
            readFields(*helper, entry);
    for (HelperVO& helper : _helpers)
        helper.isAvailable = helper.minLevel <= UserModel::current().maxCompletedLevel();
    store();
    tellChange();
}

void HelpersModel::store() const
{
    StorageManager& storage = StorageManager::current();
    storage.getUserData().set("helpers", toValue(_helpers));
    storage.flushData();
}

void HelpersModel::tellChange()
{
    _dispatcher.send(HelperEvent::HELPERS_DATA_CHANGE);
}

HelperVO* HelpersModel::find(const std::string& name)
{
    const auto helper = std::ranges::find(_helpers, name, &HelperVO::name);
    return helper == _helpers.end() ? nullptr : &*helper;
}

const HelperVO* HelpersModel::getHelper(const std::string& name) const
{
    return const_cast<HelpersModel*>(this)->find(name);
}

int HelpersModel::getAmount(const std::string& name) const
{
    const HelperVO* helper = getHelper(name);
    return helper ? helper->amount : 0;
}

// ---- use

bool HelpersModel::useHelper(const std::string& name, Use how)
{
    HelperVO* helper = find(name);
    if (!helper || (helper->type != IN_GAME_TYPE && helper->type != FIXED_GAME_TYPE))
        return false;
    if (how.isFree)
        execute(*helper, 0, 1, how);
    else if (helper->amount > 0)
        useOwned(*helper, how);
    else
        return buy(*helper, how);
    return true;
}

void HelpersModel::useOwned(HelperVO& helper, const Use& how)
{
    const bool isSpent = helper.cost > 0; // in a tutorial it costs nothing
    if (isSpent)
        --helper.amount;
    tellChange();
    store();
    if (isSpent && !how.localOnly)
        CallsMap::current().useHelper(helper.name);
    execute(helper, 0, 1, how);
}

bool HelpersModel::buy(HelperVO& helper, const Use& how)
{
    UserModel& user = UserModel::current();
    const int cost = helper.cost;
    const bool isPaid = helper.currency == UserModel::CASH_CURRENCY ? user.removeCash(-cost, how.localOnly)
                                                                    : user.removeCoins(-cost, how.localOnly);
    if (!isPaid) {
        _dispatcher.send(OpenAlertEvent::NO_CURRENCY_ALERT, {.initObj = {.currency = helper.currency}});
        return false;
    }
    ++_helpersBought[helper.name];
    int pack = static_cast<int>(helper.params["amount"].whole());
    execute(helper, cost, pack, how);
    if (pack > 0 && (helper.type == IN_GAME_TYPE || helper.name == SHUFFLE))
        --pack;
    helper.amount += pack;
    tellChange();
    store();
    if (pack > 0)
        CallsMap::current().addHelpers(helper.name, pack);
    increaseCostOf(helper, how.fromBar);
    return true;
}

void HelpersModel::execute(const HelperVO& helper, int paid, int quantity, const Use& how)
{
    if (helper.cost != 0) {
        StatsController& reports = StatsController::current();
        reports.setStatsData("levelNo", GameModel::current().levelNo());
        const int useNo = paid > 0 ? helper.uses + 1 : 0;
        reports.helperStat(helper.name + (how.isFree ? "0" : "") + std::to_string(useNo), paid, quantity, how.fromOOM,
                           true, PredictionLevelSystem::isRigged(), PredictionLevelSystem::isEasy());
    }
    _dispatcher.send(HelperEvent::ACTIVATE_HELPER, {.helper = helper.name});
}

// ---- prices

void HelpersModel::increaseCostOf(HelperVO& helper, bool fromBar)
{
    const auto step = static_cast<int>(helper.params["increasePriceOf"].whole());
    const auto most = static_cast<int>(helper.params["maxPrice"].whole());
    helper.cost += step;
    if (most != 0)
        helper.cost = std::min(helper.cost, most);
    ++helper.uses;
    helper.usesFromBar += fromBar;
    tellChange();
}

void HelpersModel::restoreAllCosts()
{
    for (HelperVO& helper : _helpers) {
        helper.cost = helper.realCost;
        helper.uses = helper.usesFromBar = 0;
    }
    tellChange();
}
