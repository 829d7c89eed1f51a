#pragma once

#include "display/Image.h"
#include "display/Stage.h"

/// An animation from a list of textures. It only plays while it is on the display stage.
class FrameSequence : public Image {
public:
    struct Event {
        static constexpr EventType<Event> COMPLETE{"complete"}; // sent after the last frame, also when looping
    };

    explicit FrameSequence(std::vector<Ref<Texture>> textures, double framesPerSecond = 12);

    void play() { _isPlaying = true; }
    void stop() { _isPlaying = false; }
    /// Returns to the first texture. Does not start or stop the animation.
    void rewind() { setFrame(0); }
    bool isPlaying() const { return _isPlaying; }
    bool isLooping() const { return _isLooping; }
    void setLooping(bool isLooping) { _isLooping = isLooping; }

    /// The index of the current texture. `setFrame` limits it to the last one.
    size_t frame() const { return _frame; }
    void setFrame(size_t frame);
    size_t frameCount() const { return _textures.size(); }
    double frameRate() const { return _frameRate; }
    void setFrameRate(double framesPerSecond);

private:
    std::vector<Ref<Texture>> _textures;
    double _frameRate;
    double _time = 0; // since the current texture was shown, in frames of the animation
    size_t _frame = 0;
    bool _isPlaying = true;
    bool _isLooping = true;

    void onAdded();
    void onRemoved();
    void advance(const FrameEvent& event);
    void showNextFrame();
};
