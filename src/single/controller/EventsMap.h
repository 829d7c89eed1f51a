#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "events/OpenAlertEvent.h"
#include "events/OpenPanelEvent.h"
#include "managers/PopUpManager.h"

#include <functional>
#include <map>
#include <string_view>
#include <vector>

/// Opens panels and alerts by their names, so that whoever wants one needs to know nothing else of it. Each registers
/// itself, beside its own code:
///
///     static const EventsMap::Route<LevelEndPanel> route{OpenPanelEvent::LEVEL_END_PANEL};
///
/// and perhaps an example of what it is opened with, for whoever only wants to look at it.
/// One that is not there yet opens as a plain panel that says its name.
class EventsMap : public Owner, public Current<EventsMap> {
public:
    explicit EventsMap(EventSender& dispatcher);

    /// All names, alerts first.
    static std::vector<std::string_view> names();
    static bool isBuilt(std::string_view name) { return entries().contains(name); }
    /// Opens the example of a panel or an alert; false when there is none of this name.
    bool open(std::string_view name);

    /// If it is open.
    static void close(EventType<OpenPanelEvent> type);

    template <class P>
    struct Route {
        template <class E>
        explicit Route(EventType<E> name, InitObject example = {})
        {
            entries()[name.name] = {[] { return Ref<Panel>(make<P>()); }, std::move(example)};
        }
    };

private:
    struct Entry {
        std::function<Ref<Panel>()> make;
        InitObject example;
    };

    EventSender& _dispatcher;

    static std::map<std::string_view, Entry>& entries();
    static Ref<Panel> makePanel(std::string_view name);
    static void openAlert(EventType<OpenAlertEvent> type, const OpenAlertEvent& event);
    static void openPanel(EventType<OpenPanelEvent> type, const OpenPanelEvent& event);
};
