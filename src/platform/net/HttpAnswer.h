#pragma once

#include <string>

/// The one outcome of a request.
struct HttpAnswer {
    /// What the server said, 0 if it said nothing.
    int status = 0;
    std::string body;
    /// Why this is no good answer: a status of 300 and above, a broken connection, silence. Empty if all went well.
    std::string error;

    bool isGood() const { return error.empty(); }
};
