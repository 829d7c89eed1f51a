#pragma once

#include "display/Container.h"

#include <functional>
#include <string>

/// A picture that takes taps only where a shape of the game data is solid. Without a shape it takes none.
class HitAreaButton : public Container {
public:
    /// The shape may be larger than the picture, by a part of its size.
    HitAreaButton(Ref<DisplayObject> view, const std::string& areaName, double scaleTo = 0);

    enum Taps { NOT_WHILE_READING, ALWAYS }; // a tooltip shows meanwhile
    /// What a tap does from now on; nothing for none.
    void setAction(std::function<void()> onClick, Taps taps = ALWAYS);
    /// Moves the shape alone.
    void setOffset(Point offset);

    const Ref<DisplayObject>& view() const { return _view; }

private:
    const Ref<DisplayObject> _view;
    Ref<DisplayObject> _area;
};
