#pragma once

#include "base/Static.h"
#include "clip/Clip.h"
#include "events/SlotsEvent.h"
#include "model/DailyBonusModel.h"
#include "ui/Button.h"
#include "view/components/SlotsReel.h"

#include <array>

/// The slot machine of the daily bonus. The server decides each turn; the reels show it. It tells `SlotsEvent`s itself,
/// not on the bus.
class Slots : public Container {
public:
    static constexpr int REELS_NO = 3;
    /// The pictures on the reels: what the machine can give.
    inline static Static<std::vector<std::string>> AVAILABLE_SYMBOLS{
        {"coin", "coins", "life", "shuffle", "magnifyingGlass", "lamp"}};

    Slots();
    void dispose() override;

    /// As if the player had pressed the button.
    void spin();
    /// After each turn: shows what the next one costs, if there is one.
    void enableSpinAgain();
    /// What was won, over the middle reel; none before the reels have come to rest.
    Image* resultSymbol() const { return resultSymbolImage.get(); }

    Ref<Image> resultSymbolImage;

private:
    std::array<Ref<SlotsReel>, REELS_NO> _reels;
    Ref<Clip> _lever;
    Ref<Button> _spinButton, _leverButton;
    Ref<Image> _currency;
    Ref<TextField> _txtSpinCost;

    void createReels();
    void createButton();
    bool canPay() const;
    void wishForCoins();
    void onAnswer(const DailyBonusVO::Row& row);
    void onError();
    void onStopped(const std::string& symbol);
};
