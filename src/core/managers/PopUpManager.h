#pragma once

#include "base/Current.h"
#include "base/Static.h"
#include "display/Quad.h"
#include "touch/Touch.h"
#include "tween/DisplayValues.h"
#include "tween/Tween.h"
#include "ui/ToolTip.h"
#include "vos/InitObject.h"

#include <map>
#include <memory>
#include <optional>
#include <vector>

class LayersManager;
class OAlert;
class Panel;

/// From where a panel comes and where it goes. A panel without a way out goes back the way it came.
struct PanelTransition {
    std::optional<DisplayValues> open = {};
    std::optional<DisplayValues> close = {};
};

/// Opens, stacks and closes panels and alerts. Modal ones share one dark background, which lies right below the topmost
/// of them. It also keeps the tooltips: a text or view that shows while a finger rests on something.
class PopUpManager : public Owner, public Current<PopUpManager> {
public:
    inline static Static<double> TRANSITION_DURATION{0.3};
    inline static Static<Color> BACKGROUND_SCREEN_COLOR{0};
    inline static Static<double> BACKGROUND_SCREEN_ALPHA{0.5};
    inline static Static<std::string> PANEL_OPEN_SOUND;
    inline static Static<std::string> PANEL_CLOSE_SOUND;
    inline static Static<double> SOUND_VOLUME{0}; // 0: the sound's own

    // Ways to come.
    static PanelTransition panelSlideBottom();
    static PanelTransition panelNoSlide() { return {.open = DisplayValues{.alpha = 0}}; }
    static PanelTransition panelFade()
    {
        return {.open = DisplayValues{.alpha = 0}, .close = DisplayValues{.alpha = 0}};
    }

    struct Options {
        PanelTransition transition = {};
        InitObject initObj = {};
        std::optional<Point> offsets = {};
        bool centerOnScreen = true;
        bool fitToScreen = true;
        bool lockBackground = true; // modal
        Container* parent = nullptr;
        bool autoOpen = true;                                // when its content is ready
        std::optional<std::vector<std::string>> sounds = {}; // opening, closing
        std::vector<double> durations = {};                  // opening, closing, in seconds
    };

    PopUpManager(LayersManager& layers, EventSender& dispatcher, int layer = 3, bool hasResize = true);
    ~PopUpManager();

    /// `createPanel(make<SettingsPanel>(), {.transition = …})`
    template <class P>
    Ref<P> createPanel(Ref<P> panel, const Options& options)
    {
        addPanel(panel, options);
        return panel;
    }
    void openPanel(Panel& panel);
    /// With `remove` it is disposed once it has gone; else it can be opened again.
    void closePanel(Panel* panel, bool remove = true);
    void removePanel(Panel& panel);
    void closeAllPanels();
    /// The first open modal panel of this class, or none.
    template <class P>
    P* getPanel() const
    {
        for (const Ref<Panel>& panel : _panels)
            if (P* found = dynamic_cast<P*>(panel.get()))
                return found;
        return nullptr;
    }
    /// The one with this name.
    Panel* getPanel(std::string_view name) const;
    int panelsNo() const { return static_cast<int>(_panels.size()); }
    int lockingPanelsNo() const { return _holders; }

    /// What every generic alert looks like.
    struct GenericAlert {
        Ref<Texture> supportTexture;
        std::optional<Rect> supportGrid;
        std::string supportLayout;
        TextStyle titleStyle, messageStyle, buttonLabelStyle;
        Ref<Texture> buttonTexture;
        std::string okButton, cancelButton, yesButton, noButton;
        double buttonsGap = 0;
        Point buttonsOffset;
    };
    inline static Static<std::optional<GenericAlert>> GENERIC_ALERT;
    /// The flags are those of `OAlert`, added up. It answers by an `AlertEvent`.
    Ref<OAlert> createAlert(const std::string& message, int buttonFlags, const std::string& title = "",
                            std::optional<Point> offsets = {});

    /// Takes a hold on the background; alpha -1 is the usual one.
    void addBackgroundScreen(double alpha = -1);
    void removeBackgroundScreen();
    void removeBackgroundScreenForced();
    /// Unseen, it still takes the touches.
    void transparentBackgroundScreen() { setBackgroundScreenAlpha(0); }
    void setBackgroundScreenAlpha(double alpha);
    void setBackgroundScreenVisible(bool isVisible);
    void resizeBackgroundScreen();

    Container& displayRoot() const;

    // Tooltips.

    struct TipOptions {
        std::string align = {}; // "alignRight-alignTop" if not told
        std::optional<Point> offset = {};
        Weak<Container> parent = {}; // the top layer if not told
        double showDelay = 0;        // seconds
    };
    /// A text, or what a function says each time that it shows.
    void assignToolTip(ToolTip::Text text, DisplayObject& target, const ToolTip::Look& look, const TipOptions& options);
    void assignToolTip(ToolTip::Text text, DisplayObject& target) { assignToolTip(std::move(text), target, {}, {}); }
    void assignCustomToolTip(Ref<DisplayObject> tooltip, DisplayObject& target, const TipOptions& options);
    DisplayObject* getToolTip(const DisplayObject& target) const;
    void clearToolTip(DisplayObject& target, bool remove = true);
    void closeAllToolTips();
    void positionToolTip(DisplayObject& tooltip, std::string_view align, Point place, Point offset) const;
    static void checkScreenBorders(DisplayObject& tooltip);

    /// False while a tooltip shows: the finger that reads it means no tap.
    static bool canDo() { return !_isTooltipStarted; }

private:
    struct Tip;

    LayersManager& _layers;
    EventSender& _dispatcher;
    const int _layer;
    std::vector<Ref<Panel>> _panels;
    Ref<Quad> _background;
    int _holders = 0;
    std::vector<std::unique_ptr<Tip>> _tips;
    int _tipTouch = 0; // the finger that reads
    inline static Static<bool> _isTooltipStarted{false};

    void addPanel(const Ref<Panel>& panel, const Options& options);
    void place(Panel& panel) const;
    void playSound(const std::string& id) const;
    void track(Panel& panel);
    void letGo(Panel& panel);
    void onPanelClose(const struct PanelEvent& event);
    void onOpened(Panel& panel);
    void onClosed(Panel& panel, bool remove);
    void sinkBackground();
    void onResize();

    Tip* findTip(const DisplayObject& target) const;
    void onTipTouch(Tip& tip, const TouchEvent& event);
    void showTip(Tip& tip, int finger);
    void hideTip(Tip& tip);
    void onStageTouch(const TouchEvent& event);
    void endTipLater();
};
