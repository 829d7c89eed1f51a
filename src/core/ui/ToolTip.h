#pragma once

#include "base/Static.h"
#include "display/Container.h"
#include "display/NineSlice.h"
#include "text/TextField.h"
#include "utils/TextStyle.h"

#include <functional>
#include <optional>
#include <string>

/// A small box with a text, which `ToolTipManager` shows while a finger rests on an object.
class ToolTip : public Container {
public:
    /// A text, or a function that returns the text each time that the tooltip is shown.
    class Text {
    public:
        Text(std::string text) : _getText([text = std::move(text)] { return text; }) {}
        Text(const char* text) : Text(std::string(text)) {}
        Text(std::function<std::string()> ask) : _getText(std::move(ask)) {}
        std::string read() const { return _getText ? _getText() : ""; }

    private:
        std::function<std::string()> _getText;
    };
    struct Appearance {
        Value style = {};      // fields of a `TextStyle` that replace those of `DEFAULT_STYLE`
        double fixedWidth = 0; // 0 if the box is as wide as its text
        double padding = 0;    // 0 uses `DEFAULT_PADDING`
    };

    static constexpr double DEFAULT_WIDTH = 200;
    static constexpr double DEFAULT_HEIGHT = 80;
    static constexpr double DEFAULT_PADDING = 5;
    static Static<TextStyle> DEFAULT_STYLE;
    static constexpr Point DEFAULT_OFFSET{10, 10};
    static constexpr double TOOLTIP_DELAY = 0.7;     // seconds for which a finger has to rest on the object
    static constexpr double TOOLTIP_FADE_TIME = 0.2; // seconds in which the tooltip appears or disappears

    explicit ToolTip(Text text, const Appearance& appearance);
    explicit ToolTip(Text text) : ToolTip(std::move(text), {}) {}

    void setParameters(Text text, const Appearance& appearance);
    /// Reads the text again and fits the box to it.
    void update();

private:
    Ref<NineSlice> _background;
    Ref<TextField> _txtTip;
    Text _text;
    Appearance _appearance;
};
