/*
 * Flattens the store's panels into one list of products, each marked with its type, and answers
 * every lookup by searching that list from the front. Sales are kept apart, one text per type.
 * Lookups return pointers into the list, so they hold only until the next load.
 */
#include "model/ProductCatalogue.h"

#include "model/ProfileModel.h"

#include <algorithm>
#include <cmath>

void ProductCatalogue::readProducts(const Value& panels)
{
    _products.clear();
    _salesByProductType.clear();
    // The lives type is not in this list, yet its products were cleared above too, so
    // `readLivesPackages` has to run after this method.
    for (const char* type : {FEATURED_PANEL_TYPE, COINS_PANEL_TYPE, CASH_PANEL_TYPE, SPECIAL_OFFER_TYPE,
                             SUBSCRIPTION_TYPE, DEALS_PANEL_TYPE, PROGRESSIVE_PANEL_TYPE}) {
        addPackages(panels[type]["packages"], type);
        _salesByProductType[type] = panels[type]["sale"].text();
    }
}

void ProductCatalogue::addPackages(const Value& packages, const char* type)
{
    for (const Value& package : packages.items())
        _products.push_back(ProductVO::createFromPackage(package, type));
}

ProductVO* ProductCatalogue::find(const std::string& id)
{
    const auto product = std::ranges::find(_products, id, &ProductVO::id);
    return product == _products.end() ? nullptr : &*product;
}

ProductVO* ProductCatalogue::findByPlatformId(const std::string& platformId)
{
    const auto product = std::ranges::find(_products, platformId, &ProductVO::platformId);
    // Products without a platform id would match an empty one, so that search must yield nothing.
    return platformId.empty() || product == _products.end() ? nullptr : &*product;
}

const ProductVO* ProductCatalogue::getProductById(const std::string& id) const
{
    return const_cast<ProductCatalogue*>(this)->find(id);
}

const ProductVO* ProductCatalogue::getDealByTrigger(const std::string& id) const
{
    const auto deal = std::ranges::find(_products, id, [](const ProductVO& product) { return product.award.trigger; });
    // An empty id must not match products whose trigger is empty.
    return id.empty() || deal == _products.end() ? nullptr : &*deal;
}

bool ProductCatalogue::hasActiveProducts(const std::string& type) const
{
    return std::ranges::any_of(_products, [&](const ProductVO& each) { return each.type == type && each.active; });
}

std::string ProductCatalogue::getSale(const std::string& type) const
{
    const auto sale = _salesByProductType.find(type);
    return sale == _salesByProductType.end() ? "" : sale->second;
}

std::vector<const ProductVO*> ProductCatalogue::productsOfType(const char* type) const
{
    std::vector<const ProductVO*> products;
    for (const ProductVO& product : _products)
        if (product.type == type)
            products.push_back(&product);
    return products;
}

const ProductVO* ProductCatalogue::getCurrentFeaturedProduct() const
{
    const ProductVO* last = getProductById(ProfileModel::current().lastuserPurchasePackageId);
    std::vector<const ProductVO*> offers = productsOfType(FEATURED_PANEL_TYPE);
    if (!last || offers.empty())
        return nullptr;
    std::ranges::stable_sort(offers, {}, &ProductVO::id);
    // After a purchase at 4.99, the limit is 4, so an offer at 4.99 fits; if that purchase was
    // itself a featured product, the limit is 5 and 4.99 is passed over.
    const double more = std::trunc(last->price) + (last->type == FEATURED_PANEL_TYPE ? 1 : 0);
    const auto next = std::ranges::find_if(offers, [more](const ProductVO* offer) { return offer->price >= more; });
    // When no offer reaches the limit, the one with the highest id is taken.
    return next == offers.end() ? offers.back() : *next;
}
