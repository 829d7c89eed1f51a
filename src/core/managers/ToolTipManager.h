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

/// Shows tooltips: a text or another view that appears while a finger rests on an object, and for a moment after a tap
/// on a disabled button.
class ToolTipManager : public Owner, public Current<ToolTipManager> {
public:
    explicit ToolTipManager(LayersManager& layers);
    ~ToolTipManager() override;

    struct Options {
        std::string align = {}; // on which side of the finger; "alignRight-alignTop" if empty
        std::optional<Point> offset = {};
        Weak<Container> parent = {};               // if empty, the tooltip is in the top layer
        double showDelay = ToolTip::TOOLTIP_DELAY; // seconds for which the finger has to rest on the object
        bool showsOnTap = false;                   // also appears after a tap, as it always does for a disabled button
    };
    void assignToolTip(ToolTip::Text text, DisplayObject& target, const ToolTip::Appearance& appearance,
                       const Options& options);
    void assignToolTip(ToolTip::Text text, DisplayObject& target) { assignToolTip(std::move(text), target, {}, {}); }
    void assignCustomToolTip(Ref<DisplayObject> tooltip, DisplayObject& target, const Options& options);
    DisplayObject* getToolTip(const DisplayObject& target) const;
    void clearToolTip(DisplayObject& target, bool remove = true);
    void closeAllToolTips();

    /// Moves the tooltip beside a point of the stage, to the side that `align` names.
    void positionToolTip(DisplayObject& tooltip, std::string_view align, Point place, Point offset) const;
    static void checkScreenBorders(DisplayObject& tooltip);

    /// False while a finger holds a tooltip open. When that finger is lifted, it must not count as a tap.
    static bool canDo() { return !_isTooltipStarted; }

private:
    struct Tip;

    LayersManager& _layers;
    std::vector<std::unique_ptr<Tip>> _tips;
    int _touchId = 0; // the id of the touch that holds a tooltip open
    inline static Static<bool> _isTooltipStarted{false};

    Container& topLayer() const;
    Container& tooltipParent(const Tip& tip) const;
    Tip* findTip(const DisplayObject& target) const;
    void onTouch(Tip& tip, const TouchEvent& event);
    void showWhilePressed(Tip& tip, int finger);
    void showAfterTap(Tip& tip, Point place);
    void fadeIn(Tip& tip);
    void positionAt(Tip& tip, Point place) const;
    void fadeOut(Tip& tip);
    void onStageTouch(const TouchEvent& event);
    void unblockTapsLater();
};
