#pragma once

#include "display/Image.h"
#include "display/NineSlice.h"
#include "text/TextField.h"
#include "ui/Button.h"
#include "ui/Group.h"
#include "utils/LayoutManager.h"

#include <string>

/// Makes a view's children, each at the place that the layout has under the view's name and the child's:
///
///     const Parts parts(*this, "LogoutPanel");
///     parts.frame("imagesSupport");
///     parts.text("txtBody", texts.getLang("panel_logout_body"));
class Parts {
public:
    Parts(Container& view, std::string layout) : _view(view), _layout(std::move(layout)) {}

    std::string key(const std::string& name) const { return _layout + "." + name; }

    Ref<Image> image(const std::string& name, const std::string& texture) const;
    /// As large as the place's box allows, or the part of it that the layout names as `fit`.
    Ref<Image> fitted(const std::string& name, const std::string& texture) const;
    /// The character of a map, whose number ends the texture's name; Kel while its pictures are not loaded. One that
    /// has no place of its own takes his.
    Ref<Image> mascot(const std::string& name, const std::string& texture, int map) const;
    /// The sunken field behind pictures.
    Ref<NineSlice> frame(const std::string& name, const std::string& texture = "panels/imagesSupport",
                         const Rect& grid = {50, 35, 210, 150}) const;
    /// Side by side, with the gap that stands with the place.
    Ref<Group> row(const std::string& name) const;
    /// One below the other.
    Ref<Group> column(const std::string& name) const;
    /// With the gaps, rows or columns that stand with the place.
    Ref<Group> grid(const std::string& name) const;
    Ref<TextField> text(const std::string& name, const std::string& text) const;
    Ref<Button> button(const std::string& name, const std::string& texture, const std::string& label,
                       Button::Action action) const;
    /// Any other child.
    template <class T>
    Ref<T> place(const std::string& name, Ref<T> child) const
    {
        child->name = name;
        LayoutManager::apply(child.get(), key(name));
        return _view.addChild(child);
    }

protected:
    Container& _view;
    const std::string _layout;
};
