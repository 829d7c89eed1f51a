#pragma once

#include "base/Current.h"
#include "base/Ref.h"

#include <vector>

/// Keeps disposed views in memory until the end of the frame, since a view may be disposed while one of its own
/// functions is still running, for example by a listener of its event.
class DisposedViews : public Current<DisposedViews> {
public:
    ~DisposedViews() { release(); }

    void keep(RefCounted& view) { _views.emplace_back(&view); }
    void release()
    {
        while (!_views.empty()) // a view's destructor may dispose others
            std::exchange(_views, {});
    }

private:
    std::vector<Ref<RefCounted>> _views;
};
