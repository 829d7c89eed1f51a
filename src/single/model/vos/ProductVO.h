#pragma once

#include "utils/Fields.h"

#include <string>
#include <vector>

/// Something that the store sells: for money, or lives for coins.
struct ProductVO {
    struct Helper {
        std::string helper; // a booster
        int amount = 0;

        bool operator==(const Helper&) const = default;
        static void fields(auto&& field)
        {
            field("helper", &Helper::helper);
            field("amount", &Helper::amount);
        }
    };
    /// What the player gets.
    struct Award {
        int coins = 0, cash = 0;
        std::string lives; // "slot", "refil", or a unit of time without end of them: "sec", "minutes", "hour", "day" …
        int interval = 0;  // so many of these
        bool freeLivesTime = false;
        std::vector<Helper> helpers;
        int subscription = 0; // seconds
        std::string trigger;  // the product whose purchase starts this deal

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

    std::string type;       // the panel that sells it, one of the words in `ProductCatalogue`
    std::string id;         // at the game server
    std::string platformId; // at the device's store
    Award award;
    std::string locale;            // the key of its description
    std::string defaultPrice{"0"}; // what it cost before the offer, in the game server's currency
    std::string tag;

    std::string priceDisplay; // as the player reads it, "1,99 €"; the next ones are taken from it
    double price = 0;
    std::string currency;     // "€"
    std::string currencyCode; // "EUR"
    bool isCurrencyBeforePrice = false;
    int priceCut = 0;       // percent
    double cutOffPrice = 0; // before that cut
    std::string cutOffPriceDisplay;
    double originalPrice = 0; // the game server's
    std::string originalCurrency;

    bool active = false; // the device's store sells it

    /// From the game server's record of a package.
    static ProductVO fromPackage(const Value& package, const std::string& type);
    void setPrice(const std::string& text);
    /// What it cost before the offer, written as the store writes the present price. Nothing where that is not known.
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
