#pragma once

#include "display/Container.h"

#include <functional>
#include <string>

/// Takes a picture of a view without a display. Each picture starts a new `Application`, so that pictures don't affect
/// each other.
struct Shot {
    std::string file;
    int width, height;       // in stage units
    int pixelsPerUnit = 2;   // 2 is usual on phones
    double captureDelay = 1; // seconds after the start at which the picture is taken

    /// Returns false if content is missing or the file can't be written.
    bool take(const std::string& content, const std::function<Ref<Container>()>& makeRoot) const;

    /// Returns the folder of the built content, which is beside the folder of the programs.
    static std::string contentFolder(const char* program);
};
