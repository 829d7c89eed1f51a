/*
 * Holds the player's profile in memory and writes it to the player's record on the device after
 * each change. The two kinds of offer share their code: `Sale` is a pointer to the `ProfileVO`
 * member that holds the offer, and `endSale`, `notifySaleCooldown` and `updateSaleCooldown` work
 * on whichever one they get. The clock event drives the countdowns, and a payment event ends the
 * offer whose product was bought. Before a profile is loaded, `_profile` is empty and the methods
 * that would change it leave it so.
 */
#include "model/ProfileModel.h"

#include "events/ClockEvent.h"
#include "events/ProductEvent.h"
#include "events/ProfileEvent.h"
#include "managers/StorageManager.h"
#include "model/DealsModel.h"
#include "model/LevelsModel.h"
#include "model/ProductsModel.h"
#include "model/UserModel.h"
#include "service/ServerClock.h"
#include "services/CallsMap.h"
#include "services/Context.h"
#include "services/DataReaders.h"

#include <algorithm>

// The server's answer and the record on the device keep the profile under the same key, so one
// method loads both.
static const DataReaders::PlayerReader playerReader{
    DataReaders::POSSESSIONS, [](const Value& answer) { ProfileModel::current().loadProfile(answer["profile"]); },
    [](const Value& stored) { ProfileModel::current().loadProfile(stored["profile"]); }};

ProfileModel::ProfileModel(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    listen(dispatcher, ProductEvent::PAYMENT_SUCCESS, &ProfileModel::onProductPaid);
    listen(dispatcher, ClockEvent::SECOND_PASSED, &ProfileModel::updateSaleCooldowns);
}

void ProfileModel::loadProfile(const Value& data)
{
    // Taken from the device's record, so that it also works after a restart. It has to be read
    // before `store` overwrites that record below.
    const auto own = fromValue<ProfileVO>(StorageManager::current().getUserData()["profile"]).progressiveSale;
    _profile = fromValue<ProfileVO>(data);
    // An offer that the server does not know of yet is missing from its answer and would be lost
    // here. If the answer has an offer of its own, that one wins.
    if (own && own->isUnreported && !_profile->progressiveSale)
        _profile->progressiveSale = own;
    store();
    // This is not one of the fields of `ProfileVO`, so `store` does not write it to the device.
    lastuserPurchasePackageId = data["pgSale"]["lastUserPurchasePackageId"].text();
}

// Needs a loaded profile, since `_profile` is dereferenced unchecked; each caller has tested or
// set it before.
void ProfileModel::store() const
{
    StorageManager& storage = StorageManager::current();
    storage.getUserData().set("profile", toValue(*_profile));
    storage.flushData();
}

void ProfileModel::awardTrophy(int trophyId)
{
    // A trophy that the player already has is neither added again nor reported to the server.
    if (!_profile || std::ranges::count(_profile->trophies, trophyId))
        return;
    _profile->trophies.push_back(trophyId);
    store();
    CallsMap::current().awardTrophy(trophyId);
}

bool ProfileModel::setStory(int number)
{
    // The number only rises: after page 5, a call with 4 or 5 changes nothing and returns false,
    // while 6 is stored and reported.
    if (!_profile || number <= _profile->storyNo)
        return false;
    _profile->storyNo = number;
    store();
    CallsMap::current().setStoryNo(number);
    return true;
}

/// If the player has missed several pages, only the newest one is shown. The book of stories contains the others.
int ProfileModel::unseenStoryPage(int world) const
{
    // Finds the highest `order` among the opened gates of this world. The page belongs to the part
    // behind that gate: if gates 1 and 2 are open, the page for 3 is looked up. With no open gate
    // there is no page.
    int gate = 0;
    for (const auto& [number, lock] : LevelsModel::current().locks())
        if (lock.map == world && UserModel::current().isLockOpened(number))
            gate = std::max(gate, lock.order);
    const int page = gate == 0 ? 0 : LevelsModel::current().getStoryNo(world, gate + 1);
    return page > storyNo() ? page : 0;
}

