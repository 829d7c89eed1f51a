#pragma once

#include "base/Current.h"

#include <string>

/// Leaves the game for a page, a store or a letter.
class Browser : public Current<Browser> {
public:
    virtual ~Browser() = default;

    /// False if the address is none of those that `isAllowed` names, or the device has nothing to open it with.
    bool open(const std::string& address) { return isAllowed(address) && show(address); }

    /// Pages (http, https), letters (mailto) and the devices' stores (market, itms-apps).
    static bool isAllowed(const std::string& address);

protected:
    virtual bool show(const std::string& address) = 0;
};
