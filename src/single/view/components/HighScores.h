#pragma once

#include "display/Container.h"

#include <functional>

/// Who of the player's friends did best in a level, and who could be invited to try; beside the panels of the level.
class HighScores : public Container {
public:
    /// The panel closes when the player goes to sign in.
    HighScores(int levelNo, std::function<void()> closeHost);

private:
    const int _levelNo;
    const std::function<void()> _closeHost;

    void build();
    void createItems(const std::string& root);
};
