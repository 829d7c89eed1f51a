#pragma once

#include "base/Current.h"
#include "base/Ref.h"

#include <vector>

/// Keeps every view that was disposed in memory until the turn of the main loop ends, so that a view may close itself,
/// or tell somebody who does, and go on with its next line.
class Disposed : public Current<Disposed> {
public:
    ~Disposed() { forget(); }

    void keep(Counted& view) { _views.emplace_back(&view); }
    void forget()
    {
        while (!_views.empty()) // what goes may dispose others
            std::exchange(_views, {});
    }

private:
    std::vector<Ref<Counted>> _views;
};
