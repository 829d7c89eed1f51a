/*
 * Plays the timelines of a bundle as trees of display objects. While a clip is on the stage,
 * `onFrame` turns the elapsed time into timeline frames and passes through them one by one with
 * `enterFrame`, so that the events in between are sent too. Each change of the position ends in
 * `updateParts`, which brings the objects up to date. `_parts` and the timeline's parts share
 * their indices. Listeners can call back into the clip, so the code after an event checks
 * `_playbackId`, `_isPlaying` or the position before it goes on.
 */
#include "clip/Clip.h"

#include "clip/ClipBundle.h"
#include "display/Image.h"
#include "display/Stage.h"
#include "text/TextField.h"
#include "time/Clock.h"

#include <algorithm>
#include <cmath>

namespace {

double interpolate(double a, double b, double part)
{
    return a + (b - a) * part;
}

// Mixes each channel by itself, since a carry from one would change its neighbour: halfway from
// 0x000000 to 0x0000FF, blue is 127.5, rounded to 128, which gives 0x000080.
Color interpolateColor(Color a, Color b, double part)
{
    Color mixed = 0;
    for (const int shift : {16, 8, 0})
        mixed |= Color(std::lround(interpolate(a >> shift & 255, b >> shift & 255, part))) << shift;
    return mixed;
}

ClipPart::Appearance interpolate(const ClipPart::Appearance& a, const ClipPart::Appearance& b, double part)
{
    const Matrix &m = a.matrix, &n = b.matrix;
    return {{interpolate(m.a, n.a, part), interpolate(m.b, n.b, part), interpolate(m.c, n.c, part),
             interpolate(m.d, n.d, part), interpolate(m.tx, n.tx, part), interpolate(m.ty, n.ty, part)},
            interpolate(a.alpha, b.alpha, part),
            a.color == b.color ? a.color : interpolateColor(a.color, b.color, part)};
}

void applyColor(DisplayObject& object, Color color)
{
    if (auto* image = dynamic_cast<Image*>(&object))
        image->setColor(color);
    else if (auto* text = dynamic_cast<TextField*>(&object))
        text->setColor(color);
    else if (auto* row = dynamic_cast<Container*>(&object))
        for (const auto& child : row->children())
            applyColor(*child, color);
}

Ref<TextField> createText(const ClipPart::TextProperties& letters)
{
    const auto field = make<TextField>(letters.width, letters.height, letters.text);
    field->setFont(letters.font);
    field->setSize(letters.size);
    if (letters.outline > 0)
        field->setEffects({TextEffect::outline(letters.outlineColor, letters.outline)});
    return field;
}

} // namespace

Clip::Clip(Ref<ClipBundle> bundle, const ClipTimeline& timeline)
    : _bundle(std::move(bundle)), _timeline(timeline), _frameRate(timeline.frameRate)
{
    for (const ClipPart& source : _timeline.parts) {
        Part& part = _parts.emplace_back();
        part.object = addChild(createPart(source));
        part.object->name = source.name;
        part.object->setPivot(source.pivot.x, source.pivot.y);
        // Matches `isInFrameRange`, which starts as false, so that `updateParts` below shows the
        // parts of frame 1 through `setInFrameRange`.
        part.object->setVisible(false);
        part.appearance.matrix.a = std::nan(""); // differs from every real appearance, so that the first one is applied
    }
    listen(*this, DisplayEvent::ADDED_TO_STAGE, &Clip::listenToFrames);
    listen(*this, DisplayEvent::REMOVED_FROM_STAGE, &Clip::stopListening);
    updateParts();
}

Clip::~Clip() = default;

// Nested clips are created at once with their own parts. This ends because
// `ClipReader::checkNestingDepth` refuses bundles in which a clip contains itself.
Ref<DisplayObject> Clip::createPart(const ClipPart& part) const
{
    switch (part.kind) {
    case ClipPart::Kind::TEXT:
        return createText(part.textProperties);
    case ClipPart::Kind::CLIP:
        return _bundle->clip(part.source);
    case ClipPart::Kind::PICTURE:
        if (part.copies == 1)
            return make<Image>(_bundle->texture(part.source));
        break;
    case ClipPart::Kind::CONTAINER:
        return make<Container>();
    }
    const auto row = make<Container>();
    for (int i = 0; i < part.copies; ++i)
        row->addChild(make<Image>(_bundle->texture(part.source)))->setPosition(part.copyOffset * i);
    return row;
}

