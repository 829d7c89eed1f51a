#pragma once

#include "display/Image.h"
#include "display/Stage.h"

/// Shows a list of textures one after the other while it is on the stage.
class FrameSequence : public Image {
public:
    struct Event {
        static constexpr EventType<Event> COMPLETE{"complete"}; // at the end of every pass
    };

    explicit FrameSequence(std::vector<Ref<Texture>> textures, double framesPerSecond = 12);

    void play() { _isPlaying = true; }
    void stop() { _isPlaying = false; }
    /// Shows the first picture; it plays on if it was playing.
    void rewind() { setFrame(0); }
    bool isPlaying() const { return _isPlaying; }
    bool isLooping() const { return _isLooping; }
    void setLooping(bool isLooping) { _isLooping = isLooping; }

    /// Counted from 0; beyond the end means the last one.
    size_t frame() const { return _frame; }
    void setFrame(size_t frame);
    size_t frameCount() const { return _textures.size(); }
    double frameRate() const { return _frameRate; }
    void setFrameRate(double framesPerSecond);

private:
    std::vector<Ref<Texture>> _textures;
    double _frameRate;
    double _time = 0; // of the current picture, in pictures
    size_t _frame = 0;
    bool _isPlaying = true;
    bool _isLooping = true;

    void come();
    void go();
    void advance(const FrameEvent& event);
    void next();
};
