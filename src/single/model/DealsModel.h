#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "codec/Value.h"

#include <string>

/// The progressive sale: one product with a cut price, for a while. The game server configures it for each player; the
/// game starts it when the player has few coins, and `ProfileModel` counts its time down.
class DealsModel : public Owner, public Current<DealsModel> {
public:
    /// For this player.
    inline static Static<bool> PROGRESSIVE_SALE_ENABLED{false};

    explicit DealsModel(EventSender& dispatcher);

    /// Asks the server for the configuration, which may know of a sale that is running.
    void getProgressiveSale();
    void loadProgressiveSaleData(const Value& configuration);
    /// The server answers how long it really runs.
    void notifyProgressiveSaleShow(const std::string& saleId);
    /// Forgets the configuration.
    void disableProgressiveSale();

    /// The product's id; "" when there is no sale for this player.
    std::string progressiveSaleId() const { return _configuration["saleId"].text(); }
    /// Seconds of one that begins now.
    int progressiveSaleInitCooldown() const;
    /// It may begin now.
    bool areConditionsMet() const;

private:
    EventSender& _dispatcher;
    Value _configuration;

    void start();
};
