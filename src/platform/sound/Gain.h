#pragma once

/// A volume that changes gradually, since a sudden change is heard as a click.
class Gain {
public:
    void start(float volume)
    {
        _value = _target = volume;
        _left = 0;
    }
    void aim(float volume)
    {
        if (volume == _target)
            return;
        _target = volume;
        _left = RAMP;
    }

    bool isSteady() const { return _left == 0; }
    float value() const { return _value; }
    /// Returns the volume for the next audio frame.
    float next()
    {
        if (_left > 0)
            _value = _left == 1 ? _target : _value + (_target - _value) / static_cast<float>(_left);
        _left -= _left > 0;
        return _value;
    }

private:
    static constexpr int RAMP = 700; // audio frames (16 ms), which smooths fades in steps of 20 ms

    float _value = 0;
    float _target = 0;
    int _left = 0;
};
