/*
 * Encodes text as Base64 of its bytes combined with a repeated key by XOR; `applyKey` serves both
 * directions, since applying it twice restores the input.
 */
#include "codec/XorCipher.h"

#include "codec/Base64.h"

std::string XorCipher::encrypt(std::string_view text) const
{
    return Base64::encode(applyKey(std::string(text)));
}

std::optional<std::string> XorCipher::decrypt(std::string_view text) const
{
    auto bytes = Base64::decode(text);
    return bytes ? std::optional(applyKey(std::move(*bytes))) : std::nullopt;
}

std::string XorCipher::applyKey(std::string text) const
{
    // An empty key changes nothing and must not reach the division.
    for (size_t place = 0; place < text.size() && !_key.empty(); ++place)
        text[place] = static_cast<char>(text[place] ^ _key[place % _key.size()]);
    return text;
}
