/*
 * Wraps the Base64 functions of mbedtls for strings. Both directions allocate a result of the
 * largest size that can occur, let mbedtls fill it and then cut it to the length that mbedtls
 * reports.
 */
#include "codec/Base64.h"

#include <algorithm>
#include <mbedtls/base64.h>

namespace {

const unsigned char* asUnsigned(std::string_view bytes)
{
    return reinterpret_cast<const unsigned char*>(bytes.data());
}

unsigned char* asUnsigned(std::string& bytes)
{
    return reinterpret_cast<unsigned char*>(bytes.data());
}

} // namespace

std::string Base64::encode(std::string_view bytes)
{
    // For 5 bytes this gives 5 / 3 * 4 + 5 = 9, which is eight characters and the zero.
    std::string text(bytes.size() / 3 * 4 + 5, '\0'); // with space for the terminating zero of mbedtls
    size_t length = 0;
    mbedtls_base64_encode(asUnsigned(text), text.size(), &length, asUnsigned(bytes), bytes.size());
    text.resize(length);
    return text;
}

std::optional<std::string> Base64::decode(std::string_view text)
{
    const auto blanks = std::count_if(text.begin(), text.end(), [](char letter) { return letter <= ' '; });
    if ((text.size() - static_cast<size_t>(blanks)) % 4 != 0)
        return std::nullopt; // incomplete, which mbedtls would not report
    // Blanks only make this larger than needed.
    std::string bytes(text.size() / 4 * 3 + 3, '\0');
    size_t length = 0;
    if (mbedtls_base64_decode(asUnsigned(bytes), bytes.size(), &length, asUnsigned(text), text.size()) != 0)
        return std::nullopt;
    bytes.resize(length);
    return bytes;
}
