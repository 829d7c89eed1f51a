#pragma once

#include <optional>
#include <string>
#include <string_view>

/// The encoding of server calls: XOR with a repeated key, then Base64. It only makes the text unreadable at first sight
/// and provides no security.
class XorCipher {
public:
    explicit XorCipher(std::string key) : _key(std::move(key)) {}

    std::string encrypt(std::string_view text) const;
    std::optional<std::string> decrypt(std::string_view text) const;

private:
    std::string _key;

    std::string applyKey(std::string text) const;
};
