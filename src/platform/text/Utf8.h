#pragma once

#include <string>
#include <string_view>

/// The characters of a UTF-8 text; each broken piece of one becomes U+FFFD.
void decodeUtf8(std::string_view text, std::u32string& characters);
std::string encodeUtf8(std::u32string_view characters);
