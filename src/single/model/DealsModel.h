#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "codec/Value.h"

#include <string>

/// The "progressive sale": one product is cheaper for a limited time. The game server configures the sale for each
/// player. The game starts it when the player has only a few coins, and `ProfileModel` counts down its time.
class DealsModel : public Owner, public Current<DealsModel> {
public:
    /// The server has configured a sale for this player.
    inline static Static<bool> PROGRESSIVE_SALE_ENABLED{false};

    explicit DealsModel(EventSender& dispatcher);

    /// Asks the server for the configuration, which may contain a sale that is already running.
    void getProgressiveSale();
    void loadProgressiveSaleData(const Value& configuration);
    /// Tells the server that the sale has begun. The server answers how long it lasts.
    void notifyProgressiveSaleShow(const std::string& saleId);
    /// Drops the configuration, so that no sale can begin.
    void disableProgressiveSale();

    /// The id of the product; "" if there is no sale for this player.
    std::string progressiveSaleId() const { return _saleConfiguration["saleId"].text(); }
    /// How many seconds a sale lasts if it begins now.
    int progressiveSaleInitCooldown() const;
    /// Whether the sale can begin now.
    bool areConditionsMet() const;

private:
    EventSender& _dispatcher;
    Value _saleConfiguration;

    void startProgressiveSale();
};
