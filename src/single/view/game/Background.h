#pragma once

#include "base/Static.h"
#include "codec/Value.h"
#include "display/Container.h"
#include "display/Image.h"
#include "events/GameEvent.h"

#include <string>
#include <vector>

/// The picture behind the board, which depends on the level. The levels of a live event have a picture of their own.
class Background : public Container {
public:
    /// The last level in which each picture is shown.
    inline static Static<std::vector<int>> BACKGROUNDS;
    static void readTuning(const Value& data);

    explicit Background(EventSender& dispatcher);

    static std::string getBackgroundForLevel(int level, const std::string& mode);
    /// Gives a view the same position and scale as the background picture.
    void setLikeBg(DisplayObject& view) const;

private:
    Ref<Image> _picture;

    void onStartGame(const GameEvent::AttemptStart& event);
    void onResize();
};
