#pragma once

#include <string>
#include <string_view>
#include <vector>

/// A data format with small valid samples, which tests damage to check the format's parser.
struct Format {
    std::string name;
    std::vector<std::string> samples;
    /// Parses the bytes and uses the result as the game would.
    void (*use)(std::string_view bytes);
};

const std::vector<Format>& allFormats();

/// Converts a text such as "09 03 'abc'" to bytes: hexadecimal numbers and quoted characters.
std::string parseBytes(std::string_view notation);

/// A JPEG of 16 × 8 pixels, whose upper half is red and whose lower half is blue.
std::string sampleJpeg();
/// An archive made by another program, with "sub/", "sub/a.txt" (uncompressed), "b.txt" (compressed) and a comment.
std::string sampleZip();
