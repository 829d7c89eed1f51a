#pragma once

#include "records/ProductVO.h"

#include <map>
#include <string>
#include <vector>

/// All products of the store. The game server sends them with each player record, and all objects are replaced then, so
/// views keep a product's id.
class ProductCatalogue {
public:
    // ---- types: where a product is sold
    static constexpr const char* FEATURED_PANEL_TYPE = "featuredPanel"; // one product, shown above the others
    static constexpr const char* COINS_PANEL_TYPE = "coinsPanel";
    static constexpr const char* CASH_PANEL_TYPE = "cashPanel";
    static constexpr const char* LIVES_PANEL_TYPE = "livesPanel"; // lives, which are sold for coins
    static constexpr const char* SPECIAL_OFFER_TYPE = "specialOffer";
    static constexpr const char* DEALS_PANEL_TYPE = "dealsPanel"; // offered after the purchase of another product
    static constexpr const char* PROGRESSIVE_PANEL_TYPE = "progressivePanel";
    static constexpr const char* SUBSCRIPTION_TYPE = "subscription";

    // ---- sales, which decide how a panel is decorated
    static constexpr const char *SALE_VALENTINES = "valentines", *SALE_THANKSGIVING = "thanksgiving",
                                *SALE_SPRING = "spring", *SALE_GENERAL = "general", *SALE_PATRICK = "patrick",
                                *SALE_HALLOWEEN = "halloween", *SALE_XMAS = "xmas", *SALE_EASTER = "easter",
                                *SALE_NEW_BUYER_DEAL = "newBuyerDeal";

    /// Returns nullptr if there is no such product.
    const ProductVO* getProductById(const std::string& id) const;
    /// The deal that is offered after the purchase of this product, or nullptr.
    const ProductVO* getDealByTrigger(const std::string& id) const;
    /// At least one product of this type can be bought now.
    bool hasActiveProducts(const std::string& type) const;
    /// The sale for products of this type, or "".
    std::string getSale(const std::string& type) const;

    std::vector<const ProductVO*> coinsProducts() const { return productsOfType(COINS_PANEL_TYPE); }
    std::vector<const ProductVO*> cashProducts() const { return productsOfType(CASH_PANEL_TYPE); }
    std::vector<const ProductVO*> livesProducts() const { return productsOfType(LIVES_PANEL_TYPE); }
    std::vector<const ProductVO*> specialOfferProducts() const { return productsOfType(SPECIAL_OFFER_TYPE); }
    std::vector<const ProductVO*> subscriptionProducts() const { return productsOfType(SUBSCRIPTION_TYPE); }
    /// The featured product that costs a little more than the player's last purchase; nullptr if that is unknown.
    const ProductVO* getCurrentFeaturedProduct() const;

protected:
    std::vector<ProductVO> _products;

    /// Reads a record with `packages` and `sale` for each type.
    void readProducts(const Value& panels);
    void readLivesPackages(const Value& packages) { addPackages(packages, LIVES_PANEL_TYPE); }

    ProductVO* find(const std::string& id);
    /// Finds a product by its id in the device's store.
    ProductVO* findByPlatformId(const std::string& platformId);

private:
    std::map<std::string, std::string> _salesByProductType;

    void addPackages(const Value& packages, const char* type);
    std::vector<const ProductVO*> productsOfType(const char* type) const;
};
