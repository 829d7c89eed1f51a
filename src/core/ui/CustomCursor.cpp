/*
 * Lets a display object follow the pointer while it hovers over a target, and can hide the
 * system's pointer meanwhile. Each target has one entry, which its touch listener uses to show or
 * hide the cursor.
 */
#include "ui/CustomCursor.h"

#include "native/DeviceSettings.h"
#include "touch/Touch.h"

void CustomCursor::setCustomCursor(DisplayObject& target, Ref<DisplayObject> cursor, Point offset, bool hidePointer)
{
    removeCustomCursor(target);
    // Otherwise the cursor, lying below the pointer, could take the hovering away from the target.
    cursor->setTouchable(false);
    // Allocated separately, because the listener keeps a reference to the entry, which has to stay
    // valid when others are added or erased.
    Entry& entry = *_entries.emplace_back(std::make_unique<Entry>());
    entry.target = &target;
    entry.cursor = std::move(cursor);
    entry.offset = offset;
    entry.hidePointer = hidePointer;
    target.addListener<TouchEvent>(TouchEvent::TOUCH, entry,
                                   [this, &entry](const TouchEvent& event) { onTouch(entry, event); });
}

void CustomCursor::removeCustomCursor(const DisplayObject& target)
{
    std::erase_if(_entries, [&target](const auto& entry) {
        const bool isGone = !entry->target || entry->target.get() == &target;
        // Hidden before it is erased; otherwise the cursor would stay on the layer.
        if (isGone)
            hide(*entry);
        return isGone;
    });
}

void CustomCursor::onTouch(const Entry& entry, const TouchEvent& event) const
{
    const Touch* touch = event.findTouch(*entry.target.get(), Touch::Phase::HOVER);
    if (!touch)
        return hide(entry);
    _layer.addChild(entry.cursor);
    entry.cursor->setPosition(touch->positionIn(_layer) + entry.offset);
    if (entry.hidePointer)
        DeviceSettings::current().showPointer(false);
}

void CustomCursor::hide(const Entry& entry)
{
    entry.cursor->removeFromParent();
    if (entry.hidePointer)
        DeviceSettings::current().showPointer(true);
}
