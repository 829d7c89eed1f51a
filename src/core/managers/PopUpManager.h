#pragma once

#include "base/Current.h"
#include "base/Static.h"
#include "display/Quad.h"
#include "ui/PanelOptions.h"

#include <string_view>
#include <vector>

class LayersManager;
class Panel;

/// Opens, stacks and closes panels and alerts. Modal ones share one dark background, which lies right below the
/// topmost of them.
class PopUpManager : public Owner, public Current<PopUpManager> {
public:
    static constexpr double TRANSITION_DURATION = 0.3;
    static constexpr Color BACKGROUND_SCREEN_COLOR = 0;
    inline static Static<double> BACKGROUND_SCREEN_ALPHA{0.5};
    inline static Static<std::string> PANEL_OPEN_SOUND;
    inline static Static<std::string> PANEL_CLOSE_SOUND;
    static constexpr double SOUND_VOLUME = 0; // 0: the sound's own

    // Ways to come.
    static PanelTransition panelSlideBottom();
    static PanelTransition panelNoSlide() { return {.open = DisplayValues{.alpha = 0}}; }
    static PanelTransition panelFade()
    {
        return {.open = DisplayValues{.alpha = 0}, .close = DisplayValues{.alpha = 0}};
    }

    PopUpManager(LayersManager& layers, EventSender& dispatcher, int layer = 3, bool hasResize = true);
    ~PopUpManager();

    /// `createPanel(make<SettingsPanel>(), {.transition = …})`
    template <class P>
    Ref<P> createPanel(Ref<P> panel, const PanelOptions& options)
    {
        addPanel(panel, options);
        return panel;
    }
    void openPanel(Panel& panel);
    /// In the middle, smaller when the stage is; or where its offsets say.
    void place(Panel& panel, bool isFitted = true) const;
    /// With `remove` it is disposed once it has gone; else it can be opened again.
    void closePanel(Panel* panel, bool remove = true);
    void removePanel(Panel& panel);
    void closeAllPanels();
    /// What was to come after those that are just closing does not.
    void forgetWhatFollows();
    /// The first open modal panel of this class, or none.
    template <class P>
    P* getPanel() const
    {
        for (const Ref<Panel>& panel : _panels)
            if (P* found = dynamic_cast<P*>(panel.get()))
                return found;
        return nullptr;
    }
    /// The one that was opened last.
    template <class P>
    P* getTopPanel() const
    {
        for (size_t i = _panels.size(); i-- > 0;)
            if (P* found = dynamic_cast<P*>(_panels[i].get()))
                return found;
        return nullptr;
    }
    /// The open modal panel with this name, or none.
    Panel* getPanel(std::string_view name) const;
    int panelsNo() const { return static_cast<int>(_panels.size()); }
    /// Modal or not, also one that comes or goes.
    bool isAnyPanelSeen() const { return !_seen.empty(); }
    int lockingPanelsNo() const { return static_cast<int>(_holders.size()); }

    /// Takes a hold on the background; alpha -1 is the usual one.
    void addBackgroundScreen(double alpha = -1);
    void removeBackgroundScreen();
    /// Also when somebody still holds it.
    void removeBackgroundScreenForced();
    /// If it is about to go, with all panels, it takes a moment longer: another one may follow.
    void keepBackgroundScreen();
    /// It comes below one that is about to go, for the panel to which that leads.
    void prepareBackgroundScreen(const Panel& leaving);
    /// It is not seen any more, but still keeps touches from what lies below.
    void transparentBackgroundScreen() { setBackgroundScreenAlpha(0); }
    /// It comes to that in a moment, from whatever it is.
    void setBackgroundScreenAlpha(double alpha);
    void resizeBackgroundScreen();

    Container& displayRoot() const;

private:
    LayersManager& _layers;
    EventSender& _dispatcher;
    const int _layer;
    std::vector<Ref<Panel>> _panels;
    std::vector<Panel*> _seen;                  // the topmost last
    Ref<Quad> _background, _formerBackground;   // the latter goes where it lay until just now
    double _darkness = 0;                       // of what lies below both
    double _share = 1;                          // of the one, in that
    bool _isLandscape = false;                  // as the panels were built
    double _heardOpening = -1;                  // when a panel was last heard to come
    std::vector<const DisplayObject*> _holders; // of the background: panels, and null for others

    void addPanel(const Ref<Panel>& panel, const PanelOptions& options);
    void playSound(const std::string& id);
    void soundOpening(const std::string& id);
    void soundClosing(const std::string& id);
    void track(Panel& panel);
    void letGo(Panel& panel);
    void onPanelClose(const struct PanelEvent& event);
    void onOpened(Panel& panel);
    void onClosed(Panel& panel, bool remove);
    void holdBackground(const DisplayObject* holder);
    void releaseBackground(const DisplayObject* holder);
    void brighten();
    void sinkBackground();
    void moveBackground(size_t place);
    void spreadBackground(double share);
    void showBackground();
    void onResize();
    void onBackKey();
};
