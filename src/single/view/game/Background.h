#pragma once

#include "base/Static.h"
#include "codec/Value.h"
#include "display/Container.h"
#include "display/Image.h"
#include "events/GameEvent.h"

#include <string>
#include <vector>

/// The landscape behind the board. It changes with the worlds.
class Background : public Container {
public:
    /// The last level of each picture.
    inline static Static<std::vector<int>> BACKGROUNDS;
    static void readTuning(const Value& data);

    explicit Background(EventSender& dispatcher);

    static std::string getBackgroundForLevel(int level, const std::string& mode);
    /// Lays a view over it, in the same place and size.
    void setLikeBg(DisplayObject& view) const;

private:
    Ref<Image> _picture;

    void onStartGame(const GameEvent::Start& event);
    void onResize();
};
