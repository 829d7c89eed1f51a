#pragma once

/// A volume that changes gradually, since a sudden change is heard as a click.
class Gain {
public:
    void reset(float volume)
    {
        _currentVolume = _targetVolume = volume;
        _rampFramesLeft = 0;
    }
    void setTargetVolume(float volume)
    {
        if (volume == _targetVolume)
            return;
        _targetVolume = volume;
        _rampFramesLeft = VOLUME_RAMP_FRAMES;
    }

    bool isVolumeSteady() const { return _rampFramesLeft == 0; }
    float value() const { return _currentVolume; }
    /// Returns the volume for the next audio frame.
    float next()
    {
        if (_rampFramesLeft > 0)
            _currentVolume = _rampFramesLeft == 1 ? _targetVolume
                                                  : _currentVolume + (_targetVolume - _currentVolume) /
                                                                         static_cast<float>(_rampFramesLeft);
        _rampFramesLeft -= _rampFramesLeft > 0;
        return _currentVolume;
    }

private:
    /// Audio frames (16 ms) until a new volume is reached. This also smooths fades that change the volume every 20 ms.
    static constexpr int VOLUME_RAMP_FRAMES = 700;

    float _currentVolume = 0;
    float _targetVolume = 0;
    int _rampFramesLeft = 0;
};
