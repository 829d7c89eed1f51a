#pragma once

#include "clip/ClipTimeline.h"

class Value;

/// Reads a bundle's zip file. It contains `clips.json`, with the timelines and the positions of their pictures, and
/// texture pages with these pictures.
///
/// The format of timelines is described in content/clips/FORMAT.md.
class ClipReader {
public:
    using ReadPicture = std::optional<Pixels> (*)(std::string_view bytes);

    /// Returns nothing and sets `error` if the bundle is invalid.
    static std::optional<ClipContent> read(std::string zip, ReadPicture readPicture, std::string& error);

private:
    ClipContent _content;
    std::string _error;
    size_t _appearanceCount = 0;

    bool fail(const std::string& error);
    bool readPictures(const Value& pictures);
    bool readTimeline(const std::string& name, const Value& source);
    bool readLabelsAndEvents(const std::string& name, const Value& source, ClipTimeline& timeline);
    bool readPart(const std::string& place, const Value& source, ClipTimeline& timeline);
    bool readKindAndContent(const std::string& place, const Value& source, ClipPart& part);
    bool checkNestingDepth();
};
