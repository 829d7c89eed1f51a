#pragma once

#include <string>

struct HttpResponse {
    /// The HTTP status; 0 if there was no response.
    int status = 0;
    std::string body;
    /// Why the request failed: a status from 300 on, a lost connection, a timeout. Empty if it succeeded.
    std::string error;

    bool isSuccess() const { return error.empty(); }
};
