#pragma once

#include "clip/ClipTimeline.h"
#include "display/Container.h"

class ClipBundle;
struct FrameEvent;

/// Sent while a clip plays: `COMPLETE` at each end of the timeline, and named events at the frames where the clip's
/// file defines them. Jumping to a frame without playing sends nothing.
struct ClipEvent {
    static constexpr EventType<ClipEvent> COMPLETE{"complete"};
    /// An event that the clip's file defines: `listen(*_clip, ClipEvent::named("tips"), &LoadingIndicator::showTips)`
    static constexpr EventType<ClipEvent> named(std::string_view name) { return {name}; }
};

/// An animation, created by `ClipBundle::clip`. It only plays while it is on the display stage, and interpolates
/// between its frames.
///
/// Frames are counted from 1; numbers out of range mean the first or the last frame. A listener may stop, restart or
/// dispose the clip. The clip only moves a part when its timeline does, so other code can move parts that have no
/// animation.
class Clip : public Container {
public:
    Clip(Ref<ClipBundle> bundle, const ClipTimeline& timeline);
    ~Clip() override;

    /// Continues from the current frame, or from the first one if the clip has ended. Nested clips start with the first
    /// call; later calls only start them again if `withNested` is true.
    void play(bool withNested = false);
    void stop(bool withNested = false);
    bool isPlaying() const { return _isPlaying; }

    // `playFrom` and `jumpAndStop` jump to a frame or to a label. Unknown labels are ignored.
    void playFrom(int frame);
    void playFrom(std::string_view label);
    void jumpAndStop(int frame);
    void jumpAndStop(std::string_view label);

    int frame() const { return static_cast<int>(_position); }
    /// Jumps to another frame. Does not start or stop the clip.
    void setFrame(int frame);
    int frameCount() const { return _timeline.frameCount; }
    double frameRate() const { return _frameRate; }
    void setFrameRate(double framesPerSecond);
    /// Whether the clip starts again after its last frame. True by default.
    bool isLooping() const { return _isLooping; }
    void setLooping(bool isLooping) { _isLooping = isLooping; }

    /// Finds a part by name, also in nested clips. Returns null if there is none.
    DisplayObject* part(std::string_view name) const;
    Clip* nestedClip(std::string_view name) const { return dynamic_cast<Clip*>(part(name)); }
    void showPart(std::string_view name, bool isShown);
    /// Replaces the texture of a part that is a picture. The new one is stretched to the size of the old one.
    void setPartTexture(std::string_view name, Ref<Texture> texture);
    /// Adds an object to a part that is a container, above its content.
    void addToPart(std::string_view name, Ref<DisplayObject> object);

    Rect transformedBounds(const Matrix& space) const override;

private:
    struct Part {
        Ref<DisplayObject> object;
        ClipPart::Appearance appearance;
        bool isInFrameRange = false;
        bool isHidden = false; // hidden by `showPart`
    };

    const Ref<ClipBundle> _bundle;
    const ClipTimeline& _timeline;
    std::vector<Part> _parts;
    double _frameRate;
    double _position = 1; // the current frame, with the fraction of the time until the next one
    bool _isLooping = true;
    bool _isPlaying = false;
    bool _areStartEventsPending = false; // the clip has started, but the events of its current frame were not sent yet
    bool _hasPlayed = false;
    /// The clock's time at the last start, in seconds. A clip that starts during a frame only advances by the time
    /// since then.
    double _playbackStartTime = 0;
    // Grows with each call that plays, stops or jumps, so that `onFrame` notices if a listener did that.
    unsigned _playbackId = 0;

    Ref<DisplayObject> createPart(const ClipPart& source) const;
    void listenToFrames();
    void stopListening();
    void playNestedClips();
    void onFrame(const FrameEvent& event);
    void enterFrame(int frame);
    void jumpTo(double at);
    void updateParts();
    void setInFrameRange(Part& part, const ClipPart& source, bool isInRange);
    const Part* find(std::string_view name) const;
};
