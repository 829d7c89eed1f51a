#pragma once

#include "display/Container.h"

#include <functional>
#include <string>

/// A picture that reacts to taps only inside its hit area, a shape from the game data. Without a shape it never reacts.
class HitAreaButton : public Container {
public:
    /// `areaName` names the shape. `scaleTo` enlarges it: 0.5 makes the hit area 1.5 times as large.
    HitAreaButton(Ref<DisplayObject> view, const std::string& areaName, double scaleTo = 0);

    enum TapMode { UNLESS_TOOLTIP_SHOWN, ALWAYS }; // whether a tap counts while a tooltip is shown
    /// With an empty function, taps do nothing.
    void setAction(std::function<void()> onClick, TapMode taps = ALWAYS);
    /// Moves the hit area without the picture.
    void moveHitArea(Point offset);

    const Ref<DisplayObject>& view() const { return _view; }

private:
    const Ref<DisplayObject> _view;
    Ref<DisplayObject> _hitArea;
};
