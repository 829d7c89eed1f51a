#pragma once

#include "model/vos/ProductVO.h"

#include <map>
#include <string>
#include <vector>

/// All that the store sells, as the game server has told it last, which it does with every record of the player: views
/// keep a product's id.
class ProductCatalogue {
public:
    // Where a product is sold.
    static constexpr const char* FEATURED_PANEL_TYPE = "featuredPanel"; // above the others, one at a time
    static constexpr const char* COINS_PANEL_TYPE = "coinsPanel";
    static constexpr const char* CASH_PANEL_TYPE = "cashPanel";
    static constexpr const char* LIVES_PANEL_TYPE = "livesPanel"; // for coins
    static constexpr const char* SPECIAL_OFFER_TYPE = "specialOffer";
    static constexpr const char* DEALS_PANEL_TYPE = "dealsPanel"; // after the purchase of another product
    static constexpr const char* PROGRESSIVE_PANEL_TYPE = "progressivePanel";
    static constexpr const char* SUBSCRIPTION_TYPE = "subscription";

    // The sales that a panel can have, by which it is decorated.
    static constexpr const char *SALE_VALENTINES = "valentines", *SALE_THANKSGIVING = "thanksgiving",
                                *SALE_SPRING = "spring", *SALE_GENERAL = "general", *SALE_PATRICK = "patrick",
                                *SALE_HALLOWEEN = "halloween", *SALE_XMAS = "xmas", *SALE_EASTER = "easter",
                                *SALE_NEW_BUYER_DEAL = "newBuyerDeal";

    /// None when there is no such product; of several the first.
    const ProductVO* getProductById(const std::string& id) const;
    /// The deal that follows the purchase of this product, or none.
    const ProductVO* getDealByTrigger(const std::string& id) const;
    /// Something of this type can be bought now.
    bool hasActiveProducts(const std::string& type) const;
    /// "" for none.
    std::string getSale(const std::string& type) const;

    std::vector<const ProductVO*> coinsProducts() const { return productsOf(COINS_PANEL_TYPE); }
    std::vector<const ProductVO*> cashProducts() const { return productsOf(CASH_PANEL_TYPE); }
    std::vector<const ProductVO*> livesProducts() const { return productsOf(LIVES_PANEL_TYPE); }
    std::vector<const ProductVO*> specialOfferProducts() const { return productsOf(SPECIAL_OFFER_TYPE); }
    std::vector<const ProductVO*> subscriptionProducts() const { return productsOf(SUBSCRIPTION_TYPE); }
    /// A little more than what the player bought last; none when that is unknown.
    const ProductVO* getCurrentFeaturedProduct() const;

protected:
    std::vector<ProductVO> _products;

    /// By panel, each with its `packages` and its `sale`.
    void readProducts(const Value& panels);
    void readLivesPackages(const Value& packages) { append(packages, LIVES_PANEL_TYPE); }

    ProductVO* find(const std::string& id);
    /// By its name at the device's store.
    ProductVO* findByPlatformId(const std::string& platformId);

private:
    std::map<std::string, std::string> _sales; // by type

    void append(const Value& packages, const char* type);
    std::vector<const ProductVO*> productsOf(const char* type) const;
};
