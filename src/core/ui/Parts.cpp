/*
 * Builds a view's children from textures and strings, and sets them up from the layout entries
 * under the view's prefix. Most methods hand a new child to `place`, which names it, applies its
 * entry and only then adds it to the view. `fitted` and `text` add the child themselves, because
 * they read the entry as a box or as a text style.
 */
#include "ui/Parts.h"

#include "managers/AssetsManager.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"

Ref<Image> Parts::image(const std::string& name, const std::string& texture) const
{
    return place(name, make<Image>(AssetsManager::current().getTexture(texture)));
}

Ref<Image> Parts::fitted(const std::string& name, const std::string& texture) const
{
    const Ref<Image> image = _view.addChild(make<Image>(AssetsManager::current().getTexture(texture)));
    // Without `fit` the image may take up the whole box. As `shrinkOnly` is off, a small texture
    // is enlarged too.
    const Value part = LayoutManager::ask(key(name))["fit"];
    AlignUtil::fit(LayoutManager::askRectangle(key(name)), image.get(),
                   {.shrinkOnly = false, .differencePercentage = part ? part.number() : 1});
    return image;
}

Ref<Image> Parts::mascot(const std::string& name, const std::string& texture, int map) const
{
    // With `map` 3 this is "3", or "1" if that texture is not loaded. The place is looked up with
    // the number chosen here, so a replaced picture also takes the place, and the child's name,
    // that end in "1".
    std::string no = std::to_string(map);
    if (!AssetsManager::current().hasTexture(texture + no))
        no = "1";
    return image(LayoutManager::has(key(name + no)) ? name + no : name + "1", texture + no);
}

Ref<NineSlice> Parts::frame(const std::string& name, const std::string& texture, const Rect& grid) const
{
    return place(name, make<NineSlice>(AssetsManager::current().getTexture(texture), grid));
}

Ref<Group> Parts::row(const std::string& name) const
{
    return place(name, make<Group>(Group::HORIZONTAL_LAYOUT, LayoutManager::ask(key(name))["gap"].number()));
}

Ref<Group> Parts::column(const std::string& name) const
{
    return place(name, make<Group>(Group::VERTICAL_LAYOUT, LayoutManager::ask(key(name))["gap"].number()));
}

Ref<Group> Parts::grid(const std::string& name) const
{
    const Value layout = LayoutManager::ask(key(name));
    const Ref<Group> grid = place(name, make<Group>(Group::TILE_LAYOUT));
    grid->setHorizontalGap(layout["horizontalGap"].number());
    grid->setVerticalGap(layout["verticalGap"].number());
    // Rows take precedence: if the layout has both values, the columns are not read.
    if (layout["requestedRows"])
        grid->setRequestedRows(static_cast<int>(layout["requestedRows"].whole()));
    else
        grid->setRequestedColumns(static_cast<int>(layout["requestedColumns"].whole()));
    return grid;
}

Ref<TextField> Parts::text(const std::string& name, const std::string& text) const
{
    const Ref<TextField> field =
        _view.addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle(key(name))));
    field->name = name;
    field->setText(text);
    return field;
}

Ref<Button> Parts::button(const std::string& name, const std::string& texture, const std::string& label,
                          Button::Action action) const
{
    const Ref<Texture> skin = AssetsManager::current().getTexture(texture);
    // Without a label no style is asked for. Otherwise a button "btnOk" in the layout
    // "LogoutPanel" takes it from "LogoutPanel.btnOk.label".
    if (label.empty())
        return place(name, Button::createButton(skin, std::move(action)));
    return place(name,
                 Button::createButton(skin, std::move(action), label, LayoutManager::askStyle(key(name + ".label"))));
}
