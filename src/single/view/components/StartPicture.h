#pragma once

#include "display/Container.h"
#include "display/Image.h"

#include <limits>

/// The background of the start screen, with the game's name and the bird Kel. It already covers the window before the
/// start screen is loaded. Positions are constants because no layout is loaded yet.
class StartPicture : public Container {
public:
    StartPicture(const Ref<Texture>& bay, const Ref<Texture>& kel, const Ref<Texture>& name);

    /// Adapts the picture to the size of the display stage. `buttonsTop` is the upper edge of buttons, which may cover
    /// the shore below Kel but nothing above it.
    void updateLayout(double buttonsTop = std::numeric_limits<double>::infinity());
    /// The area in which the start screen puts its buttons, on the display stage.
    static Rect buttonsArea();

private:
    const Ref<Image> _bay, _bird, _name;
};
