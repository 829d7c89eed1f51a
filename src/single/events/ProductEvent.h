#pragma once

#include "event/EventSender.h"

#include <string>

struct ProductEvent {
    /// The player has tapped the buy button of `productId` in the store: a product with coins or cash, or a package of
    /// lives.
    static constexpr EventType<ProductEvent> REQUEST_PRODUCT_BUY_COINS{"requestProductBuyCoins"};
    static constexpr EventType<ProductEvent> REQUEST_PRODUCT_BUY_LIVES{"requestProductBuyLives"};
    static constexpr EventType<ProductEvent> PRODUCTS_LOADED{"productsLoaded"};
    static constexpr EventType<ProductEvent> PRODUCTS_FAILED{"productsFailed"};
    static constexpr EventType<ProductEvent> PAYMENT_SUCCESS{"paymentSuccess"}; // the player has got `productId`
    /// The player no longer waits for a purchase. `productId` and `failureCode` are only set if the game server has
    /// refused it.
    static constexpr EventType<ProductEvent> PAYMENT_FAILED{"paymentFailed"};
    static constexpr EventType<ProductEvent> SPECIAL_SALE_UPDATED{"specialSaleUpdated"};
    static constexpr EventType<ProductEvent> PROGRESSIVE_SALE_UPDATED{"progressiveSaleUpdated"};
    static constexpr EventType<ProductEvent> PROGRESSIVE_SALE_ENABLE{"progressiveSaleEnable"};

    std::string productId = {};
    std::string failureCode = {}; // the status in the game server's answer
};
