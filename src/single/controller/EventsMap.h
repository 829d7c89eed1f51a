#pragma once

#include "base/Current.h"
#include "events/OpenAlertEvent.h"
#include "events/OpenPanelEvent.h"
#include "managers/PopUpManager.h"

#include <functional>
#include <map>
#include <string_view>
#include <vector>

/// Opens panels and alerts by their names, so that whoever wants one needs to know nothing else of it. Each registers
/// itself, beside its own code, with examples for whoever only wants to look at it:
///
///     static const EventsMap::Route<LevelEndPanel> route{OpenPanelEvent::LEVEL_END_PANEL,
///                                                        {{"won", {.levelNo = 7, .completed = true}}, {"lost", {7}}}};
///
/// A panel names the record that it is opened with as its `Init`. One that is not there yet opens as a plain panel that
/// says its name.
class EventsMap : public Owner, public Current<EventsMap> {
public:
    explicit EventsMap(EventSender& dispatcher);

    /// All names, alerts first.
    static std::vector<std::string_view> names();
    static bool isBuilt(std::string_view name);
    struct State {
        std::string name;
        double seconds; // until it is worth a look
    };
    /// The states of which a panel has an example; one without a name if it has none of its own.
    static std::vector<State> examples(std::string_view name);
    /// Opens an example of a panel or an alert, the first one if not told; false when there is none of this name.
    bool open(std::string_view name, std::string_view example = "");

    /// For whoever looks after it by himself.
    static Ref<Panel> makePanel(std::string_view name);
    static bool isOpen(std::string_view name) { return PopUpManager::current().getPanel(name); }
    /// If it is open.
    static void close(std::string_view name);

    template <class Init>
    struct Example {
        std::string name;
        Init initObj = {};
        std::function<void()> prepare = {}; // brings the game into a state in which it is worth a look
        std::function<void()> goOn = {};    // what happens once it is open
        double seconds = 1.5;               // until it is worth a look
    };

    template <class P>
    struct Route {
        using Init = typename P::Init;

        template <template <class> class Open>
        explicit Route(EventType<Open<Init>> type, std::vector<Example<Init>> examples = {{""}})
        {
            add(type.name, [] { return Ref<Panel>(make<P>()); });
            for (const Example<Init>& example : examples)
                addExample(type.name, {example.name, example.seconds}, [type, example](EventSender& dispatcher) {
                    if (example.prepare)
                        example.prepare();
                    dispatcher.send(type, {.initObj = example.initObj});
                    if (example.goOn)
                        example.goOn();
                });
        }
    };

private:
    struct Entry;

    EventSender& _dispatcher;

    static std::map<std::string_view, Entry>& entries();
    static void add(std::string_view name, std::function<Ref<Panel>()> make);
    static void addExample(std::string_view name, const State& state, std::function<void(EventSender&)> open);
};