void Clip::listenToFrames()
{
    listen(Stage::current(), FrameEvent::FRAME, &Clip::onFrame);
}

void Clip::stopListening()
{
    unlisten(Stage::current(), FrameEvent::FRAME, &Clip::onFrame);
}

void Clip::play(bool withNested)
{
    if (withNested || !_hasPlayed)
        playNestedClips();
    if (_isPlaying)
        return;
    if (!_isLooping && frame() == _timeline.frameCount)
        return playFrom(1);
    _isPlaying = true;
    _playbackStartTime = Clock::current().seconds();
    // Needed after the clip has ended by itself: a `COMPLETE` listener may turn on looping and
    // call `play`, and `onFrame` must not go on with its old remaining time.
    ++_playbackId;
}

// Leaves out clips that follow the parent's frame, because `updateParts` moves those with
// `jumpTo`. From now on, `setInFrameRange` restarts the others when they come into range.
void Clip::playNestedClips()
{
    _hasPlayed = true;
    for (size_t i = 0; i < _parts.size(); ++i)
        if (auto* clip = dynamic_cast<Clip*>(_parts[i].object.get()); clip && !_timeline.parts[i].followsParentFrame)
            clip->play(true);
}

void Clip::stop(bool withNested)
{
    _isPlaying = _areStartEventsPending = false;
    ++_playbackId;
    if (!withNested)
        return;
    for (const Part& part : _parts)
        if (auto* clip = dynamic_cast<Clip*>(part.object.get()))
            clip->stop(true);
}

// The `stop` inside `jumpAndStop` has already raised `_playbackId`, so a running `onFrame` gives
// up. The events of the start frame wait for the next `onFrame` instead of being sent during this
// call.
void Clip::playFrom(int frame)
{
    jumpAndStop(frame);
    if (!_hasPlayed)
        playNestedClips();
    _isPlaying = _areStartEventsPending = true;
    _playbackStartTime = Clock::current().seconds();
}

void Clip::playFrom(std::string_view label)
{
    if (const auto found = _timeline.labels.find(label); found != _timeline.labels.end())
        playFrom(found->second.first);
}

void Clip::jumpAndStop(int frame)
{
    stop();
    jumpTo(frame);
}

void Clip::jumpAndStop(std::string_view label)
{
    if (const auto found = _timeline.labels.find(label); found != _timeline.labels.end())
        jumpAndStop(found->second.first);
}

void Clip::setFrame(int frame)
{
    // The clip may go on playing, but a running `onFrame` must not add its remaining time to the
    // new position.
    ++_playbackId;
    jumpTo(frame);
}

void Clip::setFrameRate(double framesPerSecond)
{
    if (framesPerSecond > 0)
        _frameRate = framesPerSecond;
}

void Clip::jumpTo(double at)
{
    _position = std::clamp<double>(at, 1, _timeline.frameCount);
    updateParts();
}

void Clip::onFrame(const FrameEvent& event)
{
    if (!_isPlaying)
        return;
    const Ref<Clip> kept = this; // a listener may release the last reference
    const unsigned playbackId = _playbackId;
    const auto isUninterrupted = [&] { return _isPlaying && _playbackId == playbackId; };
    if (std::exchange(_areStartEventsPending, false))
        enterFrame(frame());
    const double seconds = std::min(event.seconds, Clock::current().seconds() - _playbackStartTime);
    // A long interruption counts as one repetition at most.
    double left = std::min(seconds * _frameRate, double(_timeline.frameCount));
    // At 24 frames per second, 0.1 s are 2.4 frames: from position 3, the loop enters frames 4 and
    // 5 and ends at 5.4. The tolerance enters a frame that rounding errors would put just out of
    // reach. The last frame, too, lasts for a whole frame before `enterFrame` wraps to the first.
    while (isUninterrupted()) {
        const double next = std::floor(_position) + 1, fraction = next - _position;
        if (fraction > left + 1e-6) {
            _position += left;
            return updateParts();
        }
        left = std::max(0.0, left - fraction);
        enterFrame(static_cast<int>(next));
    }
}

/// Shows a frame and sends its events. A number above that of the last frame stands for the first one.
void Clip::enterFrame(int frame)
{
    if (frame > _timeline.frameCount)
        frame = 1;
    const bool isEnd = frame == _timeline.frameCount;
    // Ends the playback before the events are sent, so that a `COMPLETE` listener can restart the
    // clip without this undoing it.
    if (isEnd && !_isLooping)
        _isPlaying = false;
    jumpTo(frame);
    // A listener that moves the clip to another frame or disposes it cancels the remaining events
    // of this one.
    const auto isHere = [this, frame] { return !isDisposed() && _position == frame; };
    const auto [first, last] = _timeline.events.equal_range(frame);
    for (auto event = first; event != last && isHere(); ++event)
        send(ClipEvent::named(event->second));
    if (isEnd && isHere())
        send(ClipEvent::COMPLETE);
}

