/*
 * Builds six groups of coloured quads through one helper that varies layout, alignment and number
 * of children, then puts a caption below the middle of each group.
 */
#include "GameSample.h"
#include "display/Quad.h"
#include "ui/Group.h"

namespace {

/// Shows a column, a row and a grid, each with different alignments.
struct Groups : GameSample {
    void showContent() override
    {
        show("column, right", 30, 30, Group::VERTICAL_LAYOUT, AlignUtil::ALIGN_RIGHT, 4);
        show("column, centred", 200, 30, Group::VERTICAL_LAYOUT, AlignUtil::ALIGN_CENTER, 4);
        show("row, bottom", 380, 30, Group::HORIZONTAL_LAYOUT, AlignUtil::ALIGN_BOTTOM, 4);
        show("row, middle", 680, 30, Group::HORIZONTAL_LAYOUT, AlignUtil::ALIGN_MIDDLE, 4);
        // Seven tiles cannot fill a grid of several rows and columns, so a row stays short and its
        // alignment shows.
        show("grid", 380, 180, Group::TILE_LAYOUT, AlignUtil::ALIGN_NONE, 7);
        show("grid, short rows centred", 680, 180, Group::TILE_LAYOUT, AlignUtil::ALIGN_CENTER, 7);
    }

private:
    void show(const char* name, double x, double y, const char* layout, std::string_view align, int count)
    {
        const Ref<Group> group = addChild(make<Group>(layout, 10, align));
        const Color colors[] = {0xE5482F, 0x1FA6B4, 0xFFB62B, 0x7E55B8};
        // Unequal sizes make the alignment visible: widths run 40, 55, 70, 40 and heights 40, 60,
        // 40, 60. Grid tiles are all 60 wide.
        for (int i = 0; i < count; ++i)
            group->addChild(
                make<Quad>(layout == Group::TILE_LAYOUT ? 60 : 40 + i % 3 * 15, 40 + i % 2 * 20, colors[i % 4]));
        group->setPosition(x, y);
        // The bounds are read only after the children are added and the group is placed, since the
        // caption depends on both.
        const Rect bounds = group->bounds();
        label(name, bounds.center().x, bounds.bottom() + 8);
    }
};

const Sample::Page page("groups", "Groups lay out their children", make<Groups>);

} // namespace
