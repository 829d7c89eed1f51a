#pragma once

#include "clip/Clip.h"
#include "display/Quad.h"
#include "ui/Button.h"

#include <optional>

class MapRooms;

/// One of the merchant's parcels beside its level on the map, with the time that is left. A tap leads to the merchant,
/// and so does one on its level, until that can be played.
class MerchantGift : public Container {
public:
    MerchantGift(int rewardColor, int levelNo);
    void dispose() override;

    /// Of the box while it rests.
    const Rect& room() const { return _room; }
    /// The time hangs beside the box where it hides the least.
    void placeTime(MapRooms& rooms, const Matrix& toMap);
    void takeTapsOfLevel(bool isTaking);
    /// Seen from its level.
    void standAt(Point place);
    void removeTimer();
    /// For a second: the panel that opens tells the time.
    void stopUpdating();

    /// The parcel's corners on the stage, upper left and lower right; none when its clip is missing.
    std::optional<Point> getGlobalPos() const;
    std::optional<Point> getGlobalSize() const;
    int index() const { return _rewardColor; }

private:
    const int _rewardColor; // the parcel's number
    Ref<Clip> _shadow, _box;
    Ref<Button> _time;
    Ref<Quad> _timeArea; // takes its taps
    Rect _room;
    Ref<Quad> _level; // lies over its button
    bool _doNotUpdate = false;
    bool _canClick = true;

    Ref<Quad> addTouchArea(const Rect& area);
    void takeTaps(DisplayObject& target);
    void onTap();
    void updateTime();
    void resumeUpdating();
    void dropIn();
    void fall();
    void land();
};
