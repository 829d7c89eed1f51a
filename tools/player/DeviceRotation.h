#pragma once

#include "app/Application.h"

/// Rotates the device by 90 degrees while the game is open or in the background.
struct DeviceRotation {
    /// Android reports the new size of the window before the player returns to the game. Other systems may do so after
    /// that.
    enum RotationMoment { WHILE_GAME_IS_OPEN, BEFORE_RETURN_TO_GAME, AFTER_RETURN_TO_GAME };
    static constexpr RotationMoment MOMENTS[] = {WHILE_GAME_IS_OPEN, BEFORE_RETURN_TO_GAME, AFTER_RETURN_TO_GAME};

    static void rotate(RotationMoment moment)
    {
        Application& application = Application::current();
        if (moment != WHILE_GAME_IS_OPEN)
            application.deactivate();
        if (moment == AFTER_RETURN_TO_GAME)
            application.activate();
        Window& window = Window::current();
        window.resize(window.height(), window.width());
        application.activate();
    }
};
