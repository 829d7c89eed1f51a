#pragma once

#include "base/Static.h"
#include "display/ColorFilter.h"
#include "display/Container.h"
#include "display/Image.h"
#include "display/Texture.h"
#include "text/TextField.h"
#include "touch/Touch.h"
#include "tween/DisplayValues.h"
#include "utils/TextStyle.h"

#include <array>
#include <functional>
#include <optional>

/// What a state of a button does to its looks.
struct ButtonEffect {
    std::optional<DisplayValues> vars = {}; // where its content moves; none leaves it
    double duration = 0;                    // seconds
    double brightness = 0;
};
struct ButtonEffects {
    std::optional<ButtonEffect> up, over, down, disabled;
};

/// The game's one button, to push or to toggle. A tap means what the button was when the finger came down, if there had
/// been time to see that: what has only just come, or asks for another price, takes none, and whatever changes under a
/// finger takes its tap away.
///
/// It has a picture, a label and an effect for each of its states; where one is missing the last picture, the label's
/// and the effect's "up" form serve.
class Button : public Container {
public:
    enum State {
        UP_STATE,
        OVER_STATE,
        DOWN_STATE,
        DISABLED_STATE,
        SELECTED_UP_STATE,
        SELECTED_OVER_STATE,
        SELECTED_DOWN_STATE,
        SELECTED_DISABLED_STATE
    };
    struct Event {
        static constexpr EventType<Event> TRIGGERED{"triggered"}; // a press was completed
        static constexpr EventType<Event> CHANGE{"change"};       // a toggle was selected or unselected
    };
    using Action = std::function<void()>;

    static constexpr const char* DEFAULT_SOUND = "buttonSound";
    /// How far a pressed finger may leave the button before the press is off.
    static constexpr double MAX_DRAG_DIST = 50;
    inline static Static<Ref<Filter>> DEFAULT_DROP_SHADOW;
    static Static<TextStyle> DEFAULT_STYLE;
    static const ButtonEffects DEFAULT_EFFECT;

    explicit Button(Ref<Texture> upSkin = nullptr, std::string label = "", bool isOneLine = false);

    static Ref<Button> createButton(Ref<Texture> skin, Action action = {}, std::string label = "",
                                    std::optional<TextStyle> labelStyle = {},
                                    const ButtonEffects& effects = DEFAULT_EFFECT, bool isOneLine = false);
    /// The skins and styles of up, over, down and disabled.
    static Ref<Button> createStatesButton(const std::array<Ref<Texture>, 4>& skins, Action action = {},
                                          std::string label = "", const std::vector<TextStyle>& labelStyles = {});
    static Ref<Button> createToggleButton(Ref<Texture> skin, Ref<Texture> selectedSkin, Action action = {},
                                          std::string label = "", std::optional<TextStyle> labelStyle = {},
                                          std::optional<TextStyle> selectedLabelStyle = {},
                                          const ButtonEffects& effects = DEFAULT_EFFECT);

    void changeState(State state);
    State currentState() const { return _state; }
    void setSkin(State state, Ref<Texture> skin);
    void setLabelStyle(State state, const TextStyle& style);
    void setEffects(const ButtonEffects& effects) { _effects = effects; }
    const std::string& label() const { return _label; }
    void setLabel(const std::string& label);

    /// Stretches the skin to this size, around the field that the grid names.
    void resize(double width, double height, const Rect& grid);
    /// Draws the eye: the button grows and lights up so many times.
    void highlight(int times = 3, double duration = 0.2, bool size = true, bool brightness = true);
    void addShadow();
    void removeShadow();
    /// A picture above skin and label. With `fit` it takes that part of the button's size.
    static Ref<Image> addIcon(Button& button, Ref<Texture> icon, std::string_view align = "alignLeft-alignMiddle",
                              std::optional<Point> offset = {}, double fit = 0);

    Action action; // for good: what does something else is another button
    /// What it asks for, as the player reads it; "" is free. Whoever taps quickly means what was there before, so a new
    /// price needs a longer look.
    void setPrice(const std::string& price);
    static constexpr const char* FILM = "film";

    /// Whether a finger that comes down now means this object, a button or anything else: there was time to see it.
    static bool isSeen(const DisplayObject& object);
    /// When that is so, in seconds of the clock. Whoever goes on tapping before has not looked.
    static double seenFrom(const DisplayObject& object);

    std::function<void(const TouchEvent&, Button&)> rawTouch; // hears of every touch first
    std::string sound{DEFAULT_SOUND};                         // "" for none
    double volume = 1;
    bool keepDownOnRollOut = false;
    bool isToggle = false;

    bool isEnabled() const { return _isEnabled; }
    void setEnabled(bool isEnabled);
    /// The same, but what can't be used is grey, and as solid as its neighbours.
    void setUsable(bool isUsable);
    bool isSelected() const { return _isSelected; }
    void setSelected(bool isSelected);

    Container& container() const { return *_container; }
    /// The skin; none before there is one.
    DisplayObject* support() const { return _support.get(); }
    TextField* labelField() const { return _labelField.get(); }

    void dispose() override;

private:
    /// When a button last did something, in seconds. Two fingers on two buttons press only one of them.
    inline static Static<double> _lastAction{-1};
    inline static Static<double> _lastHastyTap{0};

    const Ref<Container> _container;
    Ref<DisplayObject> _support;
    Ref<Texture> _shownSkin;
    Ref<TextField> _labelField;
    const Ref<ColorFilter> _light;
    std::array<Ref<Texture>, 8> _skins;
    std::array<std::optional<TextStyle>, 8> _labelStyles;
    ButtonEffects _effects;
    std::string _label;
    std::optional<Rect> _grid;
    Point _size;
    double _pulse = 0;
    bool _isOneLine;
    bool _isShown = false; // it looks like its state; not yet while it is made
    State _state = UP_STATE;
    std::string _price;
    int _finger = 0;       // that presses it
    double _pressedAt = 0; // seconds
    bool _isEnabled = true;
    bool _isSelected = false;

    State restingState() const;
    void showSkin(State state);
    void applyEffect(State state);
    void refreshLabel();
    void light(double brightness);
    void onTouch(const TouchEvent& event);
    void takeTouch(const Touch& touch);
    void press();
    void drag(const Touch& touch);
    void release();
    bool isMeant() const;
    void showPulse();
};
