#pragma once

#include "event/EventSender.h"

#include <string>

/// Events of the store: products, purchases and sales.
struct ProductEvent {
    static constexpr EventType<ProductEvent> REQUEST_PRODUCT_BUY_COINS{"requestProductBuyCoins"}; // sets `productId`
    static constexpr EventType<ProductEvent> REQUEST_PRODUCT_BUY_LIVES{"requestProductBuyLives"}; // sets `productId`
    static constexpr EventType<ProductEvent> PRODUCTS_LOADED{"productsLoaded"};
    static constexpr EventType<ProductEvent> PRODUCTS_FAILED{"productsFailed"};
    static constexpr EventType<ProductEvent> PAYMENT_SUCCESS{"paymentSuccess"}; // sets `productId`
    static constexpr EventType<ProductEvent> PAYMENT_FAILED{"paymentFailed"};   // sets `productId`, `failureCode`
    static constexpr EventType<ProductEvent> SPECIAL_SALE_UPDATED{"specialSaleUpdated"};
    static constexpr EventType<ProductEvent> PROGRESSIVE_SALE_UPDATED{"progressiveSaleUpdated"};
    static constexpr EventType<ProductEvent> PROGRESSIVE_SALE_ENABLE{"progressiveSaleEnable"};

    std::string productId = {};
    std::string failureCode = {}; // from the billing service
};
