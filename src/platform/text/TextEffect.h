#pragma once

#include "display/Geometry.h"

/// Something that lies below the letters of a text and follows their shape. Lengths are in the text's own units; they
/// shrink with letters that shrink to fit.
struct TextEffect {
    Color color = 0;
    double alpha = 1;
    double spread = 0; // how much thicker than the letters it is, all round
    double blur = 0;   // how far its soft edge reaches beyond that
    Point offset;

    /// A hard edge of this width around the letters.
    static TextEffect outline(Color color, double width, double alpha = 1) { return {color, alpha, width}; }

    /// Reaches `blur` beyond the letters. Strength 1 is softest; the stronger, the more of it is solid: at 10 it is
    /// nearly an outline.
    static TextEffect glow(Color color, double alpha, double blur, double strength = 1)
    {
        if (strength <= 1)
            return {color, alpha * std::max(strength, 0.0), 0, blur};
        return {color, alpha, blur * (1 - 1 / strength), blur / strength};
    }

    /// The angle, in radians, tells where it falls: 0 to the right, a quarter turn down.
    static TextEffect shadow(double distance, double angle, Color color, double alpha, double blur, double strength = 1)
    {
        TextEffect effect = glow(color, alpha, blur, strength);
        effect.offset = Point{std::cos(angle), std::sin(angle)} * distance;
        return effect;
    }

    friend bool operator==(const TextEffect&, const TextEffect&) = default;
};
