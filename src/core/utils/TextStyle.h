#pragma once

#include "base/Static.h"
#include "display/Geometry.h"
#include "utils/Fields.h"

class TextField;

/// Font, size, colour, effects and position of a text, with the same fields as in the layout.
struct TextStyle {
    /// Added to the blur of every glow and shadow on displays with a high resolution.
    inline static Static<int> BLUR_OFFSET{0};
    static constexpr int STRENGTH_OFFSET = 0;

    std::string font = "Times New Roman";
    double size = 12;
    Color color = 0;
    double alpha = 1;
    bool bold = false;
    bool italic = false;
    bool underline = false;
    std::string hAlign = "center";
    std::string vAlign = "center";
    bool kerning = false;
    double letterSpacing = 0;
    double leading = 0;
    bool autoScale = true;
    bool border = false;
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;
    double rotation = 0;
    Value offsets; // a record with x and y, which are added to the position
    Color glowColor = 0xFFFFFF;
    double glowAlpha = 1;
    double glowBlur = 3;
    double glowStrength = 0; // 0 for no glow
    int glowQuality = 1;
    int shadowAngle = 45; // in degrees, clockwise from the right
    double shadowDistance = 2;
    Color shadowColor = 0;
    double shadowAlpha = 1;
    double shadowBlur = 3;
    double shadowStrength = 0; // 0 for no shadow
    int shadowQuality = 1;

    TextStyle() = default;
    /// Fields that are missing in `record` are read from `additions`.
    explicit TextStyle(const Value& record, const Value& additions = {});

    static void applyStyle(TextField& field, const TextStyle& style);
    void applyTo(TextField& field) const { applyStyle(field, *this); }
    Value toObject() const;

    static void fields(auto&& field)
    {
        field("font", &TextStyle::font);
        field("size", &TextStyle::size);
        field("color", &TextStyle::color);
        field("alpha", &TextStyle::alpha);
        field("bold", &TextStyle::bold);
        field("italic", &TextStyle::italic);
        field("underline", &TextStyle::underline);
        field("hAlign", &TextStyle::hAlign);
        field("vAlign", &TextStyle::vAlign);
        field("kerning", &TextStyle::kerning);
        field("letterSpacing", &TextStyle::letterSpacing);
        field("leading", &TextStyle::leading);
        field("autoScale", &TextStyle::autoScale);
        field("border", &TextStyle::border);
        field("x", &TextStyle::x);
        field("y", &TextStyle::y);
        field("width", &TextStyle::width);
        field("height", &TextStyle::height);
        field("rotation", &TextStyle::rotation);
        field("offsets", &TextStyle::offsets);
        field("glowColor", &TextStyle::glowColor);
        field("glowAlpha", &TextStyle::glowAlpha);
        field("glowBlur", &TextStyle::glowBlur);
        field("glowStrength", &TextStyle::glowStrength);
        field("glowQuality", &TextStyle::glowQuality);
        field("shadowAngle", &TextStyle::shadowAngle);
        field("shadowDistance", &TextStyle::shadowDistance);
        field("shadowColor", &TextStyle::shadowColor);
        field("shadowAlpha", &TextStyle::shadowAlpha);
        field("shadowBlur", &TextStyle::shadowBlur);
        field("shadowStrength", &TextStyle::shadowStrength);
        field("shadowQuality", &TextStyle::shadowQuality);
    }
};
