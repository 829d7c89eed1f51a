#pragma once

#include "display/Filter.h"
#include "display/Geometry.h"
#include "gpu/DrawState.h"

/// Changes the colours of an object and of all that is in it; costs next to nothing. All numbers may be tweened.
class ColorFilter : public Filter {
public:
    double saturation() const { return _saturation; }
    double brightness() const { return _brightness; }
    double contrast() const { return _contrast; }

    /// -1 is grey, 0 as it was, 1 twice as colourful.
    void setSaturation(double saturation) { set(_saturation, saturation); }
    /// -1 is black, 0 as it was, 1 white.
    void setBrightness(double brightness) { set(_brightness, brightness); }
    /// -1 is one grey, 0 as it was, 1 twice as strong.
    void setContrast(double contrast) { set(_contrast, contrast); }
    /// Draws every colour towards shades of this one; 0 as it was, 1 altogether.
    void setTint(Color color, double amount = 1);
    /// Leaves all colours as they were.
    void reset();

protected:
    void draw(Painter& painter, DisplayObject& object, bool isChanged) override;

private:
    double _saturation = 0, _brightness = 0, _contrast = 0, _tintAmount = 0;
    Color _tint = 0xffffff;

    void set(double& property, double value);
    DrawState::Colors rows() const;
};
