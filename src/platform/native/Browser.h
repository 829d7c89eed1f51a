#pragma once

#include "base/Current.h"

#include <string>

/// Opens web pages, e-mails and store pages outside of the game.
class Browser : public Current<Browser> {
public:
    virtual ~Browser() = default;

    /// Returns false if `isAllowed` is false or if the device has no program for the address.
    bool open(const std::string& address) { return isAllowed(address) && show(address); }

    /// Allows web pages (http, https), e-mails (mailto) and store pages (market, itms-apps).
    static bool isAllowed(const std::string& address);

protected:
    virtual bool show(const std::string& address) = 0;
};
