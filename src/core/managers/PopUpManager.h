#pragma once

#include "base/Current.h"
#include "base/Static.h"
#include "display/Quad.h"
#include "ui/PanelOptions.h"

#include <string_view>
#include <vector>

class LayersManager;
class Panel;

/// Opens and closes panels and alerts. All modal panels share one background, which lies directly below the topmost of
/// them, darkens everything below it and blocks touches there.
class PopUpManager : public Owner, public Current<PopUpManager> {
public:
    /// Seconds for which a panel's opening or closing animation lasts, unless the panel has its own `durations`.
    static constexpr double TRANSITION_DURATION = 0.3;
    static constexpr Color BACKGROUND_SCREEN_COLOR = 0;
    inline static Static<double> BACKGROUND_SCREEN_ALPHA{0.5};
    inline static Static<std::string> PANEL_OPEN_SOUND;
    inline static Static<std::string> PANEL_CLOSE_SOUND;
    static constexpr double SOUND_VOLUME = 0; // 0 uses the sound's own volume

    static PanelTransition panelSlideBottom();
    static PanelTransition panelNoSlide() { return {.open = DisplayValues{.alpha = 0}}; }
    static PanelTransition panelFade()
    {
        return {.open = DisplayValues{.alpha = 0}, .close = DisplayValues{.alpha = 0}};
    }

    PopUpManager(LayersManager& layers, EventSender& dispatcher, int layer = 3, bool hasResize = true);
    ~PopUpManager();

    /// Opens a panel as soon as its content is ready: `createPanel(make<SettingsPanel>(), {.transition = …})`.
    template <class P>
    Ref<P> createPanel(Ref<P> panel, const PanelOptions& options)
    {
        addPanel(panel, options);
        return panel;
    }
    void openPanel(Panel& panel);
    /// Moves the panel to its position, by default the middle of the stage. `isFitted` shrinks it if it is too large.
    void positionPanel(Panel& panel, bool isFitted = true) const;
    /// With `remove`, the panel is disposed after its closing animation; otherwise it can be opened again.
    void closePanel(Panel* panel, bool remove = true);
    void removePanel(Panel& panel);
    void closeAllPanels();
    /// Discards the `onClose` callbacks of all panels, also of those that are closing, so that nothing follows them.
    void discardCloseCallbacks();
    /// The open modal panel of this class, or null. If there are several, the one that was opened first.
    template <class P>
    P* getPanel() const
    {
        for (const Ref<Panel>& panel : _panels)
            if (P* found = dynamic_cast<P*>(panel.get()))
                return found;
        return nullptr;
    }
    /// Like `getPanel`, but returns the panel that was opened last.
    template <class P>
    P* getTopPanel() const
    {
        for (size_t i = _panels.size(); i-- > 0;)
            if (P* found = dynamic_cast<P*>(_panels[i].get()))
                return found;
        return nullptr;
    }
    /// The open modal panel with this name, or null.
    Panel* getPanel(std::string_view name) const;
    int panelsNo() const { return static_cast<int>(_panels.size()); }
    /// Whether a panel is visible, modal or not. Includes panels that are opening or closing.
    bool isAnyPanelVisible() const { return !_visiblePanels.empty(); }
    /// How many panels and other callers need the modal background.
    int lockingPanelsNo() const { return static_cast<int>(_backgroundRequesters.size()); }

    /// Shows the modal background without a panel, until `removeBackgroundScreen` is called. `alpha` -1 stands for
    /// `BACKGROUND_SCREEN_ALPHA`.
    void addBackgroundScreen(double alpha = -1);
    void removeBackgroundScreen();
    /// Removes the background even if panels still need it.
    void removeBackgroundScreenForced();
    /// Call this when another panel may follow the one that is closing. If the background is fading out, the fade
    /// starts again, so that the display doesn't get bright between the two panels.
    void restartBackgroundFadeOut();
    /// Shows the background below a panel that is about to close, because a modal panel will follow it.
    void showBackgroundForNextPanel(const Panel& leaving);
    /// Makes the background invisible. It still blocks touches.
    void transparentBackgroundScreen() { setBackgroundScreenAlpha(0); }
    /// Changes the background's opacity with a short animation.
    void setBackgroundScreenAlpha(double alpha);
    void resizeBackgroundScreen();

    Container& displayRoot() const;

private:
    LayersManager& _layers;
    EventSender& _dispatcher;
    const int _panelLayerNo;
    std::vector<Ref<Panel>> _panels;
    std::vector<Panel*> _visiblePanels; // the topmost panel is the last one
    /// When the background moves to another depth, `_formerBackground` takes its old place and fades out there, while
    /// `_background` fades in at the new one.
    Ref<Quad> _background, _formerBackground;
    double _backgroundDarkness = 0;    // how much both backgrounds together darken what lies below them, from 0 to 1
    double _backgroundFadeInRatio = 1; // the part of `_backgroundDarkness` that `_background` has taken over
    bool _isLandscape = false;         // the orientation for which the panels were created
    double _lastOpenSoundTime = -1;    // in seconds; no closing sound is played directly after it
    /// The panels that need the background. A null stands for a call of `addBackgroundScreen`, which no panel made.
    std::vector<const DisplayObject*> _backgroundRequesters;

    void addPanel(const Ref<Panel>& panel, const PanelOptions& options);
    void playSound(const std::string& id);
    void playOpenSound(const std::string& id);
    void playCloseSound(const std::string& id);
    void registerPanel(Panel& panel);
    void unregisterPanel(Panel& panel);
    void onPanelCloseRequest(const struct PanelEvent& event);
    void onPanelOpened(Panel& panel);
    void onPanelClosed(Panel& panel, bool remove);
    void addBackgroundRequester(const DisplayObject* holder);
    void removeBackgroundRequester(const DisplayObject* holder);
    void fadeOutBackground();
    void moveBackgroundBelowTopPanel();
    void moveBackgroundToIndex(size_t place);
    void setBackgroundFadeInRatio(double share);
    void updateBackgroundAlpha();
    void onResize();
    void onBackKey();
};
