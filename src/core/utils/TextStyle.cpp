/*
 * Reads the look of a text from records into a `TextStyle`, and carries it from there to a
 * `TextField` or back into a record. The constructor and `toObject` both use the table in
 * `fields`, so an entry there is enough for reading and writing. `applyStyle` calls the setters
 * one by one instead, so a new field changes nothing on screen until it is used there too.
 */
#include "utils/TextStyle.h"

#include "text/Fonts.h"
#include "text/TextField.h"
#include "utils/MathUtil.h"

namespace {

/// Adds an offset, but not to an effect that is switched off.
double addOffsetIfNotZero(double value, int offset)
{
    return value > 0 ? value + offset : 0;
}

std::vector<TextEffect> createEffects(const TextStyle& style)
{
    std::vector<TextEffect> effects;
    // The strength alone decides whether there is an effect; colour and blur are ignored while it
    // is 0.
    if (style.glowStrength != 0)
        effects.push_back(TextEffect::glow(style.glowColor, style.glowAlpha,
                                           addOffsetIfNotZero(style.glowBlur, TextStyle::BLUR_OFFSET),
                                           addOffsetIfNotZero(style.glowStrength, TextStyle::STRENGTH_OFFSET)));
    if (style.shadowStrength != 0)
        effects.push_back(TextEffect::shadow(style.shadowDistance, MathUtil::degreesToRadians(style.shadowAngle),
                                             style.shadowColor, style.shadowAlpha,
                                             addOffsetIfNotZero(style.shadowBlur, TextStyle::BLUR_OFFSET),
                                             addOffsetIfNotZero(style.shadowStrength, TextStyle::STRENGTH_OFFSET)));
    return effects;
}

} // namespace

TextStyle::TextStyle(const Value& record, const Value& additions)
{
    // The order matters: `record` is read last, so its fields replace those from `additions`.
    readFields(*this, additions);
    readFields(*this, record);
}

void TextStyle::applyStyle(TextField& field, const TextStyle& style)
{
    using Align = TextField::Align;
    using Vertical = TextField::VerticalAlign;
    field.setFont(style.font);
    field.setSize(style.size);
    field.setColor(style.color);
    field.setAlpha(style.alpha);
    field.setBold(style.bold);
    field.setItalic(style.italic);
    field.setUnderlined(style.underline);
    // An empty alignment leaves the field's own one in place, while an unknown word centres the
    // text.
    if (!style.hAlign.empty())
        field.setAlign(style.hAlign == "left" ? Align::LEFT : style.hAlign == "right" ? Align::RIGHT : Align::CENTER);
    if (!style.vAlign.empty())
        field.setVerticalAlign(style.vAlign == "top"      ? Vertical::TOP
                               : style.vAlign == "bottom" ? Vertical::BOTTOM
                                                          : Vertical::CENTER);
    field.setKerning(style.kerning);
    field.setShrinksToFit(style.autoScale);
    field.setBorder(style.border);
    // Texts in a bitmap font get an empty list, whatever glow or shadow the style asks for.
    field.setEffects(Fonts::current().hasBitmapFont(style.font) ? std::vector<TextEffect>() : createEffects(style));
    field.setPosition(style.x + style.offsets["x"].number(), style.y + style.offsets["y"].number());
    field.setWidth(style.width);
    field.setHeight(style.height);
    field.setRotation(style.rotation);
}

Value TextStyle::toObject() const
{
    const Value object = writeFields(*this);
    object.set("offsets", Value::record({{"x", offsets["x"].number()}, {"y", offsets["y"].number()}}));
    return object;
}
