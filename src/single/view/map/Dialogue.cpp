/*
 * Shows a speech bubble: a clip whose nested "paper" part receives the text. The paper's content
 * is moved sideways by a signed offset, which `transformedBounds` takes into account. `play` runs
 * the clip once, with a pause for reading where the clip asks for it.
 */
#include "view/map/Dialogue.h"

#include "managers/AssetsManager.h"
#include "text/TextField.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"

// A direction that starts with "L" moves the paper right, any other moves it left: a slide of 20
// gives 20 for "LT" and -20 for "RT".
Dialogue::Dialogue(int mapNo, const std::string& direction, const std::string& text, double slide)
    : _paperOffsetFromTip(direction.starts_with('L') ? slide : -slide),
      _animation(
          addChild(AssetsManager::current().createClipOrEmpty("dialogue" + direction, "Zone" + std::to_string(mapNo))))
{
    name = "dialogue";
    setTouchable(false);
    _animation->setLooping(false);
    Clip* paper = _animation->nestedClip("paper");
    // Without this part the bubble has no text, but it still plays.
    if (!paper)
        return;
    const Ref<TextField> words = paper->addChild(DisplayUtil::createTextFieldFromStyle(
        LayoutManager::askStyle("MapScreen.txtDialogue" + std::to_string(mapNo))));
    words->name = "txtDialogue";
    words->setText(text);
    // Centres the text on the paper's origin, which needs the size after `setText`.
    words->setPosition(-words->width() / 2, -words->height() / 2);
    // The text is already a child, so it moves along with the paper.
    for (const Ref<DisplayObject>& part : paper->children())
        part->setX(part->x() + _paperOffsetFromTip);
}

Rect Dialogue::transformedBounds(const Matrix& space) const
{
    const Rect area = _animation->bounds();
    return space.boundsOf({area.x + _paperOffsetFromTip, area.y, area.width, area.height});
}

void Dialogue::play(double seconds, std::function<void()> then)
{
    // The clip halts at its own event and continues from that frame after `seconds`.
    _animation->addListener<ClipEvent>(ClipEvent::named("stopAnimation"), *this, [this, seconds](const ClipEvent&) {
        _animation->stop();
        later(seconds, [this] { _animation->play(); });
    });
    // `then` must not be empty, because calling an empty `std::function` throws.
    _animation->addListener<ClipEvent>(ClipEvent::COMPLETE, *this,
                                       [then = std::move(then)](const ClipEvent&) { then(); });
    _animation->playFrom(1);
}
