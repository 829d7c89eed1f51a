#pragma once

#include "display/Container.h"

#include <functional>
#include <string>

/// A picture that is taken without a display, by a run of the program of its own: two pictures share nothing.
struct Shot {
    std::string file;
    int width, height; // in units
    int pixels = 2;    // a unit, as on a phone
    double at = 1;     // seconds after the start

    /// False when something asked for content that is not there, or when the file can't be written.
    bool take(const std::string& content, const std::function<Ref<Container>()>& makeRoot) const;

    /// The content lies beside the folder in which the program was built.
    static std::string contentFolder(const char* program);
};
