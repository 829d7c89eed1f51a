/*
 * Keeps callbacks in one list for each pair of type and tag, and calls them in the order in which
 * they were added. Removing only marks a listener; `removeEnded` takes it out of its list when no
 * event of that list is being sent. So callbacks may add or remove listeners, send the same event
 * again or destroy the sender during `call`.
 */
#include "event/EventSender.h"

#include "base/Owner.h"

#include <algorithm>

struct EventSender::Listener {
    Lifetime owner;
    Method method;
    Callback callback;
    bool isRemoved = false;

    bool isActive() const { return !isRemoved && !owner.hasEnded(); }
};

/// All listeners of one event type. The list is not cleaned up while an event of this type is being sent.
struct EventSender::ListenerList {
    std::string type;
    const void* tag;
    std::vector<std::shared_ptr<Listener>> listeners;
    // A counter, since a callback may send the same event again: the list is only cleaned up when
    // the outermost `call` is done.
    int sendDepth = 0;

    void removeEnded()
    {
        const auto isThere = [](const auto& listener) { return listener->isActive(); };
        if (sendDepth != 0 || std::ranges::all_of(listeners, isThere))
            return;
        // Stable, so that the remaining listeners keep their order.
        const auto gone = std::stable_partition(listeners.begin(), listeners.end(), isThere);
        const std::vector rest(std::make_move_iterator(gone), std::make_move_iterator(listeners.end()));
        // The removed listeners are destroyed afterwards, with `rest`, since that may add and remove other listeners.
        listeners.erase(gone, listeners.end());
    }
};

struct EventSender::ListenerLists {
    // Pointers, so that a list stays in place when a callback adds a new type while `call` still
    // uses it. Emptied lists are kept.
    std::vector<std::unique_ptr<ListenerList>> all;
};

EventSender::~EventSender()
{
    if (!_listenerLists)
        return;
    for (const auto& line : _listenerLists->all) // if an event is being sent, the remaining listeners are not called
        for (const auto& listener : line->listeners)
            listener->isRemoved = true;
}

EventSender::ListenerList* EventSender::find(std::string_view type, const void* tag) const
{
    if (!_listenerLists)
        return nullptr;
    for (const auto& line : _listenerLists->all)
        if (line->tag == tag && line->type == type)
            return line.get();
    return nullptr;
}

void EventSender::add(std::string_view type, const void* tag, const Owner& owner, Method method, Callback answer)
{
    Lifetime life = owner.lifetime();
    if (life.hasEnded())
        return;
    ListenerList* line = find(type, tag);
    if (!line) {
        if (!_listenerLists)
            _listenerLists = std::make_shared<ListenerLists>();
        line = _listenerLists->all.emplace_back(new ListenerList{std::string(type), tag, {}}).get();
    }
    line->removeEnded();
    // Adding the same method of the same owner twice has no effect, and the first callback stays.
    // A listener that was removed during sending doesn't count, so it can be added again at the
    // end.
    for (const auto& listener : line->listeners)
        if (listener->isActive() && listener->owner == life && listener->method == method)
            return;
    line->listeners.push_back(std::make_shared<Listener>(Listener{std::move(life), method, std::move(answer)}));
}

void EventSender::remove(std::string_view type, const void* tag, const Owner& owner, Method method)
{
    ListenerList* line = find(type, tag);
    if (!line)
        return;
    // The mark works at once: a listener that is removed during sending and has not had its turn
    // is skipped.
    for (const auto& listener : line->listeners)
        if (listener->owner == owner.lifetime() && listener->method == method)
            listener->isRemoved = true;
    line->removeEnded();
}

void EventSender::removeListeners(const Owner& owner)
{
    if (!_listenerLists)
        return;
    for (const auto& line : _listenerLists->all) {
        for (const auto& listener : line->listeners)
            if (listener->owner == owner.lifetime())
                listener->isRemoved = true;
        line->removeEnded();
    }
}

void EventSender::removeListenersOfType(std::string_view type, const void* tag)
{
    ListenerList* line = find(type, tag);
    if (!line)
        return;
    for (const auto& listener : line->listeners)
        listener->isRemoved = true;
    line->removeEnded();
}

bool EventSender::has(std::string_view type, const void* tag) const
{
    const ListenerList* line = find(type, tag);
    // The list may still hold listeners that are marked or whose owner has ended, so its size says
    // nothing.
    return line && std::ranges::any_of(line->listeners, [](const auto& listener) { return listener->isActive(); });
}

void EventSender::call(std::string_view type, const void* tag, const void* event)
{
    ListenerList* line = find(type, tag);
    if (!line)
        return;
    const std::shared_ptr<ListenerLists> kept = _listenerLists; // in case a listener destroys this sender
    // Listeners that are added during this event are first called by the next one. The list can't
    // shrink meanwhile, because `sendDepth` isn't 0, so the indices stay valid.
    const size_t count = line->listeners.size();
    ++line->sendDepth;
    for (size_t i = 0; i < count; ++i) {
        // A copy of the pointer, since a callback that adds a listener may make the vector move
        // its elements.
        const std::shared_ptr<Listener> listener = line->listeners[i];
        if (listener->isActive())
            listener->callback(event);
    }
    --line->sendDepth;
    // Uses only the list, which `kept` holds, and no member of the sender, which may be gone by
    // now.
    line->removeEnded();
}
