#pragma once

#include "ui/OAlert.h"

#include <functional>
#include <string>

/// An alert with a picture in a frame, of the map's character as a rule. Its places and styles are those of its layout,
/// which bears its name.
class PictureAlert : public OAlert {
protected:
    explicit PictureAlert(std::string layout) : _layout(std::move(layout)) {}

    /// The plate, the frame and the texts; the texts are written by `createChildren` of `OAlert`.
    void createFrame(const std::string& title, const std::string& message);
    Ref<Button> createButton(const std::string& name, const std::string& label, std::function<void()> action);
    /// Alerts share the places of the picture.
    void createMascot(int map, bool isSorry = false);

private:
    const std::string _layout;
};
