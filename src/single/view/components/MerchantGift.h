#pragma once

#include "clip/Clip.h"
#include "display/Quad.h"
#include "ui/Button.h"

#include <optional>

class OccupiedAreas;

/// A parcel of the merchant next to its level on the map, with the remaining time. A tap on it opens the merchant's
/// panel. So does a tap on its level, as long as the level can't be played.
class MerchantGift : public Container {
public:
    MerchantGift(int rewardColor, int levelNo);
    void dispose() override;

    /// The bounds of the box at rest, in the coordinates of this container.
    const Rect& boxBounds() const { return _boxBounds; }
    /// Places the remaining time around the box where it covers as little as possible. `toMap` converts positions to
    /// those of the map.
    void positionTimeLabel(OccupiedAreas& rooms, const Matrix& toMap);
    /// While true, taps on the parcel's level open the merchant's panel.
    void setOpensPanelOnLevelTap(bool isTaking);
    /// Moves the parcel. `place` is relative to the level.
    void setOffsetFromLevel(Point place);
    void removeTimer();
    /// Stops the displayed time for a second, because the panel that opens shows it, too.
    void stopUpdating();

    /// The upper left and the lower right corner of the box on the display stage; none if the clip is missing.
    std::optional<Point> getGlobalPos() const;
    std::optional<Point> getGlobalSize() const;
    int index() const { return _rewardColor; }

private:
    const int _rewardColor; // the number of the parcel, from 1
    Ref<Clip> _shadow, _box;
    Ref<Button> _timeLabel;
    Ref<Quad> _timeTouchArea; // makes the time tappable
    Rect _boxBounds;
    Ref<Quad> _levelTouchArea;  // lies above the level's button
    bool _isTimeFrozen = false; // the displayed time stands still
    bool _acceptsTaps = true;   // false for a second after a tap

    Ref<Quad> addTouchArea(const Rect& area);
    void openPanelOnTap(DisplayObject& target);
    void onTap();
    void updateTimeLeft();
    void resumeUpdating();
    void scheduleParcelFall();
    void fall();
    void land();
};
