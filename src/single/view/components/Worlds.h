#pragma once

#include "view/components/WorldButton.h"

#include <functional>
#include <vector>

struct TouchEvent;

/// A list of all worlds, which the player can scroll. It begins with the newest world that the player has reached in
/// the middle.
class Worlds : public Container {
public:
    explicit Worlds(std::function<void(int no)> onSelect);

    std::vector<BubbleVO> getCurrentMapAsTutorialBubble();

private:
    struct Drag {
        double finger; // the position where the drag began
        double list;
    };
    Ref<Container> _list;
    Ref<WorldButton> _current;
    std::optional<Drag> _drag;

    void createButtons(const std::function<void(int no)>& onSelect);
    void createRoute(int no, bool isClosed);
    void placeList(double y);
    void onTouch(const TouchEvent& event);
    void dragBy(double distance);
};
