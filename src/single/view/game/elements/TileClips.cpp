/*
 * Loads a few clips once and lends them to tapped tiles as children. Having a parent is what marks
 * a clip as in use, so a clip has to leave its tile through `stop` when it ends or before the tile
 * is disposed.
 */
#include "view/game/elements/TileClips.h"

#include "managers/AssetsManager.h"

TileClips::TileClips() = default;

TileClips::~TileClips()
{
    removeCallbacks();
    // Clips that are not on a tile have no parent that could dispose them.
    for (const Ref<Clip>& clip :
         {_clickClips[0], _clickClips[1], _goldenClickClips[0], _goldenClickClips[1], _bestMatchClip})
        clip->dispose();
}

Ref<Clip> TileClips::createClip(const char* name)
{
    const Ref<Clip> clip = AssetsManager::current().createClipOrEmpty(name, "GameBase");
    clip->setPosition(1, 1);
    clip->setTouchable(false);
    clip->setLooping(false);
    clip->addListener<ClipEvent>(ClipEvent::COMPLETE, *this, [&clip = *clip](const ClipEvent&) { stop(clip); });
    return clip;
}

const Ref<Clip>& TileClips::unusedClickClip(bool isGolden) const
{
    const ClipPair& clips = isGolden ? _goldenClickClips : _clickClips;
    return clips[0]->parent() ? clips[1] : clips[0];
}

void TileClips::play(const Ref<Clip>& clip, Container& target)
{
    target.addChild(clip);
    clip->playFrom(1);
}

void TileClips::stop(Clip& clip)
{
    clip.jumpAndStop(1);
    clip.removeFromParent();
}
