#pragma once

#include "display/Geometry.h"

/// An outline, glow or shadow that is drawn behind the letters of a text. Lengths are in stage units. If the text
/// shrinks to fit its box, the effects shrink, too.
struct TextEffect {
    Color color = 0;
    double alpha = 1;
    double extraThickness = 0; // extra thickness on all sides of the letters
    double blur = 0;           // width of the blurred edge around that
    Point offset;

    /// A sharp outline around the letters.
    static TextEffect outline(Color color, double width, double alpha = 1) { return {color, alpha, width}; }

    /// `blur` is the total width. A `strength` of 1 or less fades out evenly; the higher it is, the larger the opaque
    /// part. 10 looks almost like an outline.
    static TextEffect glow(Color color, double alpha, double blur, double strength = 1)
    {
        if (strength <= 1)
            return {color, alpha * std::max(strength, 0.0), 0, blur};
        return {color, alpha, blur * (1 - 1 / strength), blur / strength};
    }

    /// `angle` is the direction of the shadow in radians, clockwise from the right.
    static TextEffect shadow(double distance, double angle, Color color, double alpha, double blur, double strength = 1)
    {
        TextEffect effect = glow(color, alpha, blur, strength);
        effect.offset = Point{std::cos(angle), std::sin(angle)} * distance;
        return effect;
    }

    friend bool operator==(const TextEffect&, const TextEffect&) = default;
};
