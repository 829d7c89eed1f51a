/*
 * Keeps the edited text as UTF-32 in `_text`, so the caret and the other end of the selection are
 * plain character indices, while callers and the drawn field get UTF-8. Edits and caret movements
 * end in `moveCaret`, which limits the index, keeps or drops the selection and lets `updateView`
 * place the children again. The focus is not stored here but asked of `Keyboard`. The stage
 * listeners for blinking and outside touches are added when the focus comes and removed when it
 * goes.
 */
#include "text/TextInput.h"

#include "display/Quad.h"
#include "display/Stage.h"
#include "text/Keyboard.h"
#include "text/TextField.h"
#include "text/Utf8.h"
#include "time/Clock.h"

namespace {

constexpr double CARET_WIDTH = 2;
constexpr Color SELECTION_COLOR = 0x7fdccf;
constexpr double BLINKS_PER_SECOND = 1; // how often the caret appears and disappears

Ref<TextField> createField()
{
    const Ref<TextField> line = make<TextField>(0, 0);
    line->setAutoSize(TextField::AutoSize::BOTH);
    line->setTouchable(false);
    return line;
}

// Drops control characters, so a pasted "a\tb" or "a\nb" becomes "ab" and the text stays on one
// line.
bool isPrintable(char32_t character)
{
    return character >= ' ' && character != 0x7f;
}

} // namespace

TextInput::TextInput(double width, double height)
    : _width(width),
      _height(height),
      _placeholder(createField()),
      _field(createField()),
      _selectionMark(make<Quad>(1, 1, SELECTION_COLOR)),
      _caretLine(make<Quad>(CARET_WIDTH, 1, 0x000000))
{
    for (const Ref<DisplayObject>& part : {Ref<DisplayObject>(_selectionMark), {_placeholder}, {_field}, {_caretLine}})
        addChild(part);
    listen(*this, TouchEvent::TOUCH, &TextInput::onTouch);
    listen(*this, DisplayEvent::REMOVED_FROM_STAGE, &TextInput::clearFocus);
    updateView();
}

TextInput::~TextInput() = default;

std::string TextInput::text() const
{
    return encodeUtf8(_text);
}

void TextInput::setText(std::string_view text)
{
    decodeUtf8(text, _text);
    std::erase_if(_text, [](char32_t character) { return !isPrintable(character); });
    // Also drops the selection, whose old indices could lie behind the end of the new text.
    moveCaret(_text.size(), false);
}

void TextInput::setFont(std::string_view font)
{
    _field->setFont(font);
    _placeholder->setFont(font);
    updateView();
}

void TextInput::setSize(double size)
{
    _field->setSize(size);
    _placeholder->setSize(size);
    updateView();
}

void TextInput::setColor(Color color)
{
    // Colours move no letters, so this needs no `updateView`, unlike the font and the size.
    _field->setColor(color);
    _placeholder->setColor(color);
    _caretLine->setColor(color);
}

bool TextInput::hasFocus() const
{
    // The first check lets `updateView` run without a keyboard, for example in the constructor.
    return Keyboard::exists() && Keyboard::current().focusedInput() == this;
}

void TextInput::takeFocus()
{
    if (!isDisposed())
        Keyboard::current().setFocus(this);
}

void TextInput::clearFocus()
{
    // Without this check, an input that leaves the stage or is disposed would take the focus from
    // another one.
    if (hasFocus())
        Keyboard::current().setFocus(nullptr);
}

void TextInput::onFocusGained()
{
    if (Stage* stage = this->stage()) {
        listen(*stage, TouchEvent::TOUCH, &TextInput::onStageTouch);
        listen(*stage, FrameEvent::FRAME, &TextInput::blinkCaret);
    }
    updateView();
    send(TextInputEvent::FOCUS_IN);
}

void TextInput::onFocusLost()
{
    if (Stage::exists()) {
        // Uses the current stage, since `stage()` may return null when the input loses the focus
        // by being removed.
        unlisten(Stage::current(), TouchEvent::TOUCH, &TextInput::onStageTouch);
        unlisten(Stage::current(), FrameEvent::FRAME, &TextInput::blinkCaret);
    }
    // The caret stays where it is; only the selection is dropped.
    moveCaret(_caretIndex, false);
    send(TextInputEvent::FOCUS_OUT);
}

void TextInput::onTouch(const TouchEvent& event)
{
    const Touch* touch = event.findTouch(*this);
    if (!touch || touch->phase == Touch::Phase::HOVER)
        return;
    const bool isNew = touch->phase == Touch::Phase::BEGAN;
    if (isNew)
        takeFocus();
    // A new touch sets both ends of the selection, and its later phases move only the caret.
    // Pressing at index 2 and dragging to 5 selects the characters 2 to 4.
    if (hasFocus())
        moveCaret(_field->characterAt(touch->positionIn(*_field).x), !isNew);
}

void TextInput::onStageTouch(const TouchEvent& event)
{
    // Only the beginning of a touch counts, so a drag that starts inside can leave the input
    // without ending the selection.
    for (const Touch& touch : event.touches)
        if (touch.phase == Touch::Phase::BEGAN && !touch.isOn(*this))
            return clearFocus();
}

void TextInput::blinkCaret()
{
    // Counts half periods and shows the caret in the even ones: 0.7 s gives 1 and hides it, 1.2 s
    // gives 2 and shows it.
    const double time = Clock::current().seconds() * 2 * BLINKS_PER_SECOND;
    _caretLine->setVisible(hasFocus() && static_cast<int64_t>(time) % 2 == 0);
}