void Clip::updateParts()
{
    const int frame = this->frame();
    const double fraction = _position - frame;
    for (size_t i = 0; i < _parts.size(); ++i) {
        Part& part = _parts[i];
        const ClipPart& source = _timeline.parts[i];
        if (const bool isInRange = frame >= source.firstFrame && frame <= source.lastFrame;
            isInRange != part.isInFrameRange)
            setInFrameRange(part, source, isInRange);
        if (!part.isInFrameRange)
            continue;
        if (source.followsParentFrame)
            static_cast<Clip&>(*part.object).jumpTo(_position);
        ClipPart::Appearance appearance = source.appearanceAt(frame);
        // A part with a single appearance stays the same for its whole range, and the last frame
        // of a range has no next one to move towards.
        if (fraction > 0 && source.appearances.size() > 1 && frame < source.lastFrame && !appearance.skipsInterpolation)
            appearance = interpolate(appearance, source.appearanceAt(frame + 1), fraction);
        // Compares with what the timeline applied last, not with the object's present state, so
        // changes by other code stay until the timeline changes the same property.
        if (appearance == part.appearance)
            continue;
        if (appearance.matrix != part.appearance.matrix)
            part.object->setMatrix(appearance.matrix);
        if (appearance.alpha != part.appearance.alpha)
            part.object->setAlpha(appearance.alpha);
        if (appearance.color != part.appearance.color)
            applyColor(*part.object, appearance.color);
        part.appearance = appearance;
    }
}

/// Shows or hides a part when the timeline enters or leaves its range of frames. A nested clip starts again then.
void Clip::setInFrameRange(Part& part, const ClipPart& source, bool isInRange)
{
    part.isInFrameRange = isInRange;
    part.object->setVisible(isInRange && !part.isHidden);
    // Before the first `play`, nested clips stay stopped, even if the timeline jumps into their
    // range.
    if (auto* clip = dynamic_cast<Clip*>(part.object.get());
        clip && isInRange && _hasPlayed && !source.followsParentFrame)
        clip->playFrom(1);
}

// Looks through the clip's own parts first, so that a part deep inside can't hide one of the same
// name up here.
const Clip::Part* Clip::find(std::string_view name) const
{
    for (const Part& part : _parts)
        if (part.object->name == name)
            return &part;
    for (const Part& part : _parts)
        if (const auto* clip = dynamic_cast<const Clip*>(part.object.get()))
            if (const Part* found = clip->find(name))
                return found;
    return nullptr;
}

DisplayObject* Clip::part(std::string_view name) const
{
    const Part* found = find(name);
    return found ? found->object.get() : nullptr;
}

void Clip::showPart(std::string_view name, bool isShown)
{
    // A part outside of its range stays invisible until the timeline reaches it, and
    // `setInFrameRange` then respects `isHidden`. For a part of a nested clip, that clip's
    // timeline counts.
    if (auto* part = const_cast<Part*>(find(name))) {
        part->isHidden = !isShown;
        part->object->setVisible(isShown && part->isInFrameRange);
    }
}

void Clip::setPartTexture(std::string_view name, Ref<Texture> texture)
{
    if (auto* image = dynamic_cast<Image*>(part(name)))
        image->setTextureKeepingSize(std::move(texture));
}

void Clip::addToPart(std::string_view name, Ref<DisplayObject> object)
{
    if (auto* container = dynamic_cast<Container*>(part(name)))
        container->addChild(std::move(object));
}

Rect Clip::transformedBounds(const Matrix& space) const
{
    if (_timeline.bounds)
        return space.boundsOf(*_timeline.bounds);
    // Empty children are skipped, or their zero-sized rectangles would stretch the area to where
    // they lie. With nothing visible, the result is an empty rectangle at the clip's origin.
    std::optional<Rect> all;
    for (const auto& child : children()) {
        const Rect one = child->isVisible() ? child->transformedBounds(space * child->matrix()) : Rect{};
        if (one.width != 0 || one.height != 0)
            all = all ? unite(*all, one) : one;
    }
    return all.value_or(Rect{space.tx, space.ty, 0, 0});
}
