#pragma once

#include "display/Filter.h"
#include "display/Geometry.h"
#include "gpu/DrawState.h"

/// Changes the colours of an object and its descendants. It is fast enough to animate its properties.
class ColorFilter : public Filter {
public:
    double saturation() const { return _saturation; }
    double brightness() const { return _brightness; }
    double contrast() const { return _contrast; }

    /// -1 makes everything grey, 0 changes nothing, 1 doubles the saturation.
    void setSaturation(double saturation) { setAndRedraw(_saturation, saturation); }
    /// -1 makes everything black, 0 changes nothing, 1 makes everything white.
    void setBrightness(double brightness) { setAndRedraw(_brightness, brightness); }
    /// -1 makes everything the same grey, 0 changes nothing, 1 doubles the contrast.
    void setContrast(double contrast) { setAndRedraw(_contrast, contrast); }
    /// Replaces the colours by shades of this one. `amount` is from 0 (no change) to 1 (only shades of this colour).
    void setTint(Color color, double amount = 1);
    /// Sets all properties back, so that the filter changes nothing.
    void reset();

protected:
    void draw(Painter& painter, DisplayObject& object, bool isChanged) override;

private:
    double _saturation = 0, _brightness = 0, _contrast = 0, _tintAmount = 0;
    Color _tint = 0xffffff;

    void setAndRedraw(double& property, double value);
    DrawState::ColorMatrix colorMatrix() const;
};
