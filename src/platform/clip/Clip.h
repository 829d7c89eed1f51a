#pragma once

#include "clip/ClipTimeline.h"
#include "display/Container.h"

class ClipBundle;
struct FrameEvent;

/// What a playing clip tells: that a pass has ended, and what its artist marked on a frame. An event is heard when the
/// clip comes to its frame by playing, also on the frame from which it begins.
struct ClipEvent {
    static constexpr EventType<ClipEvent> COMPLETE{"complete"};
    /// `listen(*_curtain, ClipEvent::named("tips"), &LoadingIndicator::showTips)`
    static constexpr EventType<ClipEvent> named(std::string_view name) { return {name}; }
};

/// An animation on the screen, made by its bundle. It plays while it is on the stage, smoothly between its frames.
///
/// Frames count from 1; 0 means the first and a number beyond the end the last. A listener may stop, restart and
/// dispose the clip. What a part shows only changes with the timeline: a part that rests there is free to be moved.
class Clip : public Container {
public:
    Clip(Ref<ClipBundle> bundle, const ClipTimeline& timeline);
    ~Clip() override;

    /// Goes on from where it is, from the beginning if it had ended. The clips in it begin with it the first time;
    /// later ones follow only `withNested`.
    void play(bool withNested = false);
    void stop(bool withNested = false);
    bool isPlaying() const { return _isPlaying; }

    /// To a frame, or to a label; a label that is not there changes nothing.
    void playFrom(int frame);
    void playFrom(std::string_view label);
    void stopAt(int frame);
    void stopAt(std::string_view label);

    int frame() const { return static_cast<int>(_at); }
    /// Shows another frame and plays on if it was playing.
    void setFrame(int frame);
    int frameCount() const { return _timeline.frames; }
    double frameRate() const { return _frameRate; }
    void setFrameRate(double framesPerSecond);
    /// Whether it begins again after its last frame; it does unless told otherwise.
    bool isLooping() const { return _isLooping; }
    void setLooping(bool isLooping) { _isLooping = isLooping; }

    /// A part by its name, also one in a nested clip, or none.
    DisplayObject* part(std::string_view name) const;
    Clip* nested(std::string_view name) const { return dynamic_cast<Clip*>(part(name)); }
    void showPart(std::string_view name, bool isShown);
    /// The new picture fills the place of the old one.
    void swapTexture(std::string_view name, Ref<Texture> texture);
    /// Puts an object into a part, above what is in it.
    void putInto(std::string_view name, Ref<DisplayObject> object);

    Rect measure(const Matrix& space) const override;

private:
    struct Part {
        Ref<DisplayObject> object;
        ClipPart::Look shown;
        bool isThere = false;
        bool isHidden = false; // by `showPart`
    };

    const Ref<ClipBundle> _bundle;
    const ClipTimeline& _timeline;
    std::vector<Part> _parts;
    double _frameRate;
    double _at = 1; // with the part of the way to the next frame
    bool _isLooping = true;
    bool _isPlaying = false;
    bool _isBeginning = false; // the frame from which it begins has not told its events yet
    bool _hasPlayed = false;
    double _since = 0;    // when it began to play, by the clock
    unsigned _course = 0; // another number after each order to play, stop or jump

    Ref<DisplayObject> makePart(const ClipPart& source) const;
    void listenToFrames();
    void stopListening();
    void playNested();
    void move(const FrameEvent& event);
    void enter(int frame);
    void goTo(double at);
    void show();
    void appear(Part& part, const ClipPart& source, bool isThere);
    const Part* find(std::string_view name) const;
};
