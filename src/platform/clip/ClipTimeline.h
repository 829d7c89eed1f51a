#pragma once

#include "codec/Pixels.h"
#include "display/Geometry.h"
#include "display/Texture.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

/// A picture, text, nested clip or container in a clip, with its appearance at each frame.
struct ClipPart {
    enum class Kind { HOLDER, PICTURE, TEXT, CLIP };

    struct Look {
        Matrix matrix; // from the part's space to the clip's
        double alpha = 1;
        Color color = 0xffffff;
        bool isJump = false; // no interpolation between this frame and the next

        friend bool operator==(const Look&, const Look&) = default;
    };
    struct Letters {
        std::string text, font;
        double width = 0, height = 0, size = 0, outline = 0;
        Color outlineColor = 0;
    };

    Kind kind = Kind::HOLDER;
    std::string name;
    std::string source; // the name of its picture or nested clip
    Letters letters;
    Point corner; // position of the top left corner of its picture or text in the original drawing
    Point pivot;  // relative to the top left corner
    int copies = 1;
    Point step;              // offset from one copy to the next
    bool isLocked = false;   // a nested clip that always shows the same frame as its parent
    int first = 1, last = 1; // the range of frames in which it is visible
    std::vector<Look> looks; // one for each frame in that range, or a single one for all

    const Look& look(int frame) const { return looks.size() == 1 ? looks[0] : looks[size_t(frame - first)]; }
};

/// The description of one clip. Frames are counted from 1.
struct ClipTimeline {
    struct Stretch {
        int first, last;
    };

    double frameRate = 30;
    int frames = 1;
    std::optional<Rect> bounds;
    std::map<std::string, Stretch, std::less<>> labels;
    std::multimap<int, std::string> events; // by frame
    std::vector<ClipPart> parts;            // later ones are drawn above earlier ones

    static constexpr int MOST_FRAMES = 10'000;
};

/// The content of a bundle's file. Can be created on any thread.
struct ClipContent {
    struct Picture {
        size_t page = 0;
        Texture::Region region;
        Point origin; // position of the picture's top left corner in the original drawing
    };

    struct Page {
        Pixels pixels;
        std::string file; // the page's file, from which the pixels are read again when the graphics context was lost
    };

    double scale = 1; // pixels per stage unit
    std::vector<Page> pages;
    std::map<std::string, Picture, std::less<>> pictures;
    std::map<std::string, ClipTimeline, std::less<>> timelines;
};
