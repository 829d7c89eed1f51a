/*
 * Turns layout entries and textures into children of one view. Most methods build an object and
 * hand it to `add`, which names it, applies its entry and puts it into the view. The view is held
 * by reference and has to outlive this object.
 */
#include "ui/LayoutParts.h"

#include "managers/AssetsManager.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"

Ref<Image> LayoutParts::image(const std::string& name, const std::string& texture) const
{
    return add(name, make<Image>(AssetsManager::current().getTexture(texture)));
}

Ref<Image> LayoutParts::fittedImage(const std::string& name, const std::string& texture) const
{
    const Ref<Image> image = _view.addChild(make<Image>(AssetsManager::current().getTexture(texture)));
    // Without a `fit` entry the factor is 1, the whole rectangle. `shrinkOnly` is off so that
    // small pictures are enlarged too.
    const Value part = LayoutManager::ask(key(name))["fit"];
    AlignUtil::fit(LayoutManager::askRectangle(key(name)), image.get(),
                   {.shrinkOnly = false, .differencePercentage = part ? part.number() : 1});
    return image;
}

Ref<Image> LayoutParts::mascot(const std::string& name, const std::string& texture, int map) const
{
    std::string no = std::to_string(map);
    // The picture is checked first because its number also selects the layout entry. If world 3
    // has no picture, both names get "1"; if only its entry is absent, picture 3 is shown at the
    // place of entry 1.
    if (!AssetsManager::current().hasTexture(texture + no))
        no = "1";
    return image(LayoutManager::has(key(name + no)) ? name + no : name + "1", texture + no);
}

Ref<NineSlice> LayoutParts::frame(const std::string& name, const std::string& texture, const Rect& grid) const
{
    return add(name, make<NineSlice>(AssetsManager::current().getTexture(texture), grid));
}

Ref<Group> LayoutParts::row(const std::string& name) const
{
    return add(name, make<Group>(Group::HORIZONTAL_LAYOUT, LayoutManager::ask(key(name))["gap"].number()));
}

Ref<Group> LayoutParts::column(const std::string& name) const
{
    return add(name, make<Group>(Group::VERTICAL_LAYOUT, LayoutManager::ask(key(name))["gap"].number()));
}

Ref<Group> LayoutParts::grid(const std::string& name) const
{
    const Value layout = LayoutManager::ask(key(name));
    // The group is still empty here, so the setters below have no children to arrange yet; those
    // added later find the final settings.
    const Ref<Group> grid = add(name, make<Group>(Group::TILE_LAYOUT));
    grid->setHorizontalGap(layout["horizontalGap"].number());
    grid->setVerticalGap(layout["verticalGap"].number());
    // `requestedRows` takes precedence if the entry has both.
    if (layout["requestedRows"])
        grid->setRequestedRows(static_cast<int>(layout["requestedRows"].integer()));
    else
        grid->setRequestedColumns(static_cast<int>(layout["requestedColumns"].integer()));
    return grid;
}

Ref<TextField> LayoutParts::text(const std::string& name, const std::string& text) const
{
    // The field is built from its style instead of passing through `add`, so the name has to be
    // set here.
    const Ref<TextField> field =
        _view.addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle(key(name))));
    field->name = name;
    field->setText(text);
    return field;
}

Ref<Button> LayoutParts::button(const std::string& name, const std::string& texture, const std::string& label,
                                Button::Action action) const
{
    const Ref<Texture> skin = AssetsManager::current().getTexture(texture);
    // A button without a label needs no style entry. Otherwise the style is read from a separate
    // entry below the button's own, such as "LogoutPanel.btnOk.label".
    if (label.empty())
        return add(name, Button::createButton(skin, std::move(action)));
    return add(name,
               Button::createButton(skin, std::move(action), label, LayoutManager::askStyle(key(name + ".label"))));
}
