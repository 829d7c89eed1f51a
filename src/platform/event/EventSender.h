#pragma once

#include "base/Lifetime.h"
#include "base/Method.h"

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

class Owner;

/// The name of an event type. The struct `E` has the event's fields:
///
///     struct GameEvent {
///         static constexpr EventType<GameEvent> START_GAME{"startGame"};
///         int levelNo = 0;
///     };
template <class E>
struct EventType {
    std::string_view name;
};

/// Calls listeners in the order in which they were added. `send` returns after the last one. Listeners that are added
/// during an event don't get it, and removed ones don't get it either. A listener may remove listeners, destroy its
/// owner or the sender, and send further events.
class EventSender {
public:
    EventSender() = default;
    EventSender(const EventSender&) = delete;
    EventSender& operator=(const EventSender&) = delete;
    virtual ~EventSender();

    template <class E>
    void send(EventType<E> type, const E& event = {})
    {
        call(type.name, tag<E>(), &event);
    }

    template <class E>
    bool hasListener(EventType<E> type) const
    {
        return has(type.name, tag<E>());
    }

    /// Adding the same owner and method twice has no effect. Inside an owner, `listen(…)` is shorter.
    template <class E, class C>
    void addListener(EventType<E> type, C& owner, void (C::*method)(const E&))
    {
        add(type.name, tag<E>(), owner, Method(method),
            [&owner, method](const void* event) { (owner.*method)(*static_cast<const E*>(event)); });
    }
    template <class E, class C>
    void addListener(EventType<E> type, C& owner, void (C::*method)())
    {
        add(type.name, tag<E>(), owner, Method(method), [&owner, method](const void*) { (owner.*method)(); });
    }
    /// Each call adds another listener, since functions can't be compared. It is only removed when its owner is
    /// destroyed.
    template <class E>
    void addListener(EventType<E> type, const Owner& owner, std::function<void(const E&)> function)
    {
        add(type.name, tag<E>(), owner, Method(),
            [function = std::move(function)](const void* event) { function(*static_cast<const E*>(event)); });
    }

    template <class E, class Method_>
    void removeListener(EventType<E> type, const Owner& owner, Method_ method)
    {
        remove(type.name, tag<E>(), owner, Method(method));
    }
    void removeListeners(const Owner& owner);
    template <class E>
    void removeListeners(EventType<E> type)
    {
        removeListenersOfType(type.name, tag<E>());
    }

private:
    using Callback = std::function<void(const void* event)>;
    struct Listener;
    struct ListenerList;
    struct ListenerLists;

    std::shared_ptr<ListenerLists> _listenerLists;

    template <class E>
    static const void* tag()
    {
        static char typeMarker;
        return &typeMarker;
    }
    ListenerList* find(std::string_view type, const void* tag) const;
    void add(std::string_view type, const void* tag, const Owner& owner, Method method, Callback answer);
    void remove(std::string_view type, const void* tag, const Owner& owner, Method method);
    void removeListenersOfType(std::string_view type, const void* tag);
    bool has(std::string_view type, const void* tag) const;
    void call(std::string_view type, const void* tag, const void* event);
};
