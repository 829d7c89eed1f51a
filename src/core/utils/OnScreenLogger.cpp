/*
 * Keeps a text field on the window's overlay that shows the latest log lines. `createDebugWindow`
 * has to come first: it builds the field, empties the list and attaches listeners that turn events
 * into lines. Each message then passes through `log` to `write`, which appends it to the shared
 * list and rebuilds the whole text from that list. `_textField` doubles as the switch, since
 * `write` returns while it is null.
 */
#include "utils/OnScreenLogger.h"

#include "app/Window.h"
#include "display/Container.h"
#include "events/PanelEvent.h"
#include "native/Billing.h"
#include "native/Consent.h"
#include "time/Clock.h"
#include "ui/Panel.h"

#include <algorithm>

namespace {

std::string detailsOf(const PanelEvent& event)
{
    return event.panel->name;
}
// Used for the other event types, which must have an `errorText` to compile. A `PanelEvent` takes
// the function above, because a plain function is preferred to an equally good template.
std::string detailsOf(const auto& event)
{
    return event.errorText;
}

template <class E>
void logEvents(EventSender& sender, const Owner& owner, std::initializer_list<EventType<E>> types)
{
    // The listener captures `type` by value, since it runs long after this loop variable is gone.
    for (const EventType<E> type : types)
        sender.addListener<E>(type, owner,
                              [type](const E& event) { OnScreenLogger::log(type.name, detailsOf(event)); });
}

} // namespace

void OnScreenLogger::createDebugWindow(EventSender& bus)
{
    constexpr int MAX_WINDOW_SIZE = 900;
    if (*_textField)
        _textField->get()->dispose();
    // The field is square, so that it also fits after the device was rotated.
    const int size = std::min({MAX_WINDOW_SIZE, Window::current().width(), Window::current().height()});
    const Ref<TextField> field = make<TextField>(size, size);
    field->setX(10);
    field->setFont("Verdana");
    field->setSize(32);
    field->setAlign(TextField::Align::LEFT);
    field->setVerticalAlign(TextField::VerticalAlign::BOTTOM); // the newest lines are always visible
    field->setShrinksToFit(false);
    field->setEffects({TextEffect::glow(0xFFFFFF, 1, 2, 10)});
    field->setTouchable(false);
    Window::current().overlay().addChild(field);
    _textField = field;
    _lines.change().clear();

    using Store = Billing::Event;
    using Asked = Consent::Event;
    logEvents(bus, *field, {PanelEvent::PANEL_OPENED, PanelEvent::PANEL_CLOSED});
    logEvents(Billing::current(), *field,
              {Store::BILLING_READY, Store::BILLING_SETUP_FAILED, Store::PRODUCTS_RECEIVED, Store::PRODUCTS_FAILED,
               Store::PURCHASES_UPDATED, Store::PURCHASE_FAILED, Store::OWNED_PRODUCTS, Store::OWNED_PRODUCTS_FAILED,
               Store::CONSUMED, Store::CONSUME_FAILED});
    logEvents(Consent::current(), *field,
              {Asked::CONSENT_SERVICE_STARTED, Asked::UPDATED, Asked::CONSENT_INFO_FAILED, Asked::FORM_LOADED,
               Asked::FORM_FAILED, Asked::FORM_CLOSED});
}

void OnScreenLogger::write(std::initializer_list<std::string> values)
{
    constexpr size_t MAX_LOG_LINES = 50;
    if (!*_textField)
        return;
    std::string line = std::to_string(Clock::current().now()) + ": ";
    for (const std::string& value : values)
        line += value + " ";
    auto& lines = _lines.change();
    lines.push_back(line);
    // A call adds exactly one line, so removing one is enough to keep the limit.
    if (lines.size() > MAX_LOG_LINES)
        lines.pop_front();
    std::string text;
    for (const std::string& each : lines)
        text += each + "\n";
    _textField->get()->setText(text);
}
