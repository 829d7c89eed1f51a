#pragma once

#include "display/Filter.h"
#include "display/Texture.h"

#include <optional>
#include <unordered_map>

/// Base of the filters that need a softened picture of their object. It is made once for each object, and again only
/// when that has changed.
class SoftFilter : public Filter {
public:
    /// How far the softness reaches, in stage units.
    double blur() const { return _blur; }
    void setBlur(double blur) { set(_blur, blur); }
    /// Below 1 the picture has fewer pixels: quicker to make, and softer.
    double resolution() const { return _resolution; }

protected:
    explicit SoftFilter(double blur, double resolution) : _blur(blur), _resolution(resolution) {}
    ~SoftFilter() override;

    struct Look {
        Point place; // of the picture's origin in the object's space
        double alpha = 1;
        double strength = 1;        // above 1 it is more solid
        std::optional<Color> color; // all of it; else its own colours
    };
    void drawSoft(Painter& painter, DisplayObject& object, bool isChanged, const Look& look);
    void set(double& property, double value);
    void forget(DisplayObject& object) override;

private:
    struct Picture {
        Ref<Texture> texture;
        Rect area;
        double scale = 0; // pixels for each unit that were asked for
        double blur = 0, strength = 0;
        unsigned context = 0;
    };

    double _blur;
    double _resolution;
    std::unordered_map<const DisplayObject*, Picture> _pictures;

    void renew(Picture& picture, Painter& painter, DisplayObject& object, double strength, double scale) const;
};
