#include "ui/GenericAlert.h"

#include "events/AlertEvent.h"
#include "managers/PopUpManager.h"

#include <stdexcept>

Ref<GenericAlert> GenericAlert::createAlert(const std::string& message, int buttonFlags, const std::string& title,
                                            std::optional<Point> offsets)
{
    if (!*GENERIC_ALERT)
        throw std::logic_error("GENERIC_ALERT not set");
    return PopUpManager::current().createPanel(
        make<GenericAlert>(**GENERIC_ALERT, message, buttonFlags, title),
        {.offsets = offsets.value_or(Point()), .sounds = std::vector<std::string>()});
}

GenericAlert::GenericAlert(const Look& look, const std::string& message, int buttonFlags, const std::string& title)
{
    supportTexture = look.supportTexture;
    supportGrid = look.supportGrid;
    supportLayout = look.supportLayout;
    this->title = title;
    titleStyle = look.titleStyle;
    this->message = message;
    messageStyle = look.messageStyle;
    buttonsGap = look.buttonsGap;
    buttonsOffset = look.buttonsOffset;
    const auto addButton = [&](int flag, const std::string& label, EventType<AlertEvent> answer) {
        const auto press = [this, answer] {
            send(answer);
            close();
        };
        if (buttonFlags & flag)
            buttons.push_back(Button::createButton(look.buttonTexture, press, label, look.buttonLabelStyle));
    };
    addButton(OK, look.okButton, AlertEvent::ON_OK);
    addButton(CANCEL, look.cancelButton, AlertEvent::ON_CANCEL);
    addButton(YES, look.yesButton, AlertEvent::ON_YES);
    addButton(NO, look.noButton, AlertEvent::ON_NO);
}
