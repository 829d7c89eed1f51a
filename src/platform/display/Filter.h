#pragma once

#include "base/Ref.h"

#include <vector>

class DisplayObject;
class Painter;

/// Changes how a whole object looks. Several objects may share one.
class Filter : public Counted {
public:
    ~Filter() override;

protected:
    /// Shows the object; `isChanged` tells whether it shows something else than the last time.
    virtual void draw(Painter& painter, DisplayObject& object, bool isChanged) = 0;
    /// To be called when the filter gives another result than before.
    void redraw();
    /// The object no longer has this filter.
    virtual void forget(DisplayObject&) {}

private:
    friend class DisplayObject;
    friend class Painter;

    std::vector<DisplayObject*> _objects; // that it is on
};
