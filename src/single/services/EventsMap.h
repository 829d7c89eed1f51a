#pragma once

#include "base/Current.h"
#include "events/OpenAlertEvent.h"
#include "events/OpenPanelEvent.h"
#include "managers/PopUpManager.h"

#include <functional>
#include <map>
#include <string_view>
#include <vector>

/// The opening animation and layer of a panel that differs from the default.
struct PanelPresentation {
    PanelTransition (*transition)() = PopUpManager::panelSlideBottom;
    bool isAboveCurtain = false; // covers even the loading curtain
};

/// Opens panels and alerts by name, so that callers do not need to include their classes. Each panel is registered
/// once, next to its own code, together with examples that tests and previews can open:
///
///     static const EventsMap::Route<LevelEndPanel> route{OpenPanelEvent::LEVEL_END_PANEL,
///                                                        {{"won", {.levelNo = 7, .completed = true}}, {"lost", {7}}}};
///
/// A panel declares the type of its parameters as `Init`.
class EventsMap : public Owner, public Current<EventsMap> {
public:
    explicit EventsMap(EventSender& dispatcher);

    static std::vector<std::string_view> panelNames();
    struct ExampleInfo {
        std::string name;
        double screenshotDelay; // seconds until the animations have ended and a screenshot can be taken
    };
    /// The examples of a panel. A panel without special examples has one with an empty name.
    static std::vector<ExampleInfo> panelExamples(std::string_view name);
    /// Opens an example of a panel or an alert, by default its first one. Returns false if it does not exist.
    bool open(std::string_view name, std::string_view example = "");

    static Ref<Panel> makePanel(std::string_view name);
    static bool isPanelOpen(std::string_view name) { return PopUpManager::current().getPanel(name); }
    /// Does nothing if the panel is not open.
    static void close(std::string_view name);

    template <class Init>
    struct Example {
        std::string name;
        Init initObj = {};
        std::function<void()> beforeOpen = {}; // gives the player what the panel shows, such as items or a live event
        std::function<void()> afterOpen = {};  // brings the open panel into the state of the example
        double screenshotDelay = 1.5;          // seconds until the panel has reached the state of the example
    };

    template <class P>
    struct Route {
        using Init = typename P::Init;

        template <template <class> class Open>
        explicit Route(EventType<Open<Init>> type, std::vector<Example<Init>> examples = {{""}},
                       PanelPresentation way = {})
        {
            Entry& entry = entries()[type.name];
            entry.make = [] { return Ref<Panel>(make<P>()); };
            entry.listenForOpening = [type, way](EventSender& dispatcher, const Owner& owner) {
                dispatcher.addListener<Open<Init>>(
                    type, owner, [type, way](const Open<Init>& event) { show(type.name, way, optionsOf(event)); });
            };
            for (const Example<Init>& example : examples)
                entry.examples.push_back(
                    {{example.name, example.screenshotDelay}, [type, example](EventSender& dispatcher) {
                         if (example.beforeOpen)
                             example.beforeOpen();
                         dispatcher.send(type, {.initObj = example.initObj});
                         if (example.afterOpen)
                             example.afterOpen();
                     }});
        }
    };

private:
    struct Entry {
        struct OpenableExample {
            ExampleInfo state;
            std::function<void(EventSender&)> open;
        };
        std::function<Ref<Panel>()> make;
        std::function<void(EventSender&, const Owner&)> listenForOpening;
        std::vector<OpenableExample> examples;
    };

    EventSender& _dispatcher;

    static std::map<std::string_view, Entry>& entries();
    static void show(std::string_view name, const PanelPresentation& way, PanelOptions options);

    template <class Event>
    static PanelOptions optionsOf(const Event& event)
    {
        PanelOptions options{.initObj = event.initObj,
                             .offsets = event.offset,
                             .centerOnScreen = event.centerOnScreen,
                             .fitToScreen = event.fitToScreen};
        if constexpr (requires { event.lockBackground; }) { // alerts lack it: they always block what lies behind them
            options.lockBackground = event.lockBackground;
            options.durations = event.durations;
        }
        return options;
    }
};
