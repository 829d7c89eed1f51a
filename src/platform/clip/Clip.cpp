#include "clip/Clip.h"

#include "clip/ClipBundle.h"
#include "display/Image.h"
#include "display/Stage.h"
#include "text/TextField.h"
#include "time/Clock.h"

#include <algorithm>
#include <cmath>

namespace {

double mix(double a, double b, double part)
{
    return a + (b - a) * part;
}

Color mixColor(Color a, Color b, double part)
{
    Color mixed = 0;
    for (const int shift : {16, 8, 0})
        mixed |= Color(std::lround(mix(a >> shift & 255, b >> shift & 255, part))) << shift;
    return mixed;
}

ClipPart::Look mix(const ClipPart::Look& a, const ClipPart::Look& b, double part)
{
    const Matrix &m = a.matrix, &n = b.matrix;
    return {{mix(m.a, n.a, part), mix(m.b, n.b, part), mix(m.c, n.c, part), mix(m.d, n.d, part), mix(m.tx, n.tx, part),
             mix(m.ty, n.ty, part)},
            mix(a.alpha, b.alpha, part),
            a.color == b.color ? a.color : mixColor(a.color, b.color, part)};
}

void paint(DisplayObject& object, Color color)
{
    if (auto* image = dynamic_cast<Image*>(&object))
        image->setColor(color);
    else if (auto* text = dynamic_cast<TextField*>(&object))
        text->setColor(color);
    else if (auto* row = dynamic_cast<Container*>(&object))
        for (const auto& child : row->children())
            paint(*child, color);
}

Ref<TextField> write(const ClipPart::Letters& letters)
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
        part.object = addChild(makePart(source));
        part.object->name = source.name;
        part.object->setPivot(source.pivot.x, source.pivot.y);
        part.object->setVisible(false);
        part.shown.matrix.a = std::nan(""); // differs from every real appearance, so that the first one is applied
    }
    listen(*this, DisplayEvent::ADDED_TO_STAGE, &Clip::listenToFrames);
    listen(*this, DisplayEvent::REMOVED_FROM_STAGE, &Clip::stopListening);
    show();
}

Clip::~Clip() = default;

Ref<DisplayObject> Clip::makePart(const ClipPart& part) const
{
    switch (part.kind) {
    case ClipPart::Kind::TEXT:
        return write(part.letters);
    case ClipPart::Kind::CLIP:
        return _bundle->clip(part.source);
    case ClipPart::Kind::PICTURE:
        if (part.copies == 1)
            return make<Image>(_bundle->texture(part.source));
        break;
    case ClipPart::Kind::HOLDER:
        return make<Container>();
    }
    const auto row = make<Container>();
    for (int i = 0; i < part.copies; ++i)
        row->addChild(make<Image>(_bundle->texture(part.source)))->setPosition(part.step * i);
    return row;
}

void Clip::listenToFrames()
{
    listen(Stage::current(), FrameEvent::FRAME, &Clip::move);
}

void Clip::stopListening()
{
    unlisten(Stage::current(), FrameEvent::FRAME, &Clip::move);
}

void Clip::play(bool withNested)
{
    if (withNested || !_hasPlayed)
        playNested();
    if (_isPlaying)
        return;
    if (!_isLooping && frame() == _timeline.frames)
        return playFrom(1);
    _isPlaying = true;
    _since = Clock::current().seconds();
    ++_course;
}

void Clip::playNested()
{
    _hasPlayed = true;
    for (size_t i = 0; i < _parts.size(); ++i)
        if (auto* clip = dynamic_cast<Clip*>(_parts[i].object.get()); clip && !_timeline.parts[i].isLocked)
            clip->play(true);
}

void Clip::stop(bool withNested)
{
    _isPlaying = _isBeginning = false;
    ++_course;
    if (!withNested)
        return;
    for (const Part& part : _parts)
        if (auto* clip = dynamic_cast<Clip*>(part.object.get()))
            clip->stop(true);
}

void Clip::playFrom(int frame)
{
    stopAt(frame);
    if (!_hasPlayed)
        playNested();
    _isPlaying = _isBeginning = true;
    _since = Clock::current().seconds();
}

void Clip::playFrom(std::string_view label)
{
    if (const auto found = _timeline.labels.find(label); found != _timeline.labels.end())
        playFrom(found->second.first);
}

void Clip::stopAt(int frame)
{
    stop();
    goTo(frame);
}

