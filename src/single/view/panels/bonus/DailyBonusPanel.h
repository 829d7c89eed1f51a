#pragma once

#include "ui/Panel.h"
#include "view/components/RewardDisplay.h"
#include "view/components/Slots.h"

#include <functional>
#include <vector>

class LayoutParts;

/// The daily bonus: a slot machine above a row with the rewards of the next days. What a spin has won flies to the bars
/// of the map. Then the day's reward is given and the day is marked as done.
class DailyBonusPanel : public Panel {
public:
    DailyBonusPanel();

    void createChildren() override;
    void onOrientationChange() override;
    void close(std::function<void()> onClose = {}) override;
    void dispose() override;

    Slots& slots() const { return *_slots; }

private:
    struct Day {
        Point position;  // position of the day's column in `_weekView`
        Ref<Image> icon; // the reward; null after it has been given
    };

    Ref<Slots> _slots;
    Ref<Button> _continueButton;
    Ref<Container> _weekView;
    Ref<Image> _todayHighlight;
    std::vector<Day> _days;
    Ref<RewardDisplay> _giftDisplay;
    bool _isSpinning = false;
    bool _isClosed = false;

    void resizeBackgroundForPaidSpins();
    void createWeek();
    void createDays(const LayoutParts& parts);
    Ref<Image> addDayImage(const Day& day, const char* name, const char* texture) const;
    void setButtonsEnabled(bool isOn, bool withContinue = true);

    void onSpinStarted();
    void onSpinResultReceived();
    void onSpinEnded();
    double animateSpinRewardToBar();
    void showDayReward(double secondsToLanding); // negative if the spin's reward has landed already
    void flyCoins(Day& day, int coins);
    void openGift(Day& day, const RewardVO& reward);
    void markDayDone();
    double animateCopiesToTarget(const Image& source, const Ref<class FlightTarget>& target, const char* sound,
                                 int count, int coins, const std::function<void()>& onLanded = {});
};
