#pragma once

#include "base/Current.h"
#include "clip/Clip.h"

#include <array>

/// Animations that are played on a tapped tile. All tiles share them, so that a tap does not have to load anything.
/// There are two clips of each kind because a pair can show two at once. Has to be created before a board.
class TileClips : public Owner, public Current<TileClips> {
public:
    TileClips();
    ~TileClips() override;

    /// A clip that is not in use. If both clips are in use, the second one is taken from its tile.
    const Ref<Clip>& unusedClickClip(bool isGolden) const;
    const Ref<Clip>& bestMatchClip() const { return _bestMatchClip; }

    /// Shows the clip on top of the target until the clip ends.
    static void play(const Ref<Clip>& clip, Container& target);
    static void stop(Clip& clip);

private:
    using ClipPair = std::array<Ref<Clip>, 2>;

    const ClipPair _clickClips{createClip("TileClick"), createClip("TileClick")};
    const ClipPair _goldenClickClips{createClip("TileClickGold"), createClip("TileClickGold")};
    const Ref<Clip> _bestMatchClip = createClip("BestMatch");

    Ref<Clip> createClip(const char* name);
};
