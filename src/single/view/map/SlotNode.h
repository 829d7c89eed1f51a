#pragma once

#include "view/map/HitAreaButton.h"
#include "view/map/IMapControl.h"

/// A place that gathers what is won elsewhere: a house, a gate. It has a picture to tap, at times a sign that calls the
/// player, and slots that things fly into.
class SlotNode : public IMapControl {
public:
    void addRooms(MapRooms& rooms) const override;

protected:
    static constexpr Point TEXT_OFFSET{0, 80}; // of a text that tells about it, from the finger

    /// `offsets` names the record of the layout that belongs to this place.
    explicit SlotNode(std::string offsets) : _offsets(std::move(offsets)) {}

    std::string key(const char* what) const { return _offsets + "." + what; }
    Point offset(const char* what) const;

    Ref<HitAreaButton> button;
    void showPicture(const std::string& texture, const std::string& shape);

    bool hasSign() const { return static_cast<bool>(_sign); }
    /// A tap on it does the same as one on the picture.
    void showSign(std::function<void()> onTap);
    Point signTop() const;
    void removeSign(double seconds);
    /// It steps back while the slots hang there.
    void updateSign();

    /// The icon lies on the map. Its size becomes that of the slot's.
    void flyInto(const Ref<DisplayObject>& icon, const DisplayObject& slot, const std::string& slotIcon, double seconds,
                 double delay, std::function<void()> onLanded);
    /// There is no slot for it: whoever waits for its landing goes on all the same.
    void lose(const Ref<DisplayObject>& icon, double delay, std::function<void()> onLanded);

    BubbleVO ownBubble() const;

private:
    const std::string _offsets;
    Ref<DisplayObject> _sign;
};
