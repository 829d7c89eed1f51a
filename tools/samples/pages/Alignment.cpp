/*
 * Draws coloured quads, lets `AlignUtil` place or scale them, and labels the results. The
 * constructor sets the stage size and then fills three areas: nine alignments at the upper left,
 * four fits at the upper right, and placements near stage edges below. Labels take their position
 * from the bounds after the move, so they show where a quad really ended up.
 */
#include "Sample.h"
#include "display/Quad.h"
#include "utils/AlignUtil.h"

namespace {

constexpr Color FRAME_COLOR = 0xFFE9C0, ALIGNED_COLOR = 0x1FA6B4, REGION_COLOR = 0xF2644A;

/// Shows `AlignUtil`: objects aligned within a frame, objects scaled to fit into a frame, and explanations placed
/// beside a region where there is enough space.
struct Alignment : Sample {
    Alignment()
    {
        // Set before the parts are drawn, because `placeAround` and `keepOnScreen` are not given a
        // stage size.
        AlignUtil::STAGE_WIDTH = WIDTH;
        AlignUtil::STAGE_HEIGHT = HEIGHT;
        showWords();
        showFits();
        showSides();
    }

private:
    Ref<Quad> put(const Rect& place, Color color)
    {
        const Ref<Quad> quad = addChild(make<Quad>(place.width, place.height, color));
        quad->setPosition(place.x, place.y);
        return quad;
    }

    void showWords()
    {
        const Ref<Quad> frame = put({30, 40, 420, 250}, FRAME_COLOR);
        for (const std::string_view horizontal : {"alignLeft", "alignCenter", "alignRight"})
            for (const std::string_view vertical : {"alignTop", "alignMiddle", "alignBottom"}) {
                const Ref<Quad> thing = put({0, 0, 130, 36}, ALIGNED_COLOR);
                thing->setPivot(65, 18); // alignment uses the visible bounds, wherever the pivot is
                AlignUtil::align(*frame, thing.get(), std::string(horizontal) + "-" + std::string(vertical));
                const Point middle = thing->bounds().center();
                // Cutting five characters removes "align", so "alignLeft" becomes "Left".
                // Subtracting 13, half of a label's height of 26, centers the text vertically.
                label(std::string(horizontal.substr(5)) + " " + std::string(vertical.substr(5)), middle.x,
                      middle.y - 13)
                    ->setColor(0xFFF8E6);
            }
        label("align", 240, 295);
    }

    void showFits()
    {
        const std::pair<const char*, AlignUtil::Fit> fits[] = {
            {"fit: only shrinks", {}},
            {"grows, too", {.shrinkOnly = false}},
            {"grows to 0.8 of it", {.shrinkOnly = false, .differencePercentage = 0.8}},
            {"covers it", {.shrinkOnly = false, .invertFit = true}}};
        for (int i = 0; i < 4; ++i) {
            // Integer division and remainder make two columns: i = 3 gives x = 730 and y = 180.
            const double x = 500 + i % 2 * 230, y = 40 + i / 2 * 140;
            const Ref<Quad> frame = put({x, y, 190, 90}, FRAME_COLOR);
            const Ref<Quad> thing = put({0, 0, 60, 40}, ALIGNED_COLOR);
            thing->setAlpha(0.7);
            AlignUtil::fit(*frame, thing.get(), fits[i].second);
            // To cover 190 by 90 in its own proportions, a 60 by 40 quad grows to about 190 by
            // 127. Centered, it ends about 108 below the frame's top, so this label moves down to
            // 112.
            label(fits[i].first, x + 95, y + (i == 3 ? 112 : 95));
        }
    }

    /// Each small stage has a highlighted region. The explanation is placed where there is enough space.
    void showSides()
    {
        // The second region touches the left edge of the stage, which leaves no space on that
        // side.
        const Rect regions[] = {{330, 400, 90, 60}, {0, 520, 90, 60}};
        for (const Rect& region : regions) {
            put(region, REGION_COLOR);
            const Ref<Quad> bubble = put({0, 0, 200, 70}, ALIGNED_COLOR);
            const std::string_view side = AlignUtil::placeAround(region, bubble.get(), {12, 0});
            const Point middle = bubble->bounds().center();
            label("placeAround: " + std::string(side.substr(5)), middle.x, middle.y - 13)->setColor(0xFFF8E6);
        }
        // Starts partly outside: it would reach to 1070 by 670 on a stage of 960 by 640.
        const Ref<Quad> lost = put({WIDTH - 90, HEIGHT - 40, 200, 70}, ALIGNED_COLOR);
        AlignUtil::keepOnScreen(*lost, {10, 10});
        const Point middle = lost->bounds().center();
        label("keepOnScreen", middle.x, middle.y - 13)->setColor(0xFFF8E6);
    }
};

const Sample::Page page("alignment", "Alignment: in a frame, into a frame, beside a thing", make<Alignment>);

} // namespace
