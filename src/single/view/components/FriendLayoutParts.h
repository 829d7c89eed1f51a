#pragma once

#include "touch/ScrollContainer.h"
#include "ui/LayoutParts.h"

#include <functional>
#include <string>

/// Creates the parts that views of friends have in common: photos, names, checkboxes, and the button for signing in.
class FriendLayoutParts : public LayoutParts {
public:
    using LayoutParts::LayoutParts;

    /// Shows a default picture until the photo is loaded. The corners have to be covered by a frame.
    Ref<Image> photo(const std::string& name, const std::string& address) const;
    /// Shows a default picture until the photo is loaded, both with round corners.
    Ref<Container> roundPhoto(const std::string& name, const std::string& address, double radius) const;

    /// Creates a text from a friend's name. By default the text is only the name. A name that is too long is shortened.
    using NameFormatter = std::function<std::string(const std::string& friendName)>;
    Ref<TextField> friendName(const std::string& name, const std::string& friendName,
                              const NameFormatter& formatName = {}) const;

    Ref<Button> checkbox(const std::string& name, const std::string& label = "", Button::Action action = {}) const;
    /// A scrollable area, with a scroll bar if it is vertical.
    Ref<ScrollContainer>
    scrollContainer(const std::string& name,
                    ScrollContainer::Direction direction = ScrollContainer::Direction::VERTICAL) const;

    /// Creates a button that replaces the friends while the player is not signed in. `closeHost` is called when the
    /// player taps the button, and closes the panel.
    void addSignInButton(const std::function<void()>& closeHost) const;
};
