#pragma once

#include "display/Container.h"
#include "text/TextField.h"

#include <string>

/// The box with the benefits of the subscription and a badge that tells how long they last. Both panels of the
/// subscription have one, at places of their own. With no benefit there is no box.
class DealSubBenefits : public Container {
public:
    /// The layout is the panel's.
    DealSubBenefits(const std::string& layout, const std::string& heading);

    bool isEmpty() const { return !_txtDays; }
    /// That the panel needs less than its layout says.
    double spareHeight() const { return _spareHeight; }
    void showTime(const std::string& number, const std::string& unit) const;

private:
    double _spareHeight = 0;
    Ref<TextField> _txtDays, _txtDaysLabel;
};