void TextInput::type(std::string_view characters)
{
    std::u32string typed;
    decodeUtf8(characters, typed);
    std::erase_if(typed, [](char32_t character) { return !isPrintable(character); });
    // Input of control characters alone must not delete the selection or send `CHANGE`.
    if (!typed.empty())
        replaceSelection(typed);
}

void TextInput::press(TextKey key, bool isShiftHeld)
{
    const Ref<TextInput> kept = this; // a listener may release the last reference
    switch (key) {
    case TextKey::LEFT:
        // The index is unsigned: 0 - 1 would wrap to a huge number, which `moveCaret` would turn
        // into the end of the text.
        moveCaret(_caretIndex > 0 ? _caretIndex - 1 : 0, isShiftHeld);
        break;
    case TextKey::RIGHT:
        moveCaret(_caretIndex + 1, isShiftHeld);
        break;
    case TextKey::HOME:
        moveCaret(0, isShiftHeld);
        break;
    case TextKey::END:
        moveCaret(_text.size(), isShiftHeld);
        break;
    case TextKey::SELECT_ALL:
        _selectionStart = 0;
        moveCaret(_text.size(), true);
        break;
    case TextKey::BACKSPACE:
    case TextKey::DELETE:
        erase(key);
        break;
    case TextKey::ENTER:
    case TextKey::ESCAPE:
        clearFocus();
        break;
    }
    send(TextInputEvent::KEY, {.key = key});
}

void TextInput::erase(TextKey key)
{
    // Without a selection, selects the one character to delete: Backspace with the caret at 3 in
    // "abcd" selects and removes "c". At the edge of the text it returns without a `CHANGE`.
    if (_selectionStart == _caretIndex) {
        if (_caretIndex == (key == TextKey::BACKSPACE ? 0 : _text.size()))
            return;
        _selectionStart = key == TextKey::BACKSPACE ? _caretIndex - 1 : _caretIndex + 1;
    }
    replaceSelection({});
}

void TextInput::replaceSelection(std::u32string_view characters)
{
    // The caret can be at either end of the selection. In "hello" with the ends 4 and 1, typing
    // "ey" replaces "ell", which gives "heyo" and the caret index 3.
    const size_t first = std::min(_caretIndex, _selectionStart), end = std::max(_caretIndex, _selectionStart);
    _text.replace(first, end - first, characters);
    moveCaret(first + characters.size(), false);
    send(TextInputEvent::CHANGE);
}

void TextInput::moveCaret(size_t to, bool isSelecting)
{
    _caretIndex = std::min(to, _text.size());
    if (!isSelecting)
        _selectionStart = _caretIndex;
    updateView();
}

std::string TextInput::selectedText() const
{
    const size_t first = std::min(_caretIndex, _selectionStart), end = std::max(_caretIndex, _selectionStart);
    return encodeUtf8(std::u32string_view(_text).substr(first, end - first));
}

void TextInput::updateView()
{
    if (isDisposed())
        return;
    // Must come before the measuring below, which reads letter positions and the length from the
    // field.
    _field->setText(text());
    _placeholder->setVisible(_text.empty());
    for (const Ref<TextField>& line : {_field, _placeholder})
        line->setY((_height - line->localBounds().height) / 2);

    const double caret = _field->characterX(_caretIndex), length = _field->localBounds().width;
    const double room = _width - CARET_WIDTH;
    // With a room of 100 and the caret at 180, an `x` of 0 becomes -80, which puts the caret at
    // the right edge. The inner `max` keeps the upper limit from falling below the lower one if
    // the room is negative, as `std::clamp` requires.
    double x = std::clamp(_field->x(), -caret, std::max(room - caret, -caret)); // scrolls so that the caret is visible
    x = std::min(0.0, std::max(x, room - length));                              // no empty space behind a long text
    _field->setX(x);

    const double selection = _field->characterX(_selectionStart);
    // The quad measures 1 by 1, so the scale factors are its size in the input's coordinates.
    _selectionMark->setMatrix(
        {std::abs(selection - caret), 0, 0, _field->height(), x + std::min(caret, selection), _field->y()});
    _selectionMark->setVisible(hasFocus() && _selectionStart != _caretIndex);
    _caretLine->setMatrix({1, 0, 0, _field->height(), x + caret, _field->y()});
    _caretLine->setVisible(hasFocus());
    setClip(Rect{0, 0, _width, _height});
}

void TextInput::setWidth(double width)
{
    // Written as a negation so that NaN is refused too.
    if (!(width >= 0))
        return;
    // `_width` is the length before scaling: at a scale of 2, a requested 100 is stored as 50.
    _width = scaleX() == 0 ? width : width / std::abs(scaleX());
    updateView();
}

void TextInput::setHeight(double height)
{
    if (!(height >= 0))
        return;
    _height = scaleY() == 0 ? height : height / std::abs(scaleY());
    updateView();
}

Rect TextInput::transformedBounds(const Matrix& space) const
{
    // Uses the input's own rectangle, so a long text that is scrolled and clipped does not enlarge
    // the bounds.
    return space.boundsOf({0, 0, _width, _height});
}

DisplayObject* TextInput::hitTest(Point local)
{
    return DisplayObject::hitTest(local);
}

void TextInput::dispose()
{
    // Must come first, because `updateView` does nothing any more once the input is disposed.
    clearFocus();
    Container::dispose();
}
