#pragma once

#include <optional>
#include <string>
#include <string_view>

/// The cipher that the game server speaks: each byte of the text combined with the byte of the key at the same place,
/// the key repeated as often as needed, and the result written as Base64. It hides a text from a glance, no more.
class XorCipher {
public:
    explicit XorCipher(std::string key) : _key(std::move(key)) {}

    std::string encrypt(std::string_view text) const;
    std::optional<std::string> decrypt(std::string_view text) const;

private:
    std::string _key;

    std::string combine(std::string text) const;
};
