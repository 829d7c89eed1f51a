#include "utils/OnScreenLogger.h"

#include "app/Window.h"
#include "display/Container.h"
#include "time/Clock.h"

void OnScreenLogger::createDebugWindow()
{
    constexpr size_t SIZE = 900;
    removeDebugWindow();
    const Ref<TextField> field = make<TextField>(SIZE, SIZE);
    field->setX(10);
    field->setFont("Verdana");
    field->setSize(32);
    field->setAlign(TextField::Align::LEFT);
    field->setVerticalAlign(TextField::VerticalAlign::TOP);
    field->setShrinks(false);
    field->setEffects({TextEffect::glow(0xFFFFFF, 1, 2, 10)});
    field->setTouchable(false);
    Window::current().overlay().addChild(field);
    _field = field;
    _lines.change().clear();
}

void OnScreenLogger::removeDebugWindow()
{
    if (const Ref<TextField> field = std::exchange(_field.change(), nullptr))
        field->dispose();
}

void OnScreenLogger::write(std::initializer_list<std::string> values)
{
    constexpr size_t MOST_LINES = 50;
    if (!*_field)
        return;
    std::string line = std::to_string(Clock::current().now()) + ": ";
    for (const std::string& value : values)
        line += value + " ";
    auto& lines = _lines.change();
    lines.push_back(line);
    if (lines.size() > MOST_LINES)
        lines.pop_front();
    std::string text;
    for (const std::string& each : lines)
        text += each + "\n";
    _field->get()->setText(text);
}
