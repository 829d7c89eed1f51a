#pragma once

#include "app/Application.h"

/// Rotates the device by 90 degrees while the game is open or in the background.
struct DeviceRotation {
    /// Android reports the new size of the window before the player returns to the game. Other systems may do so after
    /// that.
    enum Moment { WHILE_OPEN, BEFORE_RETURN, AFTER_RETURN };
    static constexpr Moment MOMENTS[] = {WHILE_OPEN, BEFORE_RETURN, AFTER_RETURN};

    static void rotate(Moment moment)
    {
        Application& application = Application::current();
        if (moment != WHILE_OPEN)
            application.deactivate();
        if (moment == AFTER_RETURN)
            application.activate();
        Window& window = Window::current();
        window.resize(window.height(), window.width());
        application.activate();
    }
};
