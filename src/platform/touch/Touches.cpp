#include "touch/Touches.h"

#include "display/Stage.h"

#include <algorithm>

namespace {

constexpr double MOVE_MERGE_SECONDS = 0.02;   // seconds; moves of one finger within this time become one event
constexpr double SECONDS_UNTIL_RESTING = 0.1; // seconds without a move after which a finger has no speed any more

/// The new speed after a move. Devices may report moves more than sixty times a second, so shorter steps are averaged.
Point calculateSpeed(Point speed, Point way, double seconds)
{
    const double steps = 60 * seconds;
    return steps < 1 ? way + speed * (1 - steps) : way * (1 / steps);
}

} // namespace

Touches::Touches(Stage& stage) : _stage(stage) {}

void Touches::begin(int id, Point place, double time)
{
    _pendingInputs.push_back({Kind::BEGIN, id, place, time});
}
void Touches::move(int id, Point place, double time)
{
    _pendingInputs.push_back({Kind::MOVE, id, place, time});
}
void Touches::end(int id, Point place, double time)
{
    _pendingInputs.push_back({Kind::END, id, place, time});
}
void Touches::cancel(int id)
{
    _pendingInputs.push_back({Kind::CANCEL, id, {}});
}
void Touches::hover(Point place)
{
    _pendingInputs.push_back({Kind::HOVER, MOUSE_POINTER_ID, place});
}
void Touches::onPointerLeave()
{
    cancel(MOUSE_POINTER_ID);
}

void Touches::cancelAll()
{
    _pendingInputs.clear();
    for (const Touch& touch : _touches)
        cancel(touch.id);
}

/// Input of several fingers within `MOVE_MERGE_SECONDS` is sent as one event. Several moves of one finger within that
/// time count as one; any other second input of the same finger starts a new event.
void Touches::update()
{
    const std::vector<Input> reports = std::exchange(_pendingInputs, {});
    for (size_t next = 0; next < reports.size();) {
        std::vector<Ref<DisplayObject>> told;
        std::vector<Input> step;
        const double end = reports[next].time + MOVE_MERGE_SECONDS;
        for (; next < reports.size(); ++next) {
            const Input& report = reports[next];
            const auto same = std::ranges::find(step, report.id, &Input::id);
            if (same == step.end())
                step.push_back(report);
            else if (same->kind == report.kind && report.time < end &&
                     (report.kind == Kind::MOVE || report.kind == Kind::HOVER))
                *same = report;
            else
                break;
        }
        for (Touch& touch : _touches) {
            touch.previousPosition = touch.position;
            if (touch.phase != Touch::Phase::HOVER)
                touch.phase = Touch::Phase::RESTING;
        }
        for (const Input& report : step)
            applyInput(report, told);
        sendTouchEvents(told);
        std::erase_if(_touches, [](const Touch& touch) { return touch.phase == Touch::Phase::ENDED; });
    }
}

void Touches::applyInput(const Input& report, std::vector<Ref<DisplayObject>>& told)
{
    auto touch = find(report.id);
    const bool isNew = touch == _touches.end();
    const auto tellAll = [&told](const std::vector<Ref<DisplayObject>>& path) {
        for (const auto& object : path)
            if (std::ranges::find(told, object) == told.end())
                told.push_back(object);
    };
    switch (report.kind) {
    case Kind::BEGIN:
        if (!isNew) // the device never reported the end of the last touch with this id
            _touches.erase(touch);
        _touches.push_back({.id = report.id,
                            .position = report.place,
                            .previousPosition = report.place,
                            .time = report.time,
                            .path = objectPathAt(report.place)});
        return tellAll(_touches.back().path);
    case Kind::HOVER:
        if (isNew)
            touch = _touches.insert(touch, {.id = report.id,
                                            .phase = Touch::Phase::HOVER,
                                            .position = report.place,
                                            .previousPosition = report.place});
        tellAll(touch->path); // informs the objects that the pointer leaves
        touch->path = objectPathAt(report.place);
        touch->position = report.place;
        return tellAll(touch->path);
    case Kind::MOVE:
    case Kind::END:
        if (isNew)
            return;
        touch->phase = report.kind == Kind::MOVE ? Touch::Phase::MOVED : Touch::Phase::ENDED;
        if (report.kind == Kind::MOVE)
            touch->speed = calculateSpeed(touch->speed, report.place - touch->position, report.time - touch->time);
        else if (report.time - touch->time > SECONDS_UNTIL_RESTING)
            touch->speed = {};
        touch->position = report.place;
        touch->time = report.time;
        return tellAll(touch->path);
    case Kind::CANCEL:
        if (isNew)
            return;
        tellAll(touch->path);
        _touches.erase(touch);
        return;
    }
}

void Touches::sendTouchEvents(const std::vector<Ref<DisplayObject>>& told)
{
    const std::vector<Touch> touches = _touches; // a copy, because a listener may cancel touches
    for (const auto& object : told)
        object->send(TouchEvent::TOUCH, {touches});
}

void Touches::claimTouch(int id, DisplayObject& object)
{
    const auto touch = find(id);
    if (touch == _touches.end())
        return;
    const auto claimant = std::ranges::find(touch->path, &object, &Ref<DisplayObject>::get);
    if (claimant != touch->path.end())
        removeFromPath(*touch, claimant);
}

void Touches::releaseTouches(const DisplayObject& object)
{
    for (const Touch& each : std::vector(_touches)) {
        const auto touch = find(each.id); // a listener may have ended the touch
        if (touch == _touches.end())
            continue;
        const auto own = std::ranges::find(touch->path, &object, &Ref<DisplayObject>::get);
        if (own != touch->path.end())
            removeFromPath(*touch, std::next(own));
    }
}

/// Removes the touch from the target and its parents up to `end`, which keeps it.
void Touches::removeFromPath(Touch& touch, std::vector<Ref<DisplayObject>>::iterator end)
{
    const std::vector<Ref<DisplayObject>> left(touch.path.begin(), end);
    touch.path.erase(touch.path.begin(), end);
    sendTouchEvents(left);
}

std::vector<Touch>::iterator Touches::find(int id)
{
    return std::ranges::find(_touches, id, &Touch::id);
}

std::vector<Ref<DisplayObject>> Touches::objectPathAt(Point place) const
{
    std::vector<Ref<DisplayObject>> path;
    for (DisplayObject* at = _stage.hitTest(place); at; at = at->parent())
        path.push_back(at);
    return path;
}
