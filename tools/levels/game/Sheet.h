#pragma once

#include "LevelSample.h"

/// A picture of levels as they are dealt, side by side.
class Sheet : public LevelSample {
public:
    struct Level {
        int number;
        std::string title;
    };
    /// Under the lamp only free tiles are bright. False when it fails.
    static bool draw(const std::vector<Level>& levels, bool isLampOn, const std::string& content,
                     const std::string& file);

    Sheet(const std::vector<Level>& levels, bool isLampOn) : _shown(levels), _isLampOn(isLampOn) {}

private:
    const std::vector<Level> _shown;
    const bool _isLampOn;

    void showLevels() override;
    void show(const Level& level, const Rect& cell);
};
