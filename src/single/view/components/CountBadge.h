#pragma once

#include "display/Container.h"
#include "display/NineSlice.h"
#include "text/TextField.h"
#include "utils/TextStyle.h"

#include <string>

/// A number on a circle, which gets wider to the left for longer numbers.
class CountBadge : public Container {
public:
    explicit CountBadge(const std::string& picture);

    void setNumber(int number);
    /// Sets the positions of the circle and the number for a number that fits the circle.
    void setLayout(Point circle, const TextStyle& number);

protected:
    double circleWidth() const;

private:
    const Ref<NineSlice> _circle;
    const Ref<TextField> _txtNumber;
    Point _circlePosition;
    TextStyle _numberStyle;

    void updateLayout();
};
