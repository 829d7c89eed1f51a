#pragma once

#include "base/Current.h"
#include "clip/Clip.h"

#include <array>

/// The short clips that answer a tap. All tiles share them, so that a tap makes nothing new: there are two of each
/// click, for the two tiles of a pair. Whoever shows a board makes them first.
class TileClips : public Owner, public Current<TileClips> {
public:
    TileClips();
    ~TileClips() override;

    /// One that no tile shows; or else the second one, which then leaves its tile.
    const Ref<Clip>& click(bool isGolden) const;
    const Ref<Clip>& bestMatch() const { return _bestMatch; }

    /// Shows it on top of the target until it ends.
    static void play(const Ref<Clip>& clip, Container& target);
    static void stop(Clip& clip);

private:
    using Pair = std::array<Ref<Clip>, 2>;

    const Pair _click{make("TileClick"), make("TileClick")};
    const Pair _clickGold{make("TileClickGold"), make("TileClickGold")};
    const Ref<Clip> _bestMatch = make("BestMatch");

    Ref<Clip> make(const char* name);
};
