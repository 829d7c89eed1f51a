#pragma once

#include "display/Container.h"
#include "text/TextField.h"

#include <string>

/// A box that lists the benefits of the subscription and how long they last. Used by both panels of the subscription.
/// If there are no benefits, it is empty.
class DealSubBenefits : public Container {
public:
    /// `layout` is the layout of the panel, which contains the positions.
    DealSubBenefits(const std::string& layout, const std::string& heading);

    bool isEmpty() const { return !_txtDays; }
    /// The height that the panel can save because there are fewer benefits than its layout has space for.
    double heightOfMissingBenefits() const { return _heightOfMissingBenefits; }
    void showTimeLeft(const std::string& number, const std::string& unit) const;

private:
    double _heightOfMissingBenefits = 0;
    Ref<TextField> _txtDays, _txtDaysLabel;
};
