#pragma once

#include "base/Current.h"
#include "base/Static.h"
#include "touch/Touch.h"
#include "ui/ToolTip.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

class LayersManager;

/// Keeps the tooltips: a text or view that shows while a finger rests on something, and for a moment after a tap on a
/// button, or whatever else, that is off.
class ToolTipManager : public Owner, public Current<ToolTipManager> {
public:
    explicit ToolTipManager(LayersManager& layers);
    ~ToolTipManager() override;

    struct Options {
        std::string align = {}; // "alignRight-alignTop" if not told
        std::optional<Point> offset = {};
        Weak<Container> parent = {}; // the top layer if not told
        double showDelay = ToolTip::TOOLTIP_DELAY;
        bool isForTaps = false; // also where there is no button
    };
    /// A text, or what a function says each time that it shows.
    void assignToolTip(ToolTip::Text text, DisplayObject& target, const ToolTip::Look& look, const Options& options);
    void assignToolTip(ToolTip::Text text, DisplayObject& target) { assignToolTip(std::move(text), target, {}, {}); }
    void assignCustomToolTip(Ref<DisplayObject> tooltip, DisplayObject& target, const Options& options);
    DisplayObject* getToolTip(const DisplayObject& target) const;
    void clearToolTip(DisplayObject& target, bool remove = true);
    void closeAllToolTips();

    /// Beside a place of the stage.
    void positionToolTip(DisplayObject& tooltip, std::string_view align, Point place, Point offset) const;
    static void checkScreenBorders(DisplayObject& tooltip);

    /// False while a tooltip can be seen: the finger that reads it means no tap.
    static bool canDo() { return !_isTooltipStarted; }

private:
    struct Tip;

    LayersManager& _layers;
    std::vector<std::unique_ptr<Tip>> _tips;
    int _reader = 0; // the finger that reads
    inline static Static<bool> _isTooltipStarted{false};

    Container& topLayer() const;
    Container& parentOf(const Tip& tip) const;
    Tip* findTip(const DisplayObject& target) const;
    void onTouch(Tip& tip, const TouchEvent& event);
    void show(Tip& tip, int finger);
    void answer(Tip& tip, Point place);
    void appear(Tip& tip);
    void placeAt(Tip& tip, Point place) const;
    void hide(Tip& tip);
    void onStageTouch(const TouchEvent& event);
    void endReadingLater();
};
