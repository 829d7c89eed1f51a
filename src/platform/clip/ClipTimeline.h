#pragma once

#include "codec/Pixels.h"
#include "display/Geometry.h"
#include "display/Texture.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

/// One thing that a clip shows, with its look on each frame.
struct ClipPart {
    enum class Kind { HOLDER, PICTURE, TEXT, CLIP };

    struct Look {
        Matrix matrix; // from the part's own space to the clip's
        double alpha = 1;
        Color color = 0xffffff;
        bool isJump = false; // the next frame's look does not grow out of this one

        friend bool operator==(const Look&, const Look&) = default;
    };
    struct Letters {
        std::string text, font;
        double width = 0, height = 0, size = 0, outline = 0;
        Color outlineColor = 0;
    };

    Kind kind = Kind::HOLDER;
    std::string name;
    std::string source; // the name of its picture or timeline
    Letters letters;
    Point corner; // of its picture or text in the measure of the drawing; its own space begins there
    Point pivot;  // in its own space
    int copies = 1;
    Point step;              // from one copy to the next
    bool isLocked = false;   // a nested clip that shows the frame of the one around it
    int first = 1, last = 1; // the frames on which it is there
    std::vector<Look> looks; // on each of them; a single one holds for all

    const Look& look(int frame) const { return looks.size() == 1 ? looks[0] : looks[size_t(frame - first)]; }
};

/// What an artist wrote for one clip. Frames count from 1.
struct ClipTimeline {
    struct Stretch {
        int first, last;
    };

    double frameRate = 30;
    int frames = 1;
    std::optional<Rect> bounds;
    std::map<std::string, Stretch, std::less<>> labels;
    std::multimap<int, std::string> events; // by frame
    std::vector<ClipPart> parts;            // the lowest first

    static constexpr int MOST_FRAMES = 10'000;
};

/// All that a bundle's file holds, read on any thread.
struct ClipContent {
    struct Picture {
        size_t page = 0;
        Texture::Region region;
        Point origin; // the corner of the picture in the drawing's own measure
    };

    struct Page {
        Pixels pixels;
        std::string file; // packed, for a graphics card that has lost them
    };

    double scale = 1; // pixels for each stage unit
    std::vector<Page> pages;
    std::map<std::string, Picture, std::less<>> pictures;
    std::map<std::string, ClipTimeline, std::less<>> timelines;
};
