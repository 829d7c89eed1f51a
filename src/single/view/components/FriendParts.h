#pragma once

#include "touch/ScrollContainer.h"
#include "ui/Parts.h"

#include <functional>
#include <string>

/// Makes what all views of friends share: their pictures and names, a tick to choose them by, the way to sign in.
class FriendParts : public Parts {
public:
    using Parts::Parts;

    /// A head without a face, until the picture has come. A frame hides its corners.
    Ref<Image> photo(const std::string& name, const std::string& address) const;
    /// The same with round corners.
    Ref<Container> roundPhoto(const std::string& name, const std::string& address, double radius) const;

    /// A name, alone or within a phrase. One too long to be read loses its end.
    using Phrase = std::function<std::string(const std::string& friendName)>;
    Ref<TextField> friendName(const std::string& name, const std::string& friendName, const Phrase& phrase = {}) const;

    Ref<Button> tick(const std::string& name, const std::string& label = "", Button::Action action = {}) const;
    /// A window on a longer list, with a thumb if it goes down.
    Ref<ScrollContainer> scroller(const std::string& name,
                                  ScrollContainer::Direction direction = ScrollContainer::Direction::DOWN) const;

    /// Stands in for the friends of a player who is not signed in. What shows it closes when he does that.
    void login(const std::function<void()>& closeHost) const;
};
