#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "display/Container.h"

#include <memory>
#include <vector>

struct TouchEvent;

/// Lets a picture follow the mouse pointer while the pointer is over a certain object. Does nothing for fingers.
class CustomCursor : public Current<CustomCursor> {
public:
    explicit CustomCursor(Container& cursorsLayer) : _layer(cursorsLayer) {}

    void setCustomCursor(DisplayObject& target, Ref<DisplayObject> cursor, Point offset = {}, bool hidePointer = false);
    void removeCustomCursor(const DisplayObject& target);

private:
    struct Entry : Owner {
        Weak<DisplayObject> target;
        Ref<DisplayObject> cursor;
        Point offset;
        bool hidePointer;
    };
    Container& _layer;
    std::vector<std::unique_ptr<Entry>> _entries;

    void onTouch(const Entry& entry, const TouchEvent& event) const;
    static void hide(const Entry& entry);
};
