#pragma once

#include "view/components/WorldButton.h"

#include <functional>
#include <vector>

struct TouchEvent;

/// A list of all worlds, which the player can scroll. At first, the newest world that the player has reached is in the
/// middle of the screen.
class Worlds : public Container {
public:
    explicit Worlds(std::function<void(int no)> onSelect);

    std::vector<BubbleVO> getCurrentMapAsTutorialBubble();

private:
    struct Drag {
        double startTouchY;
        double startListY;
    };
    Ref<Container> _worldList;
    Ref<WorldButton> _newestWorld;
    std::optional<Drag> _listDrag;

    void createButtons(const std::function<void(int no)>& onSelect);
    void createRoute(int no, bool isClosed);
    void scrollTo(double y);
    void onTouch(const TouchEvent& event);
    void dragListBy(double distance);
};
