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
    enum class Kind { CONTAINER, PICTURE, TEXT, CLIP };

    struct Appearance {
        Matrix matrix; // from the part's space to the clip's
        double alpha = 1;
        Color color = 0xffffff;
        bool skipsInterpolation = false; // no interpolation between this frame and the next

        friend bool operator==(const Appearance&, const Appearance&) = default;
    };
    struct TextProperties {
        std::string text, font;
        double width = 0, height = 0, size = 0, outline = 0;
        Color outlineColor = 0;
    };

    Kind kind = Kind::CONTAINER;
    std::string name;
    std::string source; // the name of its picture or nested clip
    TextProperties textProperties;
    Point contentTopLeft; // position of the top left corner of its picture or text in the original drawing
    Point pivot;          // relative to the top left corner
    int copies = 1;
    Point copyOffset;                    // offset from one copy to the next
    bool followsParentFrame = false;     // a nested clip that always shows the same frame as its parent
    int firstFrame = 1, lastFrame = 1;   // the range of frames in which it is visible
    std::vector<Appearance> appearances; // one for each frame in that range, or a single one for all

    const Appearance& appearanceAt(int frame) const
    {
        return appearances.size() == 1 ? appearances[0] : appearances[size_t(frame - firstFrame)];
    }
};

/// The description of one clip. Frames are counted from 1.
struct ClipTimeline {
    struct FrameRange {
        int first, last;
    };

    double frameRate = 30;
    int frameCount = 1;
    std::optional<Rect> bounds;
    std::map<std::string, FrameRange, std::less<>> labels;
    std::multimap<int, std::string> events; // by frame
    std::vector<ClipPart> parts;            // later ones are drawn above earlier ones

    static constexpr int MAX_FRAMES = 10'000;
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
