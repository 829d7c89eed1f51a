/*
 * Computes binary digests with the generic digest functions of mbedtls, and turns bytes into
 * hexadecimal text in a separate step.
 */
#include "codec/Hash.h"

#include <mbedtls/md.h>

namespace {

const unsigned char* asUnsigned(std::string_view bytes)
{
    return reinterpret_cast<const unsigned char*>(bytes.data());
}

} // namespace

std::string Hash::md5(std::string_view bytes)
{
    // Has room for the longest digest of mbedtls; MD5 fills 16 bytes of it, SHA-256 32.
    unsigned char hash[MBEDTLS_MD_MAX_SIZE];
    const auto* kind = mbedtls_md_info_from_type(MBEDTLS_MD_MD5);
    mbedtls_md(kind, asUnsigned(bytes), bytes.size(), hash);
    // The length is passed explicitly because a digest may contain zero bytes.
    return {reinterpret_cast<char*>(hash), mbedtls_md_get_size(kind)};
}

std::string Hash::hmacSha256(std::string_view key, std::string_view bytes)
{
    unsigned char hash[MBEDTLS_MD_MAX_SIZE];
    const auto* kind = mbedtls_md_info_from_type(MBEDTLS_MD_SHA256);
    mbedtls_md_hmac(kind, asUnsigned(key), key.size(), asUnsigned(bytes), bytes.size(), hash);
    return {reinterpret_cast<char*>(hash), mbedtls_md_get_size(kind)};
}

std::string Hash::hex(std::string_view bytes)
{
    constexpr std::string_view HEX_DIGITS = "0123456789abcdef";
    std::string text;
    text.reserve(2 * bytes.size());
    // `unsigned char` keeps the index `byte >> 4` between 0 and 15.
    for (const unsigned char byte : bytes)
        (text += HEX_DIGITS[byte >> 4]) += HEX_DIGITS[byte & 15];
    return text;
}
