#pragma once

#include "base/Static.h"
#include "ui/OAlert.h"

/// An alert that is nothing but a message and buttons. It answers by an `AlertEvent`.
class GenericAlert : public OAlert {
public:
    /// What all of them look like.
    struct Look {
        Ref<Texture> supportTexture;
        std::optional<Rect> supportGrid;
        std::string supportLayout;
        TextStyle titleStyle, messageStyle, buttonLabelStyle;
        Ref<Texture> buttonTexture;
        std::string okButton, cancelButton, yesButton, noButton;
        double buttonsGap = 0;
        Point buttonsOffset;
    };
    inline static Static<std::optional<Look>> GENERIC_ALERT;

    /// Opens one. The flags are those of `OAlert`, added up.
    static Ref<GenericAlert> createAlert(const std::string& message, int buttonFlags, const std::string& title = "",
                                         std::optional<Point> offsets = {});

    GenericAlert(const Look& look, const std::string& message, int buttonFlags, const std::string& title);
};
