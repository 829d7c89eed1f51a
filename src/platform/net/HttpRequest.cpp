/*
 * Builds POST requests: JSON and forms both pass through `post`, which adds the content type.
 * Their body makes `Http` treat them as server calls, with a limit on the total time.
 */
#include "net/HttpRequest.h"

HttpRequest HttpRequest::post(std::string address, std::string body, std::string type)
{
    return {std::move(address), std::move(body), {{"Content-Type", std::move(type)}}};
}

HttpRequest HttpRequest::json(std::string address, std::string json)
{
    return post(std::move(address), std::move(json), "application/json");
}

HttpRequest HttpRequest::form(std::string address, const Fields& fields)
{
    std::string body;
    // Separators are added after the encoding, so an "&" within a value becomes "%26" and cannot
    // split the field.
    for (const auto& [name, value] : fields)
        body += (body.empty() ? "" : "&") + urlEncode(name) + "=" + urlEncode(value);
    return post(std::move(address), std::move(body), "application/x-www-form-urlencoded");
}

std::string HttpRequest::urlEncode(std::string_view text)
{
    constexpr std::string_view UNESCAPED_CHARACTERS =
        "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-._~";
    constexpr std::string_view DIGITS = "0123456789ABCDEF";
    std::string encoded;
    for (const char character : text) {
        // A plain char may be negative, and shifting it would give a wrong index into the digits.
        const auto byte = static_cast<unsigned char>(character);
        if (UNESCAPED_CHARACTERS.find(character) != UNESCAPED_CHARACTERS.npos)
            encoded += character;
        else
            encoded += {'%', DIGITS[byte >> 4], DIGITS[byte & 15]};
    }
    return encoded;
}
