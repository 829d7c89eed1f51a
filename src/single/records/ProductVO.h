#pragma once

#include "utils/Fields.h"

#include <string>
#include <vector>

/// A product of the store. Most are sold for real money; packages of lives are sold for coins.
struct ProductVO {
    struct Helper {
        std::string helper; // the booster's name
        int amount = 0;

        bool operator==(const Helper&) const = default;
        static void fields(auto&& field)
        {
            field("helper", &Helper::helper);
            field("amount", &Helper::amount);
        }
    };
    /// What the player gets for the price.
    struct Award {
        int coins = 0, cash = 0;
        // "slot", "refil", or the unit of `interval` if lives are unlimited for some time: "sec", "minutes", "hour",
        // "day" …
        std::string lives;
        int interval = 0; // number of slots, or how long lives are unlimited
        bool freeLivesTime = false;
        std::vector<Helper> helpers;
        int subscription = 0; // length of the subscription in seconds
        std::string trigger;  // id of another product: after its purchase this one is offered as a deal

        bool operator==(const Award&) const = default;
        bool hasLives() const { return !lives.empty() || interval != 0 || freeLivesTime; }

        static void fields(auto&& field)
        {
            field("coins", &Award::coins);
            field("cash", &Award::cash);
            field("lives", &Award::lives);
            field("interval", &Award::interval);
            field("freeLivesTime", &Award::freeLivesTime);
            field("helpers", &Award::helpers);
            field("subscription", &Award::subscription);
            field("trigger", &Award::trigger);
        }
    };

    std::string type;       // where it is sold: one of the `…_TYPE` constants of `ProductCatalogue`
    std::string id;         // the game server's id
    std::string platformId; // the id in the device's store
    Award award;
    std::string locale;            // key of the text that describes it
    std::string defaultPrice{"0"}; // price before the offer, in the game server's currency
    std::string tag;               // sent by the game server; not used

    std::string priceDisplay; // what the player reads: "1,99 €"; the next four fields are read from it
    double price = 0;
    std::string currency;     // "€"
    std::string currencyCode; // "EUR"
    bool isCurrencyBeforePrice = false;
    int priceCut = 0;       // discount in percent
    double cutOffPrice = 0; // price without the discount
    std::string cutOffPriceDisplay;
    double originalPrice = 0; // the price that the game server has sent
    std::string originalCurrency;

    bool active = false; // the device's store has it, so the player can buy it

    /// Reads a product from the game server's record.
    static ProductVO createFromPackage(const Value& package, const std::string& type);
    void setPrice(const std::string& text);
    /// The price before the offer, converted to the currency and format of the device's store. Returns `defaultPrice`
    /// if there is nothing to convert.
    std::string oldPriceDisplay() const;

    static void fields(auto&& field)
    {
        field("id", &ProductVO::id);
        field("platformId", &ProductVO::platformId);
        field("priceCut", &ProductVO::priceCut);
        field("award", &ProductVO::award);
        field("locale", &ProductVO::locale);
        field("defaultPrice", &ProductVO::defaultPrice);
        field("tag", &ProductVO::tag);
    }
};
