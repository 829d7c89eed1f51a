#pragma once

#include "view/map/MapCharacter.h"

/// The guide on the map of a live event: the world's guide, unless the event has its own.
class LiveOpMapCharacter : public MapCharacter {
public:
    LiveOpMapCharacter(Container& parent, std::string category);

    /// Moves the guide back to the first level of the stage after a loss.
    virtual void failFly(const IMapControl* node, Callback callBack) { fly(node, std::move(callBack)); }
    /// Moves the guide beside a chest that was won, if this kind of guide can do that.
    void jumpTo(Point target, int facing);
    /// Seconds from the call of `fly` until the guide starts to move. The camera follows him from then on.
    virtual double flyDelay() const { return 0.65; }
    /// Seconds until the guide starts to move in `failFly`.
    virtual double flyFailDelay() const { return flyDelay(); }
    /// The guide's bounds on the map, at his destination if he is flying.
    Rect characterBounds() const;

protected:
    const std::string category; // of the event; names the bundle with its clips and sounds

    /// The guide's clip, including a vehicle; null before the guide is shown.
    virtual const Clip* visibleClip() const { return clip.get(); }
    /// Calls `flyToPos` unless the guide is already at the node. For guides that override `flyToPos`.
    void flyTo(const IMapControl* node, Callback callBack);
    virtual void flyToPos(Point /*target*/, int /*facing*/) {}
    /// Plays a sound of the event after the delay, if the guide is still on the display stage.
    void playSound(const char* name, double delay = 0.2);
};
