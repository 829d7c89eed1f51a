#pragma once

#include "ui/OAlert.h"

#include <functional>
#include <string>

/// Base of alerts with a picture in a frame, which usually shows the world's guide. Positions and text styles come from
/// the layout that the constructor names.
class PictureAlert : public OAlert {
protected:
    explicit PictureAlert(std::string layout) : _layout(std::move(layout)) {}

    /// Creates the background and the frame. The two texts are only stored here; `OAlert::createChildren` shows them.
    void createFrame(const std::string& title, const std::string& message);
    Ref<Button> createButton(const std::string& name, const std::string& label, std::function<void()> action);
    /// Adds the guide of world `map`, who looks sad if `isSorry` is true. All alerts use the layout of
    /// `ServerErrorAlert` for this.
    void createMascot(int map, bool isSorry = false);

private:
    const std::string _layout;
};
