#pragma once

#include "display/DisplayObject.h"
#include "text/TextEffect.h"
#include "text/TextLayout.h"

struct Vertex;

/// A text in a box. By default it is centred, breaks into several lines, and shrinks if it does not fit into the box.
///
/// Changing the text is fast enough for every frame. `setWidth` and `setHeight` change the box, not the scale, so the
/// font size stays the same.
class TextField : public DisplayObject {
public:
    enum class Align { LEFT, CENTER, RIGHT };
    enum class VerticalAlign { TOP, CENTER, BOTTOM };
    /// Adapts the box to the text instead of shrinking the text: only its height, or both sides. With BOTH, lines only
    /// break at "\n".
    enum class AutoSize { NONE, HEIGHT, BOTH };

    TextField(double width, double height, std::string text = "");

    const std::string& text() const { return _text; }
    /// The text is in UTF-8. "\n" starts a new line.
    void setText(std::string_view text);

    /// The name of a font in `Fonts`. For unknown names the device's own font is used.
    const std::string& font() const { return _font; }
    void setFont(std::string_view font);
    /// `size` is the requested font size, `fittedFontSize` the actual one after shrinking to fit the box.
    double size() const { return _size; }
    double fittedFontSize() const;
    void setSize(double size);
    Color color() const { return _color; }
    void setColor(Color color) { change(_color, color, Change::APPEARANCE); }

    bool isBold() const { return _isBold; }
    bool isItalic() const { return _isItalic; }
    bool isUnderlined() const { return _isUnderlined; }
    bool hasKerning() const { return _hasKerning; }
    bool hasBorder() const { return _hasBorder; }
    void setBold(bool isBold) { change(_isBold, isBold, Change::APPEARANCE); }
    void setItalic(bool isItalic) { change(_isItalic, isItalic, Change::APPEARANCE); }
    void setUnderlined(bool isUnderlined) { change(_isUnderlined, isUnderlined, Change::APPEARANCE); }
    void setKerning(bool hasKerning) { change(_hasKerning, hasKerning, Change::LETTERS); }
    void setBorder(bool hasBorder) { change(_hasBorder, hasBorder, Change::APPEARANCE); }

    Align align() const { return _align; }
    AutoSize autoSize() const { return _autoSize; }
    bool shrinksToFit() const { return _shrinksToFit; }
    bool wraps() const { return _wraps; }
    void setAlign(Align align) { change(_align, align, Change::APPEARANCE); }
    void setVerticalAlign(VerticalAlign align) { change(_verticalAlign, align, Change::APPEARANCE); }
    void setAutoSize(AutoSize autoSize) { change(_autoSize, autoSize, Change::LINES); }
    void setShrinksToFit(bool shrinks) { change(_shrinksToFit, shrinks, Change::LINES); }
    /// If false, lines only break at "\n".
    void setWrapsLines(bool wraps) { change(_wraps, wraps, Change::LINES); }

    /// Outlines, glows and shadows, from front to back. Bitmap fonts ignore them.
    const std::vector<TextEffect>& effects() const { return _effects; }
    void setEffects(std::vector<TextEffect> effects) { change(_effects, effects, Change::LINES); }

    /// The bounds of the written lines within the box, in this object's space.
    Rect textBounds() const;
    // Convert between the index of a character and its x position in this object's space. Only for texts of one line.
    double characterX(size_t index) const;
    size_t characterAt(double x) const;

    void setWidth(double width) override;
    void setHeight(double height) override;
    Rect transformedBounds(const Matrix& space) const override;

protected:
    void draw(Painter& painter) override;

private:
    /// What has to be updated after a change of the text or its style. Each value includes those before it.
    enum class Change { NONE, APPEARANCE, LINES, LETTERS };
    struct Resolution;
    struct GlyphQuads;

    std::string _text;
    std::string _font;
    double _boxWidth, _boxHeight;
    double _size = 12;
    Color _color = 0;
    Align _align = Align::CENTER;
    VerticalAlign _verticalAlign = VerticalAlign::CENTER;
    AutoSize _autoSize = AutoSize::NONE;
    bool _isBold = false, _isItalic = false, _isUnderlined = false, _hasKerning = true, _hasBorder = false;
    bool _shrinksToFit = true, _wraps = true;
    std::vector<TextEffect> _effects;

    mutable Ref<Font> _layoutFont;
    mutable int _fontRevision = -1;
    mutable TextLayout _layout;
    mutable double _fittedFontSize = 12;
    mutable Change _pendingUpdate = Change::LETTERS;

    /// Keeps the textures of the visible letters in memory, even if `GlyphAtlas` has replaced them.
    std::vector<Ref<Texture>> _shownTextures;
    float _drawnGlyphSize = 0; // font size of the glyphs that were drawn last; 0 before the first frame
    double _drawnScale = 0;
    double _lastDrawTime = -1;

    template <class T>
    void change(T& property, const T& value, Change change)
    {
        if (property == value)
            return;
        property = value;
        _pendingUpdate = std::max(_pendingUpdate, change);
        redraw();
    }
    void updateLayout() const;
    double outlineWidth() const;
    Point boxSize() const;
    Point linePosition(size_t line) const;
    bool isScaleChanging(double scale);
    void redrawAfterScaling();
    bool collectGlyphQuads(float pictureSize, double scale, GlyphQuads& sheet);
    bool collectGlyphQuads(const Resolution& resolution, const TextEffect* effect, GlyphQuads& sheet);
    void drawUnderlinesAndBorder(Painter& painter, double pixel) const;
};
