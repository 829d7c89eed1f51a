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

/// How a button's content is changed in one of its states.
struct ButtonEffect {
    std::optional<DisplayValues> vars = {}; // position, scale and so on of the content; if empty, they stay
    double duration = 0;                    // seconds for the change to this state
    double brightness = 0;
};
struct ButtonEffects {
    std::optional<ButtonEffect> up, over, down, disabled;
};

/// Every button of the game, to push or to toggle.
///
/// A tap only counts if the player had time to see what the button does. So a button ignores presses for a moment after
/// it has appeared or its price has changed, and a press is cancelled if the button changes below the finger.
///
/// Each state can have a skin, a label style and an effect. A state without a skin keeps the last one; a state without
/// a label style or an effect uses those of `UP_STATE`.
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
    /// A press is cancelled when the finger is farther from the button than this, in units of the stage.
    static constexpr double MAX_DRAG_DIST = 50;
    inline static Static<Ref<Filter>> DEFAULT_DROP_SHADOW;
    static Static<TextStyle> DEFAULT_STYLE;
    static const ButtonEffects DEFAULT_EFFECT;

    explicit Button(Ref<Texture> upSkin = nullptr, std::string label = "", bool isOneLine = false);

    static Ref<Button> createButton(Ref<Texture> skin, Action action = {}, std::string label = "",
                                    std::optional<TextStyle> labelStyle = {},
                                    const ButtonEffects& effects = DEFAULT_EFFECT, bool isOneLine = false);
    /// `skins` and `labelStyles` are those of `UP_STATE`, `OVER_STATE`, `DOWN_STATE` and `DISABLED_STATE`.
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

    /// Stretches the skin to this size. Only the part of the texture within `grid` is stretched, not its border.
    void resize(double width, double height, const Rect& grid);
    /// Lets the button grow and light up a few times, to draw the player's attention to it.
    void highlight(int times = 3, double duration = 0.2, bool size = true, bool brightness = true);
    void addShadow();
    void removeShadow();
    /// Adds a picture above skin and label. `fit` is its size as a part of the button's size; 0 keeps the picture's
    /// own.
    static Ref<Image> addIcon(Button& button, Ref<Texture> icon, std::string_view align = "alignLeft-alignMiddle",
                              std::optional<Point> offset = {}, double fit = 0);

    /// Called when a press was completed. A button that is to do something else has to be a new button, since the
    /// player may already be about to tap this one.
    Action action;
    /// The price as the player reads it; "" if the button costs nothing. After the price has changed, presses are
    /// ignored for longer than usual: a quick tap was meant for the old price.
    void setPrice(const std::string& price);
    static constexpr const char* AD_PRICE = "film"; // for `setPrice`: the player pays by watching an ad

    /// Whether a press on the object counts now. It doesn't until the player had time to see the object, which can be a
    /// button or any other.
    static bool isPressable(const DisplayObject& object);
    /// The time from which presses on the object count, in seconds (`Clock::seconds`). Each press that comes too early
    /// postpones it, since a player who goes on tapping has not looked at the screen.
    static double earliestPressTime(const DisplayObject& object);

    std::function<void(const TouchEvent&, Button&)> rawTouch; // called first for each touch event, also while disabled
    std::string sound{DEFAULT_SOUND};                         // "" for no sound
    double volume = 1;
    bool keepDownOnRollOut = false;
    bool isToggle = false;

    bool isEnabled() const { return _isEnabled; }
    void setEnabled(bool isEnabled);
    /// Like `setEnabled`, but a disabled button is grey instead of half transparent.
    void setEnabledOrGreyedOut(bool isUsable);
    bool isSelected() const { return _isSelected; }
    void setSelected(bool isSelected);

    Container& container() const { return *_container; }
    /// The object that shows the skin; null before the first skin is set.
    DisplayObject* support() const { return _background.get(); }
    TextField* labelField() const { return _labelField.get(); }

    void dispose() override;

private:
    /// When any button was last triggered, in seconds. Two fingers that tap two buttons at once trigger only one of
    /// them.
    inline static Static<double> _lastTriggerTime{-1};
    inline static Static<double> _lastIgnoredPressTime{0}; // in seconds; of any press that came too early to count

    const Ref<Container> _container;
    Ref<DisplayObject> _background;
    Ref<Texture> _shownSkin;
    Ref<TextField> _labelField;
    const Ref<ColorFilter> _brightnessFilter;
    std::array<Ref<Texture>, 8> _skins;
    std::array<std::optional<TextStyle>, 8> _labelStyles;
    ButtonEffects _effects;
    std::string _label;
    std::optional<Rect> _nineSliceGrid;
    Point _size;
    double _highlightBrightness = 0;
    bool _isOneLine;
    bool _wasStateApplied = false; // false until the constructor has shown the first state
    State _state = UP_STATE;
    std::string _price;
    int _touchId = 0;      // the id of the touch that presses the button
    double _pressTime = 0; // in seconds; the press does not count if the button has changed since
    bool _isEnabled = true;
    bool _isSelected = false;

    State stateWithoutTouch() const;
    void showSkin(State state);
    void applyEffect(State state);
    void refreshLabel();
    void applyBrightness(double brightness);
    void onTouch(const TouchEvent& event);
    void handleTouch(const Touch& touch);
    void press();
    void drag(const Touch& touch);
    void release();
    bool canTrigger() const;
    void applyHighlight();
};