void Clip::stopAt(std::string_view label)
{
    if (const auto found = _timeline.labels.find(label); found != _timeline.labels.end())
        stopAt(found->second.first);
}

void Clip::setFrame(int frame)
{
    ++_course;
    goTo(frame);
}

void Clip::setFrameRate(double framesPerSecond)
{
    if (framesPerSecond > 0)
        _frameRate = framesPerSecond;
}

void Clip::goTo(double at)
{
    _at = std::clamp<double>(at, 1, _timeline.frames);
    show();
}

void Clip::move(const FrameEvent& event)
{
    if (!_isPlaying)
        return;
    const Ref<Clip> kept = this; // a listener may release the last reference
    const unsigned playbackId = _course;
    const auto isUninterrupted = [&] { return _isPlaying && _course == playbackId; };
    if (std::exchange(_isBeginning, false))
        enter(frame());
    const double seconds = std::min(event.seconds, Clock::current().seconds() - _since);
    double left = std::min(seconds * _frameRate,
                           double(_timeline.frames)); // a long interruption counts as one repetition at most
    while (isUninterrupted()) {
        const double next = std::floor(_at) + 1, fraction = next - _at;
        if (fraction > left + 1e-6) {
            _at += left;
            return show();
        }
        left = std::max(0.0, left - fraction);
        enter(static_cast<int>(next));
    }
}

/// Shows a frame and sends its events. A frame behind the last one means the first.
void Clip::enter(int frame)
{
    if (frame > _timeline.frames)
        frame = 1;
    const bool isEnd = frame == _timeline.frames;
    if (isEnd && !_isLooping)
        _isPlaying = false;
    goTo(frame);
    const auto isHere = [this, frame] { return !isDisposed() && _at == frame; };
    const auto [first, last] = _timeline.events.equal_range(frame);
    for (auto event = first; event != last && isHere(); ++event)
        send(ClipEvent::named(event->second));
    if (isEnd && isHere())
        send(ClipEvent::COMPLETE);
}

void Clip::show()
{
    const int frame = this->frame();
    const double fraction = _at - frame;
    for (size_t i = 0; i < _parts.size(); ++i) {
        Part& part = _parts[i];
        const ClipPart& source = _timeline.parts[i];
        if (const bool isInRange = frame >= source.first && frame <= source.last; isInRange != part.isThere)
            appear(part, source, isInRange);
        if (!part.isThere)
            continue;
        if (source.isLocked)
            static_cast<Clip&>(*part.object).goTo(_at);
        ClipPart::Look appearance = source.look(frame);
        if (fraction > 0 && source.looks.size() > 1 && frame < source.last && !appearance.isJump)
            appearance = mix(appearance, source.look(frame + 1), fraction);
        if (appearance == part.shown)
            continue;
        if (appearance.matrix != part.shown.matrix)
            part.object->setMatrix(appearance.matrix);
        if (appearance.alpha != part.shown.alpha)
            part.object->setAlpha(appearance.alpha);
        if (appearance.color != part.shown.color)
            paint(*part.object, appearance.color);
        part.shown = appearance;
    }
}

/// Shows or hides a part when the timeline enters or leaves its range of frames. A nested clip starts again then.
void Clip::appear(Part& part, const ClipPart& source, bool isInRange)
{
    part.isThere = isInRange;
    part.object->setVisible(isInRange && !part.isHidden);
    if (auto* clip = dynamic_cast<Clip*>(part.object.get()); clip && isInRange && _hasPlayed && !source.isLocked)
        clip->playFrom(1);
}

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
    if (auto* part = const_cast<Part*>(find(name))) {
        part->isHidden = !isShown;
        part->object->setVisible(isShown && part->isThere);
    }
}

void Clip::swapTexture(std::string_view name, Ref<Texture> texture)
{
    if (auto* image = dynamic_cast<Image*>(part(name)))
        image->swapTexture(std::move(texture));
}

void Clip::putInto(std::string_view name, Ref<DisplayObject> object)
{
    if (auto* container = dynamic_cast<Container*>(part(name)))
        container->addChild(std::move(object));
}

Rect Clip::measure(const Matrix& space) const
{
    if (_timeline.bounds)
        return space.around(*_timeline.bounds);
    std::optional<Rect> all;
    for (const auto& child : children()) {
        const Rect one = child->isVisible() ? child->measure(space * child->matrix()) : Rect{};
        if (one.width != 0 || one.height != 0)
            all = all ? unite(*all, one) : one;
    }
    return all.value_or(Rect{space.tx, space.ty, 0, 0});
}
