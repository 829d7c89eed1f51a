/*
 * Builds an alert from a shared appearance, which has to be set before the first alert is created.
 * The constructor only fills in the fields inherited from `OAlert`; `createChildren` later makes
 * the visible parts from them. A pressed button sends its answer first and then closes the panel.
 */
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

GenericAlert::GenericAlert(const Appearance& appearance, const std::string& message, int buttonFlags,
                           const std::string& title)
{
    supportTexture = appearance.supportTexture;
    supportGrid = appearance.supportGrid;
    supportLayout = appearance.supportLayout;
    this->title = title;
    titleStyle = appearance.titleStyle;
    this->message = message;
    messageStyle = appearance.messageStyle;
    buttonsGap = appearance.buttonsGap;
    buttonsOffset = appearance.buttonsOffset;
    const auto addButton = [&](int flag, const std::string& label, EventType<AlertEvent> answer) {
        // `answer` is captured by value because the press happens long after `addButton` has
        // returned.
        const auto press = [this, answer] {
            send(answer);
            close();
        };
        // Each flag is a bit of its own: OK + CANCEL is 3, and 3 & YES (4) is 0, so no Yes button
        // appears.
        if (buttonFlags & flag)
            buttons.push_back(
                Button::createButton(appearance.buttonTexture, press, label, appearance.buttonLabelStyle));
    };
    // The order of these calls is the order of the buttons in the row.
    addButton(OK, appearance.okButton, AlertEvent::ON_OK);
    addButton(CANCEL, appearance.cancelButton, AlertEvent::ON_CANCEL);
    addButton(YES, appearance.yesButton, AlertEvent::ON_YES);
    addButton(NO, appearance.noButton, AlertEvent::ON_NO);
}
