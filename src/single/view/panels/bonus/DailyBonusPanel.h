#pragma once

#include "ui/Panel.h"
#include "view/components/GiftDisplay.h"
#include "view/components/Slots.h"

#include <functional>
#include <vector>

class Parts;

/// The slot machine above the row of days. What a turn has won flies to the bars of the map, then the day's reward is
/// paid and the day ticked off.
class DailyBonusPanel : public Panel {
public:
    DailyBonusPanel();

    void createChildren() override;
    void onTurn() override;
    void close(std::function<void()> onClose = {}) override;
    void dispose() override;

    Slots& slots() const { return *_slots; }

private:
    struct Day {
        Point place;     // of its column in the week
        Ref<Image> icon; // of its reward; none once it has flown off or is ticked off
    };

    Ref<Slots> _slots;
    Ref<Button> _shareButton;
    Ref<Container> _week;
    Ref<Image> _currentBack;
    std::vector<Day> _days;
    Ref<GiftDisplay> _rewardPanel;
    bool _isSpinning = false;
    bool _isClosed = false;

    void fitPlate();
    void createWeek();
    void createDays(const Parts& parts);
    Ref<Image> addToDay(const Day& day, const char* name, const char* texture) const;
    void setButtonsEnabled(bool isOn, bool withContinue = true);

    void onSpinStarted();
    void onSpinAnswered();
    void onSpinEnded();
    double flyPrize();
    void showDayReward(double prizeFlies);
    void flyCoins(Day& day, int coins);
    void openGift(Day& day, const RewardVO& reward);
    void markDay();
    double fly(const Image& source, const Ref<class Landing>& target, const char* sound, int count, int coins,
               const std::function<void()>& onLanded = {});
};
