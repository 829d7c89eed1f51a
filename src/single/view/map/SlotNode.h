#pragma once

#include "view/map/HitAreaButton.h"
#include "view/map/IMapControl.h"

/// A house or a gate: a node that collects items or keys that are won elsewhere. It has a picture to tap, sometimes a
/// sign that invites the player to tap it, and slots into which the items fly.
class SlotNode : public IMapControl {
public:
    Rect signBounds() const override;
    void addOccupiedAreas(OccupiedAreas& areas) const override;

protected:
    static constexpr Point FINGER_TO_TOOLTIP_OFFSET{0, 80};

    /// `offsets` is the layout key under which the positions of this node's parts are found.
    explicit SlotNode(std::string offsets) : _layoutKey(std::move(offsets)) {}

    std::string key(const char* what) const { return _layoutKey + "." + what; }
    Point offset(const char* what) const;

    Ref<HitAreaButton> button;
    void showPicture(const std::string& texture, const std::string& shape);

    bool hasSign() const { return static_cast<bool>(_sign); }
    /// Shows a sign above the picture that invites the player to tap this house or gate. `onTap` should do the same as
    /// a tap on the picture.
    void showSign(std::function<void()> onTap);
    Point signTop() const;
    void removeSign(double seconds);
    /// Hides the sign while the slots are shown.
    void updateSignVisibility();

    /// Flies an icon that lies on the map into a slot. It gets the size of the slot's own icon, which has the layout
    /// key `slotIcon`.
    void animateIconIntoSlot(const Ref<DisplayObject>& icon, const DisplayObject& slot, const std::string& slotIcon,
                             double seconds, double delay, std::function<void()> onLanded);
    /// Removes an icon that has no slot. `onLanded` is called nevertheless, because the map waits for it.
    void discardIcon(const Ref<DisplayObject>& icon, double delay, std::function<void()> onLanded);

    BubbleVO pictureHighlight() const;

private:
    const std::string _layoutKey;
    Ref<DisplayObject> _sign;
};
