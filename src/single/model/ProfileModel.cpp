#include "model/ProfileModel.h"

#include "controller/CallsMap.h"
#include "controller/Context.h"
#include "controller/Wiring.h"
#include "events/ProductEvent.h"
#include "events/ProfileEvent.h"
#include "managers/StorageManager.h"
#include "model/DealsModel.h"
#include "model/ProductsModel.h"
#include "time/Clock.h"
#include "time/Timer.h"

#include <algorithm>

static const Wiring::Player player{Wiring::BELONGINGS,
                                   [](const Value& answer) { ProfileModel::current().loadProfile(answer["profile"]); },
                                   [](const Value& stored) { ProfileModel::current().loadProfile(stored["profile"]); }};

ProfileModel::ProfileModel(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    listen(dispatcher, ProductEvent::PAYMENT_SUCCESS, &ProfileModel::onPaid);
    repeat(1000ms, &ProfileModel::tick);
}

void ProfileModel::loadProfile(const Value& data)
{
    _profile = fromValue<ProfileVO>(data);
    store();
    if (const Value id = data["pgSale"]["lastUserPurchasePackageId"])
        lastuserPurchasePackageId = id.text();
}

void ProfileModel::store() const
{
    StorageManager& storage = StorageManager::current();
    storage.getUserData().set("profile", toValue(*_profile));
    storage.flushData();
}

void ProfileModel::awardTrophy(int trophyId)
{
    if (!_profile || std::ranges::count(_profile->trophies, trophyId))
        return;
    _profile->trophies.push_back(trophyId);
    store();
    CallsMap::current().awardTrophy(trophyId);
}

bool ProfileModel::setStory(int number)
{
    if (!_profile || number <= _profile->storyNo)
        return false;
    _profile->storyNo = number;
    store();
    CallsMap::current().setStoryNo(number);
    return true;
}

void ProfileModel::enableSpecialSale(const std::string& saleId)
{
    if (!_profile)
        return;
    CallsMap::current().enableSpecialSale(saleId);
    _profile->specialSale = SaleVO{saleId, static_cast<int>(Context::config()["SPECIAL_SALE_COOLDOWN"].whole())};
    store();
    _dispatcher.send(ProductEvent::SPECIAL_SALE_UPDATED);
    tellCooldown(&ProfileVO::specialSale);
}

void ProfileModel::disableSpecialSale(const std::string& saleId)
{
    CallsMap::current().disableSpecialSale(saleId);
    resetSpecialSale();
}

/// An offer that was bought is over, however long the payment took and wherever the player is by then.
void ProfileModel::onPaid(const ProductEvent& event)
{
    if (specialSale() && specialSale()->saleId == event.productId)
        disableSpecialSale(event.productId);
    if (!event.productId.empty() && DealsModel::current().progressiveSaleId() == event.productId)
        disableProgressiveSale();
}

bool ProfileModel::enableProgressiveSale(const std::string& saleId, int cooldown)
{
    if (!_profile || isDealActive() || !Context::isOnline())
        return false;
    setProgressiveSale(SaleVO{saleId, cooldown});
    tellCooldown(&ProfileVO::progressiveSale);
    return true;
}

void ProfileModel::disableProgressiveSale()
{
    DealsModel::current().disableProgressiveSale();
    resetProgressiveSale();
}

bool ProfileModel::isProgressiveSale() const
{
    return progressiveSale() && progressiveSale()->cooldown > 0 &&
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

void ProfileModel::endSale(Sale sale)
{
    if (!_profile)
        return;
    ((*_profile).*sale).reset();
    store();
    _dispatcher.send(sale == &ProfileVO::specialSale ? ProductEvent::SPECIAL_SALE_UPDATED
                                                     : ProductEvent::PROGRESSIVE_SALE_UPDATED);
}

void ProfileModel::tellCooldown(Sale sale)
{
    _dispatcher.send(sale == &ProfileVO::specialSale ? ProfileEvent::SALE_COOLDOWN_TICK
                                                     : ProfileEvent::PROGRESSIVE_SALE_COOLDOWN_TICK,
                     {((*_profile).*sale)->cooldown});
}

/// A late tick counts for all the time that has passed.
void ProfileModel::tick()
{
    const int64_t now = Clock::current().now(), last = std::exchange(_lastTick, now);
    const int seconds = last == 0 ? 1 : static_cast<int>((now - last + 500) / 1000);
    tickSale(&ProfileVO::specialSale, seconds);
    tickSale(&ProfileVO::progressiveSale, seconds);
}

void ProfileModel::tickSale(Sale sale, int seconds)
{
    if (!_profile || !((*_profile).*sale) || ((*_profile).*sale)->cooldown <= 0)
        return;
    int& cooldown = ((*_profile).*sale)->cooldown;
    cooldown = std::max(0, cooldown - seconds);
    StorageManager::current().getUserData().set("profile", toValue(*_profile)); // goes out with the next write
    const bool isOver = cooldown == 0;
    tellCooldown(sale);
    if (isOver)
        endSale(sale);
}
