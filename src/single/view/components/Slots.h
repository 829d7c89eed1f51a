#pragma once

#include "base/Static.h"
#include "clip/Clip.h"
#include "events/SlotsEvent.h"
#include "model/DailyBonusModel.h"
#include "ui/Button.h"
#include "view/components/SlotsReel.h"

#include <array>

/// The slot machine of the daily bonus. The server decides the result of each spin. `SlotsEvent`s are sent by this
/// view, not by the event bus.
class Slots : public Container {
public:
    static constexpr int REELS_NO = 3;
    /// The pictures on the reels, which stand for the possible rewards.
    inline static Static<std::vector<std::string>> AVAILABLE_SYMBOLS{
        {"coin", "coins", "life", "shuffle", "magnifyingGlass", "lamp"}};

    Slots();
    void dispose() override;

    /// Does the same as a tap on the button.
    void spin();
    /// Called after each spin. Shows the price of the next one or, if there is none, disables the buttons.
    void enableSpinAgain();
    /// The reward that was won, above the middle reel; null until the reels have stopped.
    Image* resultSymbol() const { return resultSymbolImage.get(); }

    Ref<Image> resultSymbolImage;

private:
    std::array<Ref<SlotsReel>, REELS_NO> _reels;
    Ref<Clip> _lever;
    Ref<Button> _spinButton, _leverButton;
    Ref<Image> _currencyIcon;
    Ref<TextField> _txtSpinCost;

    void createReels();
    void createButton();
    bool canPaySpin() const;
    void offerCoins();
    void onSpinResultReceived(const DailyBonusVO::PayTableRow& row);
    void onError();
    void onReelsStopped(const std::string& symbol);
};
