#pragma once

#include "LevelSample.h"

/// Draws levels side by side into one picture, with their tiles dealt as in play.
class LevelSheet : public LevelSample {
public:
    struct Level {
        int number;
        std::string title;
    };
    /// With `isLampOn` only free tiles are bright. Returns false if the file can't be written or content is missing.
    static bool draw(const std::vector<Level>& levels, bool isLampOn, const std::string& content,
                     const std::string& file);

    LevelSheet(const std::vector<Level>& levels, bool isLampOn) : _shownLevels(levels), _isLampOn(isLampOn) {}

private:
    const std::vector<Level> _shownLevels;
    const bool _isLampOn;

    void showLevels() override;
    void show(const Level& level, const Rect& cell);
};
