#pragma once

#include "view/map/MapCharacter.h"

/// Who walks over the map of a live event: the world's own guide, unless the event has somebody else.
class LiveOpMapCharacter : public MapCharacter {
public:
    LiveOpMapCharacter(Container& parent, std::string category);

    /// Back to where the stage began.
    virtual void failFly(const IMapControl* node, Callback callBack) { fly(node, std::move(callBack)); }
    /// Beside a chest that was won, if it can.
    void jumpTo(Point target, int facing);
    /// Seconds until it leaves its place.
    virtual double flyDelay() const { return 0.65; }
    /// The same on the way back.
    virtual double flyFailDelay() const { return flyDelay(); }
    /// What is seen of it where it stands or is flying to.
    Rect figure() const;

protected:
    const std::string category; // has the clips and sounds of those who are the event's own

    /// Clip and vehicle; none while it is away.
    virtual const Clip* body() const { return clip.get(); }
    /// For those who move in a way of their own: `flyToPos`, unless they are there.
    void flyTo(const IMapControl* node, Callback callBack);
    virtual void flyToPos(Point /*target*/, int /*facing*/) {}
    /// If it is still seen by then.
    void playSound(const char* name, double delay = 0.2);
};
