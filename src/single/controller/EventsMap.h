#pragma once

#include "base/Current.h"
#include "events/OpenAlertEvent.h"
#include "events/OpenPanelEvent.h"
#include "managers/PopUpManager.h"

#include <functional>
#include <map>
#include <string_view>
#include <vector>

/// How a panel comes, if not like most.
struct PanelWay {
    PanelTransition (*transition)() = PopUpManager::panelSlideBottom;
    bool isAboveAll = false; // also above the loading curtain
};

/// Opens panels and alerts by their names, so that whoever wants one needs to know nothing else of it. Each is declared
/// once, beside its own code, with examples for whoever only wants to look at it:
///
///     static const EventsMap::Route<LevelEndPanel> route{OpenPanelEvent::LEVEL_END_PANEL,
///                                                        {{"won", {.levelNo = 7, .completed = true}}, {"lost", {7}}}};
///
/// A panel names the record that it is opened with as its `Init`.
class EventsMap : public Owner, public Current<EventsMap> {
public:
    explicit EventsMap(EventSender& dispatcher);

    static std::vector<std::string_view> names();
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
        explicit Route(EventType<Open<Init>> type, std::vector<Example<Init>> examples = {{""}}, PanelWay way = {})
        {
            Entry& entry = entries()[type.name];
            entry.make = [] { return Ref<Panel>(make<P>()); };
            entry.listen = [type, way](EventSender& dispatcher, const Owner& owner) {
                dispatcher.addListener<Open<Init>>(
                    type, owner, [type, way](const Open<Init>& event) { show(type.name, way, optionsOf(event)); });
            };
            for (const Example<Init>& example : examples)
                entry.examples.push_back({{example.name, example.seconds}, [type, example](EventSender& dispatcher) {
                                              if (example.prepare)
                                                  example.prepare();
                                              dispatcher.send(type, {.initObj = example.initObj});
                                              if (example.goOn)
                                                  example.goOn();
                                          }});
        }
    };

private:
    struct Entry {
        struct Shown {
            State state;
            std::function<void(EventSender&)> open;
        };
        std::function<Ref<Panel>()> make;
        std::function<void(EventSender&, const Owner&)> listen;
        std::vector<Shown> examples;
    };

    EventSender& _dispatcher;

    static std::map<std::string_view, Entry>& entries();
    static void show(std::string_view name, const PanelWay& way, PanelOptions options);

    template <class Event>
    static PanelOptions optionsOf(const Event& event)
    {
        PanelOptions options{.initObj = event.initObj,
                             .offsets = event.offset,
                             .centerOnScreen = event.centerOnScreen,
                             .fitToScreen = event.fitToScreen};
        if constexpr (requires { event.lockBackground; }) { // alerts always do
            options.lockBackground = event.lockBackground;
            options.durations = event.durations;
        }
        return options;
    }
};
