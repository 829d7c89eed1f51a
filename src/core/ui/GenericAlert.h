#pragma once

#include "base/Static.h"
#include "ui/OAlert.h"

/// An alert with a message and some of the buttons OK, Cancel, Yes and No. Sends an `AlertEvent` when one is pressed.
class GenericAlert : public OAlert {
public:
    struct Appearance {
        Ref<Texture> supportTexture;
        std::optional<Rect> supportGrid;
        std::string supportLayout;
        TextStyle titleStyle, messageStyle, buttonLabelStyle;
        Ref<Texture> buttonTexture;
        std::string okButton, cancelButton, yesButton, noButton;
        double buttonsGap = 0;
        Point buttonsOffset;
    };
    inline static Static<std::optional<Appearance>> GENERIC_ALERT;

    /// Opens an alert. `buttonFlags` is a sum of `OAlert::OK`, `CANCEL`, `YES` and `NO`.
    static Ref<GenericAlert> createAlert(const std::string& message, int buttonFlags, const std::string& title = "",
                                         std::optional<Point> offsets = {});

    GenericAlert(const Appearance& appearance, const std::string& message, int buttonFlags, const std::string& title);
};
