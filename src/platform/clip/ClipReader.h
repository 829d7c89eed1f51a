#pragma once

#include "clip/ClipTimeline.h"

class Value;

/// Reads a bundle's zip file: `clips.json`, which holds the timelines as they were written and the places of their
/// pictures, and the pages with these pictures. content/clips/FORMAT.md tells how timelines are written.
class ClipReader {
public:
    using ReadPicture = std::optional<Pixels> (*)(std::string_view bytes);

    /// Nothing if the bundle is broken; the error then tells where.
    static std::optional<ClipContent> read(std::string zip, ReadPicture readPicture, std::string& error);

private:
    ClipContent _content;
    std::string _error;
    size_t _looks = 0;

    bool fail(const std::string& error);
    bool readPictures(const Value& pictures);
    bool readTimeline(const std::string& name, const Value& source);
    bool readMarks(const std::string& name, const Value& source, ClipTimeline& timeline);
    bool readPart(const std::string& place, const Value& source, ClipTimeline& timeline);
    bool readKind(const std::string& place, const Value& source, ClipPart& part);
    bool checkNesting();
};
