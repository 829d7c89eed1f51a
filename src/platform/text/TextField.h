#pragma once

#include "display/DisplayObject.h"
#include "text/TextEffect.h"
#include "text/TextLayout.h"

struct Vertex;

/// A written text in a box. Unless told otherwise it is centred, breaks into lines, and shrinks until it fits the box.
///
/// Its text can change in every frame at little cost. Width and height are those of the box; writing them leaves the
/// scale, and so the size of the letters, as it is.
class TextField : public DisplayObject {
public:
    enum class Align { LEFT, CENTER, RIGHT };
    enum class VerticalAlign { TOP, CENTER, BOTTOM };
    /// Which sides of the box follow the text, which then never shrinks. A box that follows in both directions breaks
    /// lines only where the text does.
    enum class AutoSize { NONE, HEIGHT, BOTH };

    TextField(double width, double height, std::string text = "");

    const std::string& text() const { return _text; }
    /// UTF-8; "\n" begins a new line.
    void setText(std::string_view text);

    /// A name that `Fonts` knows; the device's own font for all others.
    const std::string& font() const { return _font; }
    void setFont(std::string_view font);
    /// The size that was asked for, and the one to which it has shrunk.
    double size() const { return _size; }
    double fittedSize() const;
    void setSize(double size);
    Color color() const { return _color; }
    void setColor(Color color) { change(_color, color, Change::LOOK); }

    bool isBold() const { return _isBold; }
    bool isItalic() const { return _isItalic; }
    bool isUnderlined() const { return _isUnderlined; }
    bool hasKerning() const { return _hasKerning; }
    bool hasBorder() const { return _hasBorder; }
    void setBold(bool isBold) { change(_isBold, isBold, Change::LOOK); }
    void setItalic(bool isItalic) { change(_isItalic, isItalic, Change::LOOK); }
    void setUnderlined(bool isUnderlined) { change(_isUnderlined, isUnderlined, Change::LOOK); }
    void setKerning(bool hasKerning) { change(_hasKerning, hasKerning, Change::LETTERS); }
    void setBorder(bool hasBorder) { change(_hasBorder, hasBorder, Change::LOOK); }

    Align align() const { return _align; }
    AutoSize autoSize() const { return _autoSize; }
    bool shrinks() const { return _shrinks; }
    bool wraps() const { return _wraps; }
    void setAlign(Align align) { change(_align, align, Change::LOOK); }
    void setVerticalAlign(VerticalAlign align) { change(_verticalAlign, align, Change::LOOK); }
    void setAutoSize(AutoSize autoSize) { change(_autoSize, autoSize, Change::LINES); }
    void setShrinks(bool shrinks) { change(_shrinks, shrinks, Change::LINES); }
    /// False breaks lines only where the text does.
    void setWraps(bool wraps) { change(_wraps, wraps, Change::LINES); }

    /// Glows, shadows and outlines, the uppermost first. Bitmap fonts show none.
    const std::vector<TextEffect>& effects() const { return _effects; }
    void setEffects(std::vector<TextEffect> effects) { change(_effects, effects, Change::LINES); }

    /// Where the text itself is in this object's space: as wide as it is written, as high as its lines.
    Rect textBounds() const;
    /// Where the character at an index of the text begins, counted in characters, and the index nearest to a place.
    /// For texts of one line.
    double characterX(size_t index) const;
    size_t characterAt(double x) const;

    void setWidth(double width) override;
    void setHeight(double height) override;
    Rect measure(const Matrix& space) const override;

protected:
    void draw(Painter& painter) override;

private:
    /// What has to be done again after a change.
    enum class Change { NONE, LOOK, LINES, LETTERS };
    struct Resolution;
    struct Sheet;

    std::string _text;
    std::string _font;
    double _boxWidth, _boxHeight;
    double _size = 12;
    Color _color = 0;
    Align _align = Align::CENTER;
    VerticalAlign _verticalAlign = VerticalAlign::CENTER;
    AutoSize _autoSize = AutoSize::NONE;
    bool _isBold = false, _isItalic = false, _isUnderlined = false, _hasKerning = true, _hasBorder = false;
    bool _shrinks = true, _wraps = true;
    std::vector<TextEffect> _effects;

    mutable Ref<Font> _letters; // the font in which the text was placed
    mutable int _fontRevision = -1;
    mutable TextLayout _layout;
    mutable double _fittedSize = 12;
    mutable Change _stale = Change::LETTERS;

    std::vector<Ref<Texture>> _shown; // pages of letters that are on the screen now, whatever the atlas does meanwhile
    float _drawnSize = 0;             // of the letters' pictures; 0 until it was seen
    double _drawnScale = 0;
    double _drawnAt = -1;

    template <class T>
    void change(T& property, const T& value, Change change)
    {
        if (property == value)
            return;
        property = value;
        _stale = std::max(_stale, change);
        redraw();
    }
    void layOut() const;
    double edgeWidth() const;
    Point boxSize() const;
    Point linePlace(size_t line) const;
    bool isScaleChanging(double scale);
    void sharpen();
    bool findLetters(float pictureSize, double scale, Sheet& sheet);
    bool findLetters(const Resolution& resolution, const TextEffect* effect, Sheet& sheet);
    void drawLines(Painter& painter, double pixel) const;
};
