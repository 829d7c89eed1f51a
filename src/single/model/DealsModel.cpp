/*
 * Carries a sale from the server's configuration to its start. The configuration is kept in
 * `_saleConfiguration`; an event leads to `startProgressiveSale`, which checks the conditions,
 * lets `ProfileModel` begin the sale and reports it. `isUnreported` marks a sale whose report has
 * not been answered, and while it is set, a loaded configuration does not replace that sale.
 */
#include "model/DealsModel.h"

#include "events/OpenPanelEvent.h"
#include "events/ProductEvent.h"
#include "model/ProductsModel.h"
#include "model/ProfileModel.h"
#include "model/UserModel.h"
#include "services/CallsMap.h"
#include "services/Context.h"
#include "services/DataReaders.h"

static const DataReaders::PlayerReader playerReader{
    DataReaders::OFFERS, [](const Value&) { DealsModel::current().getProgressiveSale(); },
    [](const Value&) { DealsModel::current().disableProgressiveSale(); }};

namespace {

/// Shortens whole hours by a second, so that the countdown begins with 59 minutes.
int saleDuration(const Value& seconds)
{
    constexpr int SECONDS_PER_HOUR = 3600;
    const auto whole = static_cast<int>(seconds.integer());
    // 3600 becomes 3599, while 5400 remains as it is.
    return whole % SECONDS_PER_HOUR == 0 ? whole - 1 : whole;
}

} // namespace

DealsModel::DealsModel(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    listen(dispatcher, ProductEvent::PROGRESSIVE_SALE_ENABLE, &DealsModel::startProgressiveSale);
}

/// If the server does not know yet that a sale has begun, that is reported first; `notifyProgressiveSaleShow` then
/// loads the configuration.
void DealsModel::getProgressiveSale()
{
    if (!Context::isOnline())
        return;
    if (const auto sale = ProfileModel::current().progressiveSale(); sale && sale->isUnreported)
        return notifyProgressiveSaleShow(sale->saleId);
    CallsMap::current().getProgressiveSaleConfig(*this,
                                                 [this](const Value& answer) { loadProgressiveSaleData(answer); });
}

void DealsModel::loadProgressiveSaleData(const Value& configuration)
{
    ProfileModel& profile = ProfileModel::current();
    // Without the flag both sides are cleared: the configuration here and the sale in the profile.
    if (!configuration["statusFlag"]) {
        disableProgressiveSale();
        return profile.resetProgressiveSale();
    }
    _saleConfiguration = configuration;
    PROGRESSIVE_SALE_ENABLED = true;
    // A sale that the server does not know yet keeps its own countdown. Otherwise the configured
    // one takes its place.
    if (const auto sale = profile.progressiveSale(); !sale || !sale->isUnreported)
        profile.setProgressiveSale(
            SaleVO{progressiveSaleId(), Countdown(saleDuration(configuration["progressiveSaleCooldown"]))});
}

void DealsModel::notifyProgressiveSaleShow(const std::string& saleId)
{
    CallsMap::current().notifyProgressiveSaleShow(*this, saleId, [this](const Value& answer) {
        ProfileModel& profile = ProfileModel::current();
        // The sale may be gone by the time the answer arrives. An answer of 0 or less clears the
        // mark but leaves the countdown alone.
        if (std::optional<SaleVO> sale = profile.progressiveSale()) {
            sale->isUnreported = false;
            if (answer.integer() > 0)
                sale->cooldown = Countdown(saleDuration(answer));
            profile.setProgressiveSale(sale);
        }
        // Continues `getProgressiveSale` after an overdue report: the mark is cleared by now, so
        // that call asks for the configuration instead of reporting again. After
        // `startProgressiveSale` the configuration is normally there already.
        if (_saleConfiguration.isNone())
            getProgressiveSale();
    });
}

void DealsModel::disableProgressiveSale()
{
    _saleConfiguration = {};
    PROGRESSIVE_SALE_ENABLED = false;
}

int DealsModel::progressiveSaleInitCooldown() const
{
    const Value own = _saleConfiguration["defaultClientCooldown"];
    // The general setting is used as it stands, without the second that `saleDuration` takes off.
    return own ? saleDuration(own) : static_cast<int>(Context::config()["SPECIAL_SALE_COOLDOWN"].integer());
}

bool DealsModel::areConditionsMet() const
{
    const ProductsModel& store = ProductsModel::current();
    if (!PROGRESSIVE_SALE_ENABLED || ProfileModel::current().isDealActive() || !store.isStoreOpen() ||
        !store.getSale(ProductsModel::COINS_PANEL_TYPE).empty())
        return false;
    // The force flag skips only the coin limit, not the checks above. With a `currency_balance` of
    // 50, a player with 50 coins qualifies, one with 51 does not.
    const Value conditions = _saleConfiguration["realtimeConditions"];
    return _saleConfiguration["forceSaleFlag"] ||
           (conditions && UserModel::current().coins() <= conditions["currency_balance"].number());
}

void DealsModel::startProgressiveSale()
{
    const std::string saleId = progressiveSaleId();
    ProfileModel& profile = ProfileModel::current();
    // `enableProgressiveSale` stands last so that it runs only after both checks have passed.
    if (saleId.empty() || !areConditionsMet() || !profile.enableProgressiveSale(saleId, progressiveSaleInitCooldown()))
        return;
    notifyProgressiveSaleShow(saleId);
    if (profile.isProgressiveSale())
        _dispatcher.send(OpenPanelEvent::PROGRESSIVE_SALE_PANEL);
}
