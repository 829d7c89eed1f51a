#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "service/Wait.h"
#include "utils/Fields.h"

#include <optional>

/// An offer that runs out.
struct SaleVO {
    std::string saleId;
    Wait cooldown;         // the time in which it can be had
    bool isUntold = false; // the server has not heard of it

    int secondsLeft() const { return static_cast<int>(cooldown.secondsLeft()); }

    static void fields(auto&& field)
    {
        field("saleId", &SaleVO::saleId);
        field("cooldown", &SaleVO::cooldown);
        field("isUntold", &SaleVO::isUntold);
    }
};

struct ProfileVO {
    std::vector<int> trophies;
    int storyNo = 0; // the highest that the player has seen
    std::optional<SaleVO> specialSale;
    std::optional<SaleVO> progressiveSale;

    static void fields(auto&& field)
    {
        field("trophies", &ProfileVO::trophies);
        field("storyNo", &ProfileVO::storyNo);
        field("specialSale", &ProfileVO::specialSale);
        field("progressiveSale", &ProfileVO::progressiveSale);
    }
};

/// The player's trophies, story and running offers.
class ProfileModel : public Owner, public Current<ProfileModel> {
public:
    explicit ProfileModel(EventSender& dispatcher);

    void loadProfile(const Value& data);

    void awardTrophy(int trophyId);
    /// False unless it is higher than all before.
    bool setStory(int number);
    /// The page of the world to which an open gate has led, if it was not told yet; else 0.
    int untoldStory(int world) const;
    int storyNo() const { return _profile ? _profile->storyNo : 0; }
    std::vector<int> trophies() const { return _profile ? _profile->trophies : std::vector<int>(); }

    void enableSpecialSale(const std::string& saleId);
    void disableSpecialSale(const std::string& saleId);
    /// One offer at a time, and none without a network. `DealsModel` opens its panel and tells the server; until that
    /// has heard of it, the offer stays whatever it says.
    bool enableProgressiveSale(const std::string& saleId, int cooldown);
    void disableProgressiveSale();
    /// What the server knows of it.
    void setProgressiveSale(const std::optional<SaleVO>& sale);
    void resetSpecialSale() { endSale(&ProfileVO::specialSale); }
    void resetProgressiveSale() { endSale(&ProfileVO::progressiveSale); }
    std::optional<SaleVO> specialSale() const { return _profile ? _profile->specialSale : std::nullopt; }
    std::optional<SaleVO> progressiveSale() const { return _profile ? _profile->progressiveSale : std::nullopt; }
    bool isDeal() const { return specialSale() && specialSale()->secondsLeft() > 0; }
    /// Its product can be bought.
    bool isProgressiveSale() const;
    bool isDealActive() const { return isDeal() || isProgressiveSale(); }

    /// Bought last in the store.
    std::string lastuserPurchasePackageId;

private:
    using Sale = std::optional<SaleVO> ProfileVO::*;

    EventSender& _dispatcher;
    std::optional<ProfileVO> _profile;

    void onPaid(const struct ProductEvent& event);
    void store() const;
    void tick();
    void tickSale(Sale sale);
    void endSale(Sale sale);
    void tellCooldown(Sale sale);
};
