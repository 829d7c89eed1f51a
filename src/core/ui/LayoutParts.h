#pragma once

#include "display/Image.h"
#include "display/NineSlice.h"
#include "text/TextField.h"
#include "ui/Button.h"
#include "ui/Group.h"
#include "utils/LayoutManager.h"

#include <string>

/// Creates the children of a view. Position, size and text style of each child come from the layout entry with the
/// names of the view and the child:
///
///     const LayoutParts parts(*this, "LogoutPanel");
///     parts.frame("imagesSupport");
///     parts.text("txtBody", texts.getLang("panel_logout_body"));
class LayoutParts {
public:
    LayoutParts(Container& view, std::string layout) : _view(view), _layout(std::move(layout)) {}

    std::string key(const std::string& name) const { return _layout + "." + name; }

    Ref<Image> image(const std::string& name, const std::string& texture) const;
    /// As large as possible within the rectangle in the layout, or within a part of it if the layout has a `fit`.
    Ref<Image> fittedImage(const std::string& name, const std::string& texture) const;
    /// A picture of the bird that guides the player through a world. `map`, the number of the world, is appended to
    /// both names. If there is no such picture or layout entry, that of world 1 is used.
    Ref<Image> mascot(const std::string& name, const std::string& texture, int map) const;
    /// A sunken area, as background for pictures.
    Ref<NineSlice> frame(const std::string& name, const std::string& texture = "panels/imagesSupport",
                         const Rect& grid = {50, 35, 210, 150}) const;
    /// A group for children side by side. The gap between them is in the layout.
    Ref<Group> row(const std::string& name) const;
    /// A group for children one below the other. The gap between them is in the layout.
    Ref<Group> column(const std::string& name) const;
    /// A group for children in a grid. The gaps and the number of rows or columns are in the layout.
    Ref<Group> grid(const std::string& name) const;
    Ref<TextField> text(const std::string& name, const std::string& text) const;
    Ref<Button> button(const std::string& name, const std::string& texture, const std::string& label,
                       Button::Action action) const;
    /// Adds any other child to the view, with the position and size from the layout.
    template <class T>
    Ref<T> add(const std::string& name, Ref<T> child) const
    {
        child->name = name;
        LayoutManager::apply(child.get(), key(name));
        return _view.addChild(child);
    }

protected:
    Container& _view;
    const std::string _layout;
};
