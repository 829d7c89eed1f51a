#pragma once

#include <string>
#include <string_view>
#include <vector>

/// A format that outside data comes in, with small good samples, to be damaged by tests.
struct Format {
    std::string name;
    std::vector<std::string> samples;
    /// Reads the bytes, and goes on to use what was read as the game would.
    void (*use)(std::string_view bytes);
};

const std::vector<Format>& allFormats();

/// Bytes from text that is easier to write: "09 03 'abc'".
std::string bytesOf(std::string_view notation);

/// A JPEG of 16 x 8 pixels, red above and blue below.
std::string sampleJpeg();
/// Made by another program: "sub/", "sub/a.txt" (stored) and "b.txt" (deflated), with a comment.
std::string sampleZip();
