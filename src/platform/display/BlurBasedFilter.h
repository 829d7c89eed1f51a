#pragma once

#include "display/Filter.h"
#include "display/Texture.h"

#include <optional>
#include <unordered_map>

/// Base class of the filters that draw a blurred picture of their object. The picture is kept in a texture and only
/// created again when the object has changed.
class BlurBasedFilter : public Filter {
public:
    /// The width of the blurred edge, in stage units.
    double blur() const { return _blurWidth; }
    void setBlur(double blur) { setAndRedraw(_blurWidth, blur); }
    /// Values below 1 reduce the number of pixels of the blurred picture, which makes it faster to create and softer.
    double resolution() const { return _resolution; }

protected:
    explicit BlurBasedFilter(double blur, double resolution) : _blurWidth(blur), _resolution(resolution) {}
    ~BlurBasedFilter() override;

    struct Appearance {
        Point offset; // offset of the blurred picture from the object
        double alpha = 1;
        double strength = 1;        // values above 1 make the blurred edge more opaque
        std::optional<Color> color; // replaces the object's colours
    };
    void drawBlurred(Painter& painter, DisplayObject& object, bool isChanged, const Appearance& look);
    void setAndRedraw(double& property, double value);
    void onRemovedFrom(DisplayObject& object) override;

private:
    struct BlurredPicture {
        Ref<Texture> texture;
        Rect area;
        double scale = 0; // the requested resolution in pixels per unit; with a wide blur, the texture has a lower one
        double blur = 0, strength = 0;
        unsigned context = 0;
    };

    double _blurWidth;
    double _resolution;
    std::unordered_map<const DisplayObject*, BlurredPicture> _blurredPictures;

    void updatePicture(BlurredPicture& picture, Painter& painter, DisplayObject& object, double strength,
                       double scale) const;
};
