#pragma once

#include <string>
#include <string_view>

/// Replaces `characters` by those of a UTF-8 text. Invalid bytes become U+FFFD.
void decodeUtf8(std::string_view text, std::u32string& characters);
std::string encodeUtf8(std::u32string_view characters);
