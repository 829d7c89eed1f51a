#include "view/map/Dialogue.h"

#include "managers/AssetsManager.h"
#include "tween/Tween.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"

namespace {

constexpr double GROW = 0.2;
constexpr double BESIDE_LEFT = 40, BESIDE_RIGHT = 20, BELOW = 40;

} // namespace

Dialogue::Dialogue(int mapNo, const std::string& direction)
    : _isLeft(direction.starts_with('L')),
      _isAbove(direction.ends_with('T')),
      _animation(addChild(AssetsManager::current().createClip("dialogue" + direction, "Zone" + std::to_string(mapNo)))),
      _txtDialogue(addChild(DisplayUtil::createTextFieldFromStyle(
          LayoutManager::askStyle("MapScreen.txtDialogue" + std::to_string(mapNo)))))
{
    name = "dialogue";
    setTouchable(false);
    _animation->setLooping(false);
}

void Dialogue::update(const std::string& text, const Rect& character, Point foot, double scale)
{
    _txtDialogue->setText(text);
    const Rect bubble = _animation->bounds();
    // It grows out of the corner that is nearest to him.
    const Point corner{_isLeft ? _txtDialogue->width() : 0, _isAbove ? _txtDialogue->height() : 0};
    _txtDialogue->setPivot(corner.x, corner.y);
    _txtDialogue->setPosition(bubble.center() - Point{_txtDialogue->width() / 2, _txtDialogue->height() / 2} + corner);
    setPosition(_isLeft ? foot.x - bubble.width * scale - BESIDE_LEFT : foot.x + BESIDE_RIGHT,
                _isAbove ? character.y - bubble.height * scale : character.y + BELOW);
    setScale(scale);
}

Rect Dialogue::measure(const Matrix& space) const
{
    constexpr double SIDE = 32, EDGE = 33; // free around the paper; the tip reaches the other edge
    const Rect all = _animation->bounds();
    return space.around({all.x + SIDE, all.y + (_isAbove ? EDGE : 0), all.width - 2 * SIDE, all.height - EDGE});
}

void Dialogue::play(double seconds, std::function<void()> then)
{
    tweenFrom(*_txtDialogue, GROW, {.scale = 0, .alpha = 0});
    _animation->addListener<ClipEvent>(ClipEvent::named("stopAnimation"), *this, [this, seconds](const ClipEvent&) {
        _animation->stop();
        later(seconds, [this] { _animation->play(); });
        tween(*_txtDialogue, GROW, {.scale = 0, .alpha = 0}).after(seconds);
    });
    _animation->addListener<ClipEvent>(ClipEvent::COMPLETE, *this, [this, then = std::move(then)](const ClipEvent&) {
        dispose();
        if (then)
            then();
    });
    _animation->playFrom(1);
}
