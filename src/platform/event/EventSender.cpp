#include "event/EventSender.h"

#include "base/Owner.h"

#include <algorithm>

struct EventSender::Listener {
    Lifetime owner;
    Method method;
    Answer answer;
    bool isRemoved = false;

    bool isThere() const { return !isRemoved && !owner.isOver(); }
};

/// All listeners of one event type. The list is not cleaned up while an event of this type is being sent.
struct EventSender::Line {
    std::string type;
    const void* tag;
    std::vector<std::shared_ptr<Listener>> listeners;
    int underWay = 0;

    void tidy()
    {
        const auto isThere = [](const auto& listener) { return listener->isThere(); };
        if (underWay != 0 || std::ranges::all_of(listeners, isThere))
            return;
        const auto gone = std::stable_partition(listeners.begin(), listeners.end(), isThere);
        const std::vector rest(std::make_move_iterator(gone), std::make_move_iterator(listeners.end()));
        listeners.erase(
            gone,
            listeners.end()); // `rest` destroys the removed ones afterwards, since that may add and remove listeners
    }
};

struct EventSender::Lines {
    std::vector<std::unique_ptr<Line>> all;
};

EventSender::~EventSender()
{
    if (!_lines)
        return;
    for (const auto& line : _lines->all) // if an event is being sent, the remaining listeners are not called
        for (const auto& listener : line->listeners)
            listener->isRemoved = true;
}

EventSender::Line* EventSender::find(std::string_view type, const void* tag) const
{
    if (!_lines)
        return nullptr;
    for (const auto& line : _lines->all)
        if (line->tag == tag && line->type == type)
            return line.get();
    return nullptr;
}

void EventSender::add(std::string_view type, const void* tag, const Owner& owner, Method method, Answer answer)
{
    Lifetime life = owner.lifetime();
    if (life.isOver())
        return;
    Line* line = find(type, tag);
    if (!line) {
        if (!_lines)
            _lines = std::make_shared<Lines>();
        line = _lines->all.emplace_back(new Line{std::string(type), tag, {}}).get();
    }
    line->tidy();
    for (const auto& listener : line->listeners)
        if (listener->isThere() && listener->owner == life && listener->method == method)
            return;
    line->listeners.push_back(std::make_shared<Listener>(Listener{std::move(life), method, std::move(answer)}));
}

void EventSender::remove(std::string_view type, const void* tag, const Owner& owner, Method method)
{
    Line* line = find(type, tag);
    if (!line)
        return;
    for (const auto& listener : line->listeners)
        if (listener->owner == owner.lifetime() && listener->method == method)
            listener->isRemoved = true;
    line->tidy();
}

void EventSender::removeListeners(const Owner& owner)
{
    if (!_lines)
        return;
    for (const auto& line : _lines->all) {
        for (const auto& listener : line->listeners)
            if (listener->owner == owner.lifetime())
                listener->isRemoved = true;
        line->tidy();
    }
}

void EventSender::removeAll(std::string_view type, const void* tag)
{
    Line* line = find(type, tag);
    if (!line)
        return;
    for (const auto& listener : line->listeners)
        listener->isRemoved = true;
    line->tidy();
}

bool EventSender::has(std::string_view type, const void* tag) const
{
    const Line* line = find(type, tag);
    return line && std::ranges::any_of(line->listeners, [](const auto& listener) { return listener->isThere(); });
}

void EventSender::call(std::string_view type, const void* tag, const void* event)
{
    Line* line = find(type, tag);
    if (!line)
        return;
    const std::shared_ptr<Lines> kept = _lines; // in case a listener destroys this sender
    const size_t count = line->listeners.size();
    ++line->underWay;
    for (size_t i = 0; i < count; ++i) {
        const std::shared_ptr<Listener> listener = line->listeners[i];
        if (listener->isThere())
            listener->answer(event);
    }
    --line->underWay;
    line->tidy();
}
