#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "service/Countdown.h"
#include "utils/Fields.h"

#include <optional>

/// An offer that ends after some time.
struct SaleVO {
    std::string saleId;
    Countdown cooldown;        // until the offer ends
    bool isUnreported = false; // the server was not told of the offer yet

    int secondsLeft() const { return static_cast<int>(cooldown.secondsLeft()); }

    static void fields(auto&& field)
    {
        field("saleId", &SaleVO::saleId);
        field("cooldown", &SaleVO::cooldown);
        field("isUntold", &SaleVO::isUnreported);
    }
};

struct ProfileVO {
    std::vector<int> trophies;
    int storyNo = 0; // the last story page that the player has seen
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

/// The player's trophies, progress in the story, and running offers.
class ProfileModel : public Owner, public Current<ProfileModel> {
public:
    explicit ProfileModel(EventSender& dispatcher);

    void loadProfile(const Value& data);

    void awardTrophy(int trophyId);
    /// Records that the player has seen a story page. Returns false if that or a later page was seen before.
    bool setStory(int number);
    /// The last story page of the world that open gates have unlocked; 0 if the player has seen it.
    int unseenStoryPage(int world) const;
    int storyNo() const { return _profile ? _profile->storyNo : 0; }
    std::vector<int> trophies() const { return _profile ? _profile->trophies : std::vector<int>(); }

    void enableSpecialSale(const std::string& saleId);
    void disableSpecialSale(const std::string& saleId);
    /// Begins the offer, unless another one is running or there is no network. `DealsModel` opens the panel and tells
    /// the server. Until the server knows of the offer, its answers do not end it.
    bool enableProgressiveSale(const std::string& saleId, int cooldown);
    void disableProgressiveSale();
    /// Replaces the offer by the one that the server has sent.
    void setProgressiveSale(const std::optional<SaleVO>& sale);
    void resetSpecialSale() { endSale(&ProfileVO::specialSale); }
    void resetProgressiveSale() { endSale(&ProfileVO::progressiveSale); }
    std::optional<SaleVO> specialSale() const { return _profile ? _profile->specialSale : std::nullopt; }
    std::optional<SaleVO> progressiveSale() const { return _profile ? _profile->progressiveSale : std::nullopt; }
    /// The special sale is running.
    bool isDeal() const { return specialSale() && specialSale()->secondsLeft() > 0; }
    /// The progressive sale is running and its product exists.
    bool isProgressiveSale() const;
    bool isDealActive() const { return isDeal() || isProgressiveSale(); }

    std::string lastuserPurchasePackageId;

private:
    using Sale = std::optional<SaleVO> ProfileVO::*;

    EventSender& _dispatcher;
    std::optional<ProfileVO> _profile;

    void onProductPaid(const struct ProductEvent& event);
    void store() const;
    void updateSaleCooldowns();
    void updateSaleCooldown(Sale sale);
    void endSale(Sale sale);
    void notifySaleCooldown(Sale sale);
};
