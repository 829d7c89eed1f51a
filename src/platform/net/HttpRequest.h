#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

/// An HTTP request: a POST if it has a body, otherwise a GET.
struct HttpRequest {
    using Fields = std::vector<std::pair<std::string, std::string>>;

    static HttpRequest get(std::string address) { return {std::move(address)}; }
    static HttpRequest post(std::string address, std::string body, std::string type = "application/octet-stream");
    static HttpRequest json(std::string address, std::string json);
    static HttpRequest form(std::string address, const Fields& fields);

    std::string address;
    std::optional<std::string> body = {};
    Fields headers = {};
    /// The response is not decompressed, so that the caller can do that on another thread.
    bool keepsResponseCompressed = false;

    /// Called during the download. `expected` is 0 if the server does not announce a length.
    std::function<void(int64_t received, int64_t expected)> onProgress = {};
    /// Called with each part of a successful response, for example to play music during its download.
    /// `HttpResponse::body` stays empty then.
    std::function<void(std::string&& bytes)> onData = {};

    /// Encodes a text for an address: "a b" becomes "a%20b".
    static std::string urlEncode(std::string_view text);
};
