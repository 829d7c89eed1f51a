#include "GameSample.h"
#include "display/Image.h"
#include "ui/TouchSheet.h"

namespace {

/// Shows a large picture that can be moved with one finger and zoomed with two (hold Ctrl) or with the mouse wheel.
struct Sheet : GameSample {
    Sheet() : GameSample({"backgrounds/back1.jpg"}) {}
    void showContent() override
    {
        _sheet =
            addChild(make<TouchSheet>(make<Image>(picture("back1")), Rect{0, 0, WIDTH, HEIGHT - 60}, -2, 0.5, true));
        _sheet->defaultZoom = 0.8;
        _sheet->autoZoom({1000, 800});
        _state = label("", WIDTH / 2, HEIGHT - 42);
        _state->setWidth(500);
        _state->setPivotX(250);
        listen(*_sheet, TouchSheet::Event::CHANGE, &Sheet::tell);
        tell();
    }

private:
    Ref<TouchSheet> _sheet;
    Ref<TextField> _state;

    void tell()
    {
        const auto percent = [](double part) { return std::to_string(static_cast<int>(part * 100)) + " %"; };
        const Point place = _sheet->scrollPos();
        _state->setText("scrolled " + percent(place.x) + " across, " + percent(place.y) + " down, scale " +
                        percent(TouchSheet::SCALE));
    }
};

const Sample::Page page("sheet", "A large picture under one or two fingers", make<Sheet>);

} // namespace
