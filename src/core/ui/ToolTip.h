#pragma once

#include "base/Static.h"
#include "display/Container.h"
#include "display/NineSlice.h"
#include "text/TextField.h"
#include "utils/TextStyle.h"

#include <functional>
#include <optional>
#include <string>

/// A small plate with a text, shown by `ToolTipManager` while a finger rests on something.
class ToolTip : public Container {
public:
    /// A text, or a function that is asked each time the tooltip shows.
    class Text {
    public:
        Text(std::string text) : _ask([text = std::move(text)] { return text; }) {}
        Text(const char* text) : Text(std::string(text)) {}
        Text(std::function<std::string()> ask) : _ask(std::move(ask)) {}
        std::string read() const { return _ask ? _ask() : ""; }

    private:
        std::function<std::string()> _ask;
    };
    struct Look {
        Value style = {}; // laid over the usual one
        double fixedWidth = 0;
        double padding = 0; // 0 is the usual one
    };

    static constexpr double DEFAULT_WIDTH = 200;
    static constexpr double DEFAULT_HEIGHT = 80;
    static constexpr double DEFAULT_PADDING = 5;
    static Static<TextStyle> DEFAULT_STYLE;
    static constexpr Point DEFAULT_OFFSET{10, 10};
    static constexpr double TOOLTIP_DELAY = 0.7;
    static constexpr double TOOLTIP_FADE_TIME = 0.2;

    explicit ToolTip(Text text, const Look& look);
    explicit ToolTip(Text text) : ToolTip(std::move(text), {}) {}

    void setParameters(Text text, const Look& look);
    /// Writes the text anew and fits the plate to it.
    void update();

private:
    Ref<NineSlice> _support;
    Ref<TextField> _txtTip;
    Text _text;
    Look _look;
};
