#pragma once

#include "display/Container.h"
#include "display/NineSlice.h"
#include "text/TextField.h"
#include "utils/TextStyle.h"

#include <string>

/// A number on a circle, which grows to the left with it.
class CountBadge : public Container {
public:
    explicit CountBadge(const std::string& picture);

    void setNumber(int number);
    /// Where both are as long as it is a circle.
    void place(Point circle, const TextStyle& number);

protected:
    double circleWidth() const;

private:
    const Ref<NineSlice> _circle;
    const Ref<TextField> _number;
    Point _place;
    TextStyle _style;

    void layOut();
};