void ProfileModel::enableSpecialSale(const std::string& saleId)
{
    if (!_profile)
        return;
    CallsMap::current().enableSpecialSale(saleId);
    _profile->specialSale = SaleVO{saleId, Countdown(Context::config()["SPECIAL_SALE_COOLDOWN"].integer())};
    store();
    _dispatcher.send(ProductEvent::SPECIAL_SALE_UPDATED);
    // Listeners get the remaining seconds at once instead of waiting for the next tick of the
    // clock.
    notifySaleCooldown(&ProfileVO::specialSale);
}

void ProfileModel::disableSpecialSale(const std::string& saleId)
{
    CallsMap::current().disableSpecialSale(saleId);
    resetSpecialSale();
}

/// Ends an offer when its product was bought.
void ProfileModel::onProductPaid(const ProductEvent& event)
{
    if (specialSale() && specialSale()->saleId == event.productId)
        disableSpecialSale(event.productId);
    // A payment event without a product id must not end the offer, even if the deal's id is empty
    // too.
    if (!event.productId.empty() && DealsModel::current().progressiveSaleId() == event.productId)
        disableProgressiveSale();
}

bool ProfileModel::enableProgressiveSale(const std::string& saleId, int cooldown)
{
    if (!_profile || isDealActive() || !Context::isOnline())
        return false;
    // The last value marks the offer as unreported, which makes `loadProfile` keep it when an
    // answer of the server lacks it.
    setProgressiveSale(SaleVO{saleId, Countdown(cooldown), true});
    notifySaleCooldown(&ProfileVO::progressiveSale);
    return true;
}

void ProfileModel::disableProgressiveSale()
{
    DealsModel::current().disableProgressiveSale();
    resetProgressiveSale();
}

bool ProfileModel::isProgressiveSale() const
{
    // An offer whose product is not in the catalogue counts as not running, so it does not block a
    // new one in `enableProgressiveSale`.
    return progressiveSale() && progressiveSale()->secondsLeft() > 0 &&
           ProductsModel::current().getProductById(DealsModel::current().progressiveSaleId());
}

void ProfileModel::setProgressiveSale(const std::optional<SaleVO>& sale)
{
    if (!_profile)
        return;
    _profile->progressiveSale = sale;
    store();
    _dispatcher.send(ProductEvent::PROGRESSIVE_SALE_UPDATED);
}

// Clears the offer on the device only; telling the server is left to the callers, as in
// `disableSpecialSale`.
void ProfileModel::endSale(Sale sale)
{
    if (!_profile)
        return;
    ((*_profile).*sale).reset();
    store();
    _dispatcher.send(sale == &ProfileVO::specialSale ? ProductEvent::SPECIAL_SALE_UPDATED
                                                     : ProductEvent::PROGRESSIVE_SALE_UPDATED);
}

// The offer must exist, because it is dereferenced without a check.
void ProfileModel::notifySaleCooldown(Sale sale)
{
    _dispatcher.send(sale == &ProfileVO::specialSale ? ProfileEvent::SALE_COOLDOWN_TICK
                                                     : ProfileEvent::PROGRESSIVE_SALE_COOLDOWN_TICK,
                     {((*_profile).*sale)->secondsLeft()});
}

void ProfileModel::updateSaleCooldowns()
{
    updateSaleCooldown(&ProfileVO::specialSale);
    updateSaleCooldown(&ProfileVO::progressiveSale);
}

/// Called every second. The offer only ends when the server has told the time, because the device's clock may be wrong;
/// until then it is just hidden.
void ProfileModel::updateSaleCooldown(Sale sale)
{
    if (!_profile || !((*_profile).*sale) || !((*_profile).*sale)->cooldown.isRunning())
        return;
    notifySaleCooldown(sale);
    // The offer is looked up again because a listener of the tick may have removed it.
    if (std::optional<SaleVO>& offer = (*_profile).*sale;
        offer && ServerClock::current().isSynchronized() && offer->cooldown.hasJustEnded())
        endSale(sale);
}
