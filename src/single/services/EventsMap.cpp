/*
 * Keeps a registry of panels by name and opens them in answer to events. The constructor makes
 * each registered entry listen on the dispatcher; such an event leads to `show`, which builds the
 * panel with `makePanel` and hands it to `PopUpManager`. `open` takes the same path by running an
 * example that sends the event.
 */
#include "services/EventsMap.h"

#include "display/Stage.h"
#include "services/Context.h"
#include "ui/Panel.h"

#include <algorithm>
#include <stdexcept>

// The map is created on first use, so static `Route` objects in other files can register before
// `main` in whatever order they are initialized. The keys are views, so the names must outlive the
// map.
std::map<std::string_view, EventsMap::Entry>& EventsMap::entries()
{
    static std::map<std::string_view, Entry> all;
    return all;
}

EventsMap::EventsMap(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    // Entries registered after this loop get no listener.
    for (const auto& [name, entry] : entries())
        entry.listenForOpening(dispatcher, *this);
}

void EventsMap::show(std::string_view name, const PanelPresentation& way, PanelOptions options)
{
    options.transition = way.transition();
    if (way.isAboveCurtain)
        options.holder = &Context::stage();
    PopUpManager::current().createPanel(makePanel(name), options);
}

std::vector<std::string_view> EventsMap::panelNames()
{
    std::vector<std::string_view> all;
    for (const auto& [name, entry] : entries())
        all.push_back(name);
    return all;
}

std::vector<EventsMap::ExampleInfo> EventsMap::panelExamples(std::string_view name)
{
    std::vector<ExampleInfo> all;
    for (const Entry::OpenableExample& example : entries().at(name).examples)
        all.push_back(example.state);
    return all;
}

bool EventsMap::open(std::string_view name, std::string_view example)
{
    const auto entry = entries().find(name);
    if (entry == entries().end())
        return false;
    const auto isWanted = [example](const Entry::OpenableExample& each) {
        // An empty `example` matches the first entry.
        return example.empty() || each.state.name == example;
    };
    const auto shown = std::ranges::find_if(entry->second.examples, isWanted);
    if (shown == entry->second.examples.end())
        return false;
    shown->open(_dispatcher);
    return true;
}

Ref<Panel> EventsMap::makePanel(std::string_view name)
{
    // `at` throws `std::out_of_range` for an unregistered name, whereas `open` returns false.
    const Ref<Panel> panel = entries().at(name).make();
    panel->name = name;
    return panel;
}

void EventsMap::close(std::string_view name)
{
    PopUpManager& popUps = PopUpManager::current();
    if (Panel* panel = popUps.getPanel(name))
        popUps.closePanel(panel);
}
