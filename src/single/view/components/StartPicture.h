#pragma once

#include "display/Container.h"
#include "display/Image.h"

#include <limits>

/// The name of the game, and Kel on the bay: the picture of the start screen, and the very first one before it. It
/// knows its places itself, since no layout is loaded yet.
class StartPicture : public Container {
public:
    StartPicture(const Ref<Texture>& bay, const Ref<Texture>& kel, const Ref<Texture>& name);

    /// To the stage's size. Buttons may lie on Kel's shore from that height on, not on his tiles.
    void layOut(double buttonsTop = std::numeric_limits<double>::infinity());
    /// On the stage.
    static Rect roomForButtons();

private:
    const Ref<Image> _bay, _kel, _name;
};
