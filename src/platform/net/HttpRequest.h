#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

/// What is asked of a server: a POST when it has a body, else a GET.
struct HttpRequest {
    using Fields = std::vector<std::pair<std::string, std::string>>;

    static HttpRequest get(std::string address) { return {std::move(address)}; }
    static HttpRequest post(std::string address, std::string body, std::string type = "application/octet-stream");
    static HttpRequest json(std::string address, std::string json);
    static HttpRequest form(std::string address, const Fields& fields);

    std::string address;
    std::optional<std::string> body = {};
    Fields headers = {};
    /// A packed answer is handed over as it came: whoever asks unpacks it beside the game.
    bool staysPacked = false;

    /// Hears how many bytes have come, and of how many: 0 if the server does not say.
    std::function<void(int64_t received, int64_t expected)> onProgress = {};
    /// Takes the bytes of a good answer as they arrive, such as music that already plays. The answer has none then.
    std::function<void(std::string&& bytes)> onPiece = {};

    /// Writes a text so that it can stand in an address: "a b" becomes "a%20b".
    static std::string encode(std::string_view text);
};
