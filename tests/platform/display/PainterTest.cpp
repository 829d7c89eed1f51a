/*
 * Draws small scenes into a hidden window and compares single pixels or whole frames with the
 * expected colours. The Canvas fixture gives each test a new window, stage and painter. A test
 * builds its objects, calls show() to draw them and read the window back, and then looks at the
 * pixels in shown. A frame that is skipped leaves the old pixels there, which is why some tests
 * also check the result of show(). The last test needs no expected colours: it compares frames
 * drawn with reuse to forced new ones.
 */
#include "codec/Picture.h"
#include "display/BlurFilter.h"
#include "display/ColorFilter.h"
#include "display/FrameSequence.h"
#include "display/GlowFilter.h"
#include "display/Image.h"
#include "display/NineSlice.h"
#include "display/Quad.h"
#include "display/RenderTexture.h"
#include "display/ShadowFilter.h"
#include "display/Shape.h"
#include "display/TextureAtlas.h"
#include "platform/codec/Formats.h"
#include "platform/display/Canvas.h"

#include <functional>
#include <numbers>
#include <random>

namespace {

constexpr Color RED = 0xff0000, GREEN = 0x00ff00, BLUE = 0x0000ff, WHITE = 0xffffff;

/// Creates a picture from the colours of its pixels, row by row.
Pixels pixelsOf(int width, std::initializer_list<Color> colors)
{
    // The height is the number of colours divided by the width, so the rows must be complete. Each
    // colour is split by shifts of 16, 8 and 0, and an alpha of 255 follows the last part:
    // 0xff0000 becomes 255, 0, 0, 255.
    Pixels pixels{width, static_cast<int>(colors.size()) / width, {}};
    for (const Color color : colors)
        for (const int shift : {16, 8, 0})
            pixels.rgba.push_back(static_cast<uint8_t>(color >> shift)), shift ? void() : pixels.rgba.push_back(255);
    return pixels;
}

TEST_F(Canvas, draws_objects_at_their_positions_and_in_their_order)
{
    stage->setColor(0x102030);
    const Ref<Quad> low = stage->addChild(make<Quad>(20, 20, RED)), high = stage->addChild(make<Quad>(20, 20, GREEN));
    low->setPosition(10, 10);
    high->setPosition(20, 20);
    EXPECT_TRUE(show());
    // The low quad covers the pixels 10 to 29 and the high one 20 to 39. Right and lower edges are
    // exclusive, so 40 shows the stage again.
    EXPECT_EQ(colorAt(9, 9), 0x102030u);
    EXPECT_EQ(colorAt(10, 10), RED);
    EXPECT_EQ(colorAt(20, 20), GREEN);
    EXPECT_EQ(colorAt(39, 39), GREEN);
    EXPECT_EQ(colorAt(40, 40), 0x102030u);
    EXPECT_FALSE(show()) << "an unchanged stage must not be drawn again";
    stage->moveToTop(*low);
    EXPECT_TRUE(show());
    EXPECT_EQ(colorAt(20, 20), RED);
}

TEST_F(Canvas, scales_the_stage_to_its_viewport)
{
    const Ref<Quad> quad = stage->addChild(make<Container>())->addChild(make<Quad>(8, 8, RED));
    quad->setPosition(8, 8);
    show();
    EXPECT_EQ(colorAt(16, 16), 0u);
    // Now 32 units fill the 64 pixels of the viewport. The quad from 8 to 16 is doubled and covers
    // the pixels 16 to 31.
    stage->setSize(32, 32);
    EXPECT_TRUE(show());
    EXPECT_EQ(colorAt(15, 15), 0u);
    EXPECT_EQ(colorAt(31, 31), RED);

    // A second stage with a viewport of its own. Its quad is much larger than the 10 pixels from
    // 20 to 29 and must be cut off there, so that the red quad of the first layer remains visible
    // around it.
    const Ref<Stage> overlay = make<Stage>(10, 10);
    overlay->addChild(make<Quad>(100, 100, GREEN));
    painter.drawFrame(std::array{Painter::Layer{*stage, {0, 0, 64, 64}}, Painter::Layer{*overlay, {20, 20, 10, 10}}},
                      64, 64);
    // Read by hand, because show() draws a single layer.
    shown = window->readPixels();
    EXPECT_EQ(colorAt(19, 19), RED);
    EXPECT_EQ(colorAt(29, 29), GREEN);
    EXPECT_EQ(colorAt(30, 30), RED);
}

TEST_F(Canvas, multiplies_the_alpha_of_all_parents)
{
    const Ref<Container> group = stage->addChild(make<Container>());
    group->addChild(make<Quad>(10, 10, WHITE))->setAlpha(0.5);
    group->setAlpha(0.5);
    show();
    // White with an alpha of 0.5 * 0.5 on a black stage gives 255 / 4, about 64. The mask of 255
    // takes the blue part, and rounding may change it by 1.
    EXPECT_NEAR(colorAt(5, 5) & 255, 64, 1);
}

TEST_F(Canvas, draws_the_exact_pixels_of_a_texture)
{
    // Without smoothing, each of the 2 x 2 texture pixels becomes a sharp block of 8 x 8. The
    // image covers 4 to 19 and its blocks meet between 11 and 12.
    const Ref<Image> image =
        stage->addChild(make<Image>(Texture::fromPixels(pixelsOf(2, {RED, GREEN, BLUE, WHITE}), {.isSmooth = false})));
    image->setPosition(4, 4);
    image->setScale(8);
    show();
    EXPECT_EQ(colorAt(4, 4), RED);
    EXPECT_EQ(colorAt(11, 11), RED);
    EXPECT_EQ(colorAt(12, 11), GREEN);
    EXPECT_EQ(colorAt(11, 12), BLUE);
    EXPECT_EQ(colorAt(19, 19), WHITE);
    image->setColor(0x00ff00);
    // A negative scale draws to the left of x, so x = 20 puts the image on the pixels 4 to 19
    // again. The green texture pixel is now on the left and keeps its colour under the green tint,
    // while the red one has no green part and turns black.
    image->setScaleX(-8);
    image->setX(20);
    show();
    EXPECT_EQ(colorAt(4, 4), GREEN) << "the image must be mirrored";
    EXPECT_EQ(colorAt(12, 4), 0u) << "a green tint must make red pixels black";
}

TEST_F(Canvas, transparent_edges_have_no_dark_border)
{
    stage->setColor(WHITE);
    // Just the middle pixel is opaque white; the loop below makes the others transparent, though
    // their colour stays black.
    Pixels pixels = pixelsOf(3, {0, 0, 0, 0, WHITE, 0, 0, 0, 0});
    for (size_t i = 0; i < 9; ++i)
        pixels.rgba[i * 4 + 3] = i == 4 ? 255 : 0;
    // The half pixel makes smoothing mix the white pixel with its transparent neighbours. If their
    // black were mixed in without regard to alpha, a grey border would appear.
    stage->addChild(make<Image>(Texture::fromPixels(pixels)))->setPosition(10.5, 10.5);
    show();
    for (int y = 9; y < 15; ++y)
        for (int x = 9; x < 15; ++x)
            EXPECT_GE(colorAt(x, y) & 255, 254u) << "a white picture on a white stage must have no dark edge";
}

TEST_F(Canvas, draws_objects_with_the_same_texture_page_in_one_call)
{
    const Ref<Texture> page = Texture::fromPixels(pixelsOf(2, {RED, GREEN, BLUE, WHITE}));
    // The counter keeps growing, so the calls of one frame are the difference before and after it.
    const auto draws = [&] {
        const int before = Gpu::current().drawCallCount();
        show();
        return Gpu::current().drawCallCount() - before;
    };
    for (int i = 0; i < 20; ++i) {
        // Quads and images alternate, the images use different regions of one page, and the groups
        // have an alpha. None of this may split the draw call.
        const Ref<Container> group = stage->addChild(make<Container>());
        group->addChild(make<Quad>(3, 3, RED))->setX(i);
        group->addChild(make<Image>(page->region({.x = i % 2, .y = 0, .width = 1, .height = 1})))->setY(i);
        group->setAlpha(0.5);
    }
    EXPECT_EQ(draws(), 1);
    // Index 10 puts the image between the first ten groups and the last ten: one call before it,
    // one for it and one after it.
    const Ref<Image> other = stage->addChildAt(make<Image>(Texture::ofColor(5, 5, BLUE)), 10);
    EXPECT_EQ(draws(), 3) << "an image from another texture page divides the call into three";
    other->setX(100);
    EXPECT_EQ(draws(), 1) << "an image outside the screen must not be drawn";
}

TEST_F(Canvas, draws_a_region_with_its_margins_and_scale)
{
    const Ref<Texture> page =
        Texture::fromPixels(pixelsOf(4, {RED, GREEN, BLUE, WHITE}), {.scale = 0.5, .isSmooth = false});
    // The green pixel has margins of 2 on the left and 1 above, in a full size of 5 x 3. The scale
    // of 0.5 makes each texture pixel 2 units wide, so the size is 10 x 6 and the green part
    // covers x 4 to 5 and y 2 to 3.
    const Ref<Texture> green =
        page->region({.x = 1, .y = 0, .width = 1, .height = 1, .left = 2, .top = 1, .fullWidth = 5, .fullHeight = 3});
    EXPECT_EQ(green->width(), 10);
    EXPECT_EQ(green->height(), 6);
    stage->addChild(make<Image>(green));
    show();
    EXPECT_EQ(colorAt(3, 2), 0u);
    EXPECT_EQ(colorAt(4, 2), GREEN);
    EXPECT_EQ(colorAt(5, 3), GREEN);
    EXPECT_EQ(colorAt(6, 3), 0u);
}

TEST_F(Canvas, a_background_can_become_transparent)
{
    Pixels pixels{512, 512, std::vector<uint8_t>(512 * 512 * 4, 255)};
    const Ref<Texture> texture = Texture::fromPixels(pixels);
    // What the painter may assume about an opaque texture has to end as soon as the image gets an
    // alpha or the texture gets a transparent pixel. In both cases the red stage must show
    // through.
    EXPECT_TRUE(texture->isLargeAndOpaque());
    stage->setColor(RED);
    const Ref<Image> background = stage->addChild(make<Image>(texture));
    stage->addChild(make<Quad>(10, 10, BLUE))->setAlpha(0.5);
    show();
    EXPECT_EQ(colorAt(20, 20), WHITE);
    // Blue at half alpha over the white image leaves half of the red part, about 128.
    EXPECT_NEAR(colorAt(5, 5) >> 16, 128, 1);
    background->setAlpha(0.5);
    show();
    EXPECT_NEAR(colorAt(20, 20) & 255, 128, 1);
    background->setAlpha(1);
    // Replaces a single pixel with a transparent one. The neighbour at 21 is checked too, to show
    // that the update goes no further.
    texture->update(20, 20, {1, 1, {0, 0, 0, 0}});
    show();
    EXPECT_EQ(colorAt(20, 20), RED);
    EXPECT_EQ(colorAt(21, 20), WHITE);
}

TEST_F(Canvas, draws_nothing_for_a_missing_or_disposed_texture)
{
    // An image without a texture has no size, but it can be in the tree and be drawn.
    const Ref<Image> image = stage->addChild(make<Image>());
    EXPECT_EQ(image->width(), 0);
    stage->addChild(make<Quad>(4, 4, RED))->setX(30);
    const Ref<Texture> texture = Texture::ofColor(20, 20, GREEN);
    image->setTexture(texture);
    show();
    EXPECT_EQ(colorAt(5, 5), GREEN);
    // The image still refers to the texture. The frame must count as changed, or the green pixels
    // would stay, and the quad next to it must still be drawn.
    texture->dispose();
    show();
    EXPECT_EQ(colorAt(5, 5), 0u);
    EXPECT_EQ(colorAt(31, 1), RED);
}

TEST_F(Canvas, draws_again_when_a_part_of_a_texture_was_changed)
{
    const Ref<Texture> texture = Texture::empty(4, 4, {.isSmooth = false});
    stage->addChild(make<Image>(texture));
    show();
    texture->update(3, 3, pixelsOf(2, {RED, GREEN, BLUE, WHITE})); // three of the pixels are outside the texture
    // No object was changed here, so the painter must notice the new content of the texture
    // itself.
    EXPECT_TRUE(show());
    EXPECT_EQ(colorAt(3, 3), RED);
    EXPECT_EQ(colorAt(2, 2), 0u);
}

TEST_F(Canvas, nested_clips_and_masks_are_exact_to_the_pixel)
{
    const Ref<Container> outer = stage->addChild(make<Container>()), inner = outer->addChild(make<Container>());
    inner->addChild(make<Quad>(64, 64, RED));
    outer->addChild(make<Quad>(4, 4, GREEN))->setPosition(30, 10);
    struct Case {
        const char* name;
        std::function<void()> set;
    };
    // The cases work on the same objects in this order, and the later ones begin by removing the
    // clips or masks of the case before. All must give the same picture: red where the inner area
    // from 0 to 19 and the outer one from 10 to 39 overlap, which is 10 to 19. The green quad is
    // limited by the outer area alone and stays visible at 30.
    const Case cases[] = {{"upright clips",
                           [&] {
                               outer->setClip(Rect{10, 10, 30, 30}), inner->setClip(Rect{0, 0, 20, 20});
                           }},
                          {"masks",
                           [&] {
                               outer->setClip({}), inner->setClip({});
                               const Ref<Quad> mask = make<Quad>(30, 30);
                               mask->setPosition(10, 10);
                               outer->setMask(mask), inner->setMask(make<Quad>(20, 20));
                           }},
                          {"a quarter turn", [&] {
                               outer->setMask(nullptr), inner->setMask(nullptr);
                               // The turn maps (x, y) to (-y, x), so the clip from y = -20 to 0
                               // lands on x = 0 to 20, the same square as in the other cases. The
                               // red quad moves to y = -64 for the same reason; at y = 0 it would
                               // be turned out to the left of the stage.
                               outer->setClip(Rect{10, 10, 30, 30}), inner->setClip(Rect{0, -20, 20, 20});
                               inner->setRotation(std::numbers::pi / 2);
                               inner->childAt(0)->setY(-64);
                           }}};
    for (const Case& each : cases) {
        SCOPED_TRACE(each.name);
        each.set();
        show();
        EXPECT_EQ(colorAt(9, 15), 0u);
        EXPECT_EQ(colorAt(10, 10), RED);
        EXPECT_EQ(colorAt(19, 19), RED);
        EXPECT_EQ(colorAt(20, 19), 0u);
        EXPECT_EQ(colorAt(19, 20), 0u);
        EXPECT_EQ(colorAt(30, 10), GREEN);
    }
}

TEST_F(Canvas, draws_again_when_a_mask_was_changed)
{
    const Ref<Quad> quad = stage->addChild(make<Quad>(40, 40, RED));
    const Ref<Shape> mask = make<Shape>();
    quad->setMask(mask);
    // A mask without any content hides the whole object.
    show();
    EXPECT_EQ(colorAt(10, 10), 0u);
    // The mask is not a child of the stage, so its changes must reach the painter through the
    // object that uses it.
    mask->addRectangle({0, 0, 20, 20});
    EXPECT_TRUE(show());
    EXPECT_EQ(colorAt(10, 10), RED);
    // The mask now covers x 15 to 34, which uncovers 30 and hides 10.
    mask->setX(15);
    EXPECT_TRUE(show());
    EXPECT_EQ(colorAt(10, 10), 0u);
    EXPECT_EQ(colorAt(30, 10), RED);
}

TEST_F(Canvas, does_not_stretch_the_corners_of_a_nine_slice)
{
    const Ref<Texture> texture =
        Texture::fromPixels(pixelsOf(3, {RED, GREEN, RED, GREEN, BLUE, GREEN, RED, GREEN, RED}), {.isSmooth = false});
    // The grid makes the middle pixel the part that stretches, with a border of 1 pixel on each
    // side. At a size of 30 x 20 the corners remain single pixels, and the upper edge is green
    // from 1 to 28.
    const Ref<NineSlice> panel = stage->addChild(make<NineSlice>(texture, Rect{1, 1, 1, 1}));
    panel->setWidth(30);
    panel->setHeight(20);
    show();
    EXPECT_EQ(colorAt(0, 0), RED);
    EXPECT_EQ(colorAt(1, 0), GREEN);
    EXPECT_EQ(colorAt(28, 0), GREEN);
    EXPECT_EQ(colorAt(29, 19), RED);
    EXPECT_EQ(colorAt(15, 10), BLUE);
    panel->setScaleX(-1);
    panel->setX(40);
    // Setting a width must keep the mirroring: the panel still reaches from x = 40 to the left,
    // now by 10.
    panel->setWidth(10);
    EXPECT_EQ(panel->bounds(), (Rect{30, 0, 10, 20}));
}

TEST_F(Canvas, a_render_texture_keeps_its_content_and_can_be_erased)
{
    const Ref<RenderTexture> texture = make<RenderTexture>(40, 40);
    const Ref<Quad> brush = make<Quad>(20, 20, RED);
    texture->draw(*brush);
    brush->setPosition(20, 20);
    texture->draw(*brush);
    brush->setPosition(10, 10);
    // The two red squares cover 0 to 19 and 20 to 39 on the diagonal. Erasing the square from 10
    // to 29 makes a part of both transparent, which also shows that the second draw did not remove
    // the first.
    texture->erase(*brush);
    stage->addChild(make<Image>(texture));
    show();
    EXPECT_EQ(colorAt(5, 5), RED);
    EXPECT_EQ(colorAt(35, 35), RED);
    EXPECT_EQ(colorAt(15, 15), 0u);
    EXPECT_EQ(colorAt(25, 25), 0u);
    // Replaces the whole content, including the erased part. The image itself is unchanged, so
    // show() must react to the texture.
    texture->clear(GREEN, 1);
    EXPECT_TRUE(show());
    EXPECT_EQ(colorAt(15, 15), GREEN);
}

TEST_F(Canvas, a_flattened_container_does_not_change_until_it_is_flattened_again)
{
    const Ref<Container> group = stage->addChild(make<Container>());
    const Ref<Quad> quad = group->addChild(make<Quad>(10, 10, RED));
    // A position between two pixels, so that a flattened picture drawn with the smallest shift or
    // smoothed once more would differ from the fresh frame below.
    group->setPosition(5.3, 5);
    show();
    const Pixels fresh = shown;
    group->flatten();
    show();
    EXPECT_EQ(shown.rgba, fresh.rgba);
    quad->setColor(GREEN);
    show();
    EXPECT_EQ(colorAt(8, 8), RED);
    // Hit tests still use the real children and not the flattened picture.
    EXPECT_EQ(stage->hitTest({8, 8}), quad.get());
    group->flatten();
    show();
    EXPECT_EQ(colorAt(8, 8), GREEN);
    quad->setColor(BLUE);
    // The change to blue had no visible effect while the group was flattened; now the children are
    // drawn directly again.
    group->unflatten();
    show();
    EXPECT_EQ(colorAt(8, 8), BLUE);
}

TEST_F(Canvas, colour_filters_of_parents_and_children_are_combined)
{
    const Ref<Container> group = stage->addChild(make<Container>());
    const Ref<Quad> quad = group->addChild(make<Quad>(10, 10, RED));
    const Ref<ColorFilter> grey = make<ColorFilter>(), dark = make<ColorFilter>();
    // Without saturation just the brightness is left. Red contributes 0.299 of it, and 0.299 * 255
    // = 76 = 0x4c in all three parts.
    grey->setSaturation(-1);
    group->setFilter(grey);
    show();
    EXPECT_EQ(colorAt(5, 5), 0x4c4c4cu);
    dark->setBrightness(-1);
    quad->setFilter(dark);
    show();
    EXPECT_EQ(colorAt(5, 5), 0u);
    // Both filters stay attached and are set back to having no effect, so the frame must be drawn
    // again because of a change inside a filter.
    dark->setBrightness(0);
    grey->reset();
    EXPECT_TRUE(show());
    EXPECT_EQ(colorAt(5, 5), RED);
}

TEST_F(Canvas, glow_and_shadow_follow_changes_of_their_object)
{
    const Ref<Container> group = stage->addChild(make<Container>());
    group->setPosition(20, 20);
    const Ref<Quad> quad = group->addChild(make<Quad>(20, 20, RED));
    group->setFilter(make<GlowFilter>(GREEN, 1, 6, 2, 1));
    show();
    EXPECT_EQ(colorAt(30, 30), RED);
    // The quad starts at 20, so 18 is just outside it and 8 is 12 pixels away. The mask keeps the
    // green part in its place, bits 8 to 15, so 0x5000 stands for a green of 80 out of 255.
    EXPECT_GT(colorAt(18, 30) & GREEN, 0x5000u);
    EXPECT_LT(colorAt(8, 30) & GREEN, 0x0300u);
    // The quad now starts at 10, so the pixel at 8 is as close to it as 18 was before.
    quad->setX(-10);
    show();
    EXPECT_GT(colorAt(8, 30) & GREEN, 0x5000u) << "the glow must follow a child that has moved";

    // Distance 10 at a quarter turn puts the shadow 10 pixels below the quad, on y 30 to 49. At 45
    // the shadow is alone, and at 35 the quad covers it.
    group->setFilter(make<ShadowFilter>(10, std::numbers::pi / 2, BLUE, 1, 0, 1));
    show();
    EXPECT_EQ(colorAt(20, 45), BLUE);
    EXPECT_EQ(colorAt(20, 35), RED);
}

TEST_F(Canvas, a_frame_sequence_shows_its_pictures_at_its_frame_rate)
{
    struct Listener : Owner {
        int passes = 0;
        void onComplete() { ++passes; }
    } listener;
    // Ten pictures per second, so each one lasts 0.1 seconds and a pass 0.3.
    const Ref<FrameSequence> sequence = make<FrameSequence>(
        std::vector{Texture::ofColor(8, 8, RED), Texture::ofColor(8, 8, GREEN), Texture::ofColor(8, 8, BLUE)}, 10);
    sequence->addListener(FrameSequence::Event::COMPLETE, listener, &Listener::onComplete);
    stage->addChild(sequence);
    stage->send(FrameEvent::FRAME, {.seconds = 0.11});
    EXPECT_EQ(sequence->frame(), 1u);
    // The time adds up to 0.31 seconds. One pass is complete, and the sequence is back at its
    // first picture.
    stage->send(FrameEvent::FRAME, {.seconds = 0.2});
    EXPECT_EQ(sequence->frame(), 0u);
    EXPECT_EQ(listener.passes, 1);
    sequence->setLooping(false);
    // Much longer than a pass. Without looping, the sequence must stop at the last picture and
    // report the end once, not once for each pass that would have fitted in.
    stage->send(FrameEvent::FRAME, {.seconds = 5});
    EXPECT_EQ(sequence->frame(), 2u);
    EXPECT_EQ(listener.passes, 2);
    EXPECT_FALSE(sequence->isPlaying());
    sequence->rewind();
    sequence->play();
    // Away from the stage it gets no frame events, so the picture doesn't advance although it is
    // playing.
    sequence->removeFromParent();
    stage->send(FrameEvent::FRAME, {.seconds = 0.15});
    EXPECT_EQ(sequence->frame(), 0u);
}

TEST_F(Canvas, an_atlas_finds_its_regions_by_name)
{
    // The region c lies outside the picture of 2 x 1 pixels and has no height. The atlas must
    // still be read, and an image of c must not disturb the drawing.
    constexpr std::string_view ATLAS_XML = R"(<atlas image="a.png" scale="1">
        <region name="b/2" x="1" y="0" width="1" height="1"/><region name="b/1" x="0" y="0" width="1" height="1"
        left="1" top="2" fullWidth="9" fullHeight="8" grid="1,2,3,4"/><region name="c" x="-5" y="7" width="99999"/></atlas>)";
    const Ref<TextureAtlas> atlas = TextureAtlas::read(ATLAS_XML, pixelsOf(2, {RED, GREEN}));
    ASSERT_TRUE(atlas);
    // The names are sorted, although b/2 comes first in the XML.
    EXPECT_EQ(atlas->names("b/"), (std::vector<std::string>{"b/1", "b/2"}));
    // The width includes the margins: fullWidth counts, not the width of 1.
    EXPECT_EQ(atlas->texture("b/1")->width(), 9);
    EXPECT_EQ(atlas->texture("b/1")->grid(), (Rect{1, 2, 3, 4}));
    EXPECT_FALSE(atlas->texture("d"));
    stage->addChild(make<Image>(atlas->texture("c")));
    stage->addChild(make<Image>(atlas->texture("b/2")));
    show();
    EXPECT_EQ(colorAt(0, 0), GREEN);
    EXPECT_FALSE(TextureAtlas::read("<atlas", pixelsOf(1, {RED})));
}

TEST_F(Canvas, restores_everything_after_the_graphics_context_was_lost)
{
    struct Listener : Owner {
        std::string events;
        void onRenewed() { events += "renewed "; }
        void onRestored() { events += "back"; }
    } listener;
    Gpu::current().addListener(GpuEvent::CONTEXT_RENEWED, listener, &Listener::onRenewed);
    Gpu::current().addListener(GpuEvent::TEXTURES_RESTORED, listener, &Listener::onRestored);
    int asked = 0;
    // Counts the calls and then returns the pixels.
    const auto again = [&asked] { return ++asked, pixelsOf(1, {GREEN}); };
    // Different kinds of content have to come back: a plain colour with a shadow from a filter, a
    // picture whose pixels are asked for again, and a flattened container.
    stage->addChild(make<Image>(Texture::ofColor(20, 20, RED)))->setFilter(make<ShadowFilter>(20, 0, BLUE, 1, 0, 1));
    const Ref<Image> image =
        stage->addChild(make<Image>(Texture::fromPixels(pixelsOf(1, {GREEN}), {.reloadPixels = again})));
    image->setPosition(0, 30);
    const Ref<Container> flat = stage->addChild(make<Container>());
    flat->addChild(make<Quad>(10, 10, WHITE))->setPosition(50, 50);
    flat->flatten();
    show();
    const Pixels before = shown;
    ASSERT_TRUE(window->renewContext());
    // The order matters: listeners hear of the new context before they hear that the textures are
    // back.
    EXPECT_EQ(listener.events, "renewed back");
    // The first upload used the pixels that were passed in, so the one call comes from restoring
    // the texture.
    EXPECT_EQ(asked, 1);
    EXPECT_TRUE(show());
    EXPECT_EQ(shown.rgba, before.rgba);
}

TEST_F(Canvas, a_texture_can_load_its_pixels_when_it_is_first_drawn)
{
    int asked = 0;
    const auto read = [&asked] { return ++asked, pixelsOf(2, {RED, GREEN}); };
    // The size is given but there are no pixels. The page can therefore tell its width at once,
    // while read is not called before the first frame that needs it.
    const Ref<Texture> page = Texture::fromPixels({2, 1, {}}, {.reloadPixels = read});
    const Ref<Image> image = stage->addChild(make<Image>(page->region({.x = 1, .width = 1, .height = 1})));
    image->setScale(10);
    EXPECT_EQ(page->width(), 2);
    EXPECT_EQ(asked, 0);
    show();
    EXPECT_EQ(colorAt(5, 5), GREEN);
    // The move forces a second frame, which must use the pixels already loaded.
    image->setX(20);
    show();
    EXPECT_EQ(colorAt(25, 5), GREEN);
    EXPECT_EQ(asked, 1);
}

TEST_F(Canvas, a_jpeg_with_separate_colours_looks_the_same)
{
    const std::string jpeg = sampleJpeg();
    const int before = Gpu::current().textureBytes();
    const Ref<Texture> separate = Texture::fromPixels(*Picture::readAsLumaOrRgba(jpeg), {.scale = 0.5});
    // The texture takes 1.5 bytes per pixel, as much as one full plane and two of a quarter of its
    // size: 192 bytes for 16 x 8 pixels, where RGBA would take 512.
    EXPECT_EQ(Gpu::current().textureBytes() - before, 16 * 8 * 3 / 2);
    const Ref<Image> image = stage->addChild(make<Image>(Texture::fromPixels(*Picture::read(jpeg), {.scale = 0.5})));
    // Both textures are shown by the same image, so they share its position, colour, alpha and
    // filter. The result is a copy, because the next call overwrites shown.
    const auto draw = [&](const Ref<Texture>& texture) {
        image->setTexture(texture);
        show();
        return shown;
    };
    const auto compare = [&] {
        const Pixels whole = draw(Texture::fromPixels(*Picture::read(jpeg), {.scale = 0.5}));
        const Pixels other = draw(separate);
        // The colours are converted in two different ways, so small differences in rounding are
        // allowed.
        for (size_t i = 0; i < whole.rgba.size(); ++i)
            ASSERT_NEAR(whole.rgba[i], other.rgba[i], 6) << i;
    };
    compare();
    // Tint, alpha and filter must also work on a texture with separate colours.
    image->setColor(0x80ff80);
    image->setAlpha(0.5);
    const Ref<ColorFilter> filter = make<ColorFilter>();
    filter->setSaturation(-0.5);
    image->setFilter(filter);
    compare();
    // compare() makes a new whole texture each time, but the separate one was made before the loss
    // and has to be restored.
    ASSERT_TRUE(window->renewContext());
    compare();
}

/// Twenty objects of different types, which can be changed randomly.
struct RandomScene {
    std::mt19937 random;
    std::vector<Ref<DisplayObject>> all;
    std::vector<Ref<Container>> groups;
    const std::vector<Ref<Texture>> textures{
        Texture::fromPixels(pixelsOf(2, {RED, GREEN, BLUE, WHITE}), {.scale = 0.1}),
        Texture::ofColor(12, 12, 0x808000)};
    // The ColorFilter must stay at index 1, because the casts below rely on it. Objects share
    // these filters, so changing one affects every object that uses it.
    const std::vector<Ref<Filter>> filters{nullptr, make<ColorFilter>(), make<GlowFilter>(), make<BlurFilter>(3)};

    // The stage is the first group, so objects can also be placed directly on it.
    RandomScene(Stage& stage, unsigned seed) : random(seed), groups{&stage}
    {
        static_cast<ColorFilter&>(*filters[1]).setSaturation(-1);
        // The scenes follow each other on one stage, so the objects of the last scene must go.
        stage.removeChildren();
        for (int i = 0; i < 20; ++i) {
            Ref<DisplayObject> made;
            // Of the 20 objects, 5 are containers, 5 are quads and 10 are images.
            if (i % 4 == 0)
                made = groups.emplace_back(make<Container>());
            else if (i % 4 == 1)
                made = make<Quad>(10, 8, randomColor());
            else
                made = make<Image>(pick(textures));
            // Quads and images may go into any group made so far. A container goes to the stage or
            // to the group in the middle of the list, such as groups[2] of five.
            pick(i % 4 ? groups : std::vector{groups[0], groups[groups.size() / 2]})->addChild(made);
            made->setPosition(randomNumber(20), randomNumber(20));
            all.push_back(made);
        }
    }
    // The count must not be 0. mt19937 is defined exactly and the remainder adds nothing that
    // depends on the library, unlike the standard distributions, so a seed gives the same numbers
    // everywhere.
    size_t randomBelow(size_t count) { return random() % count; }
    // Whole numbers from 0 to most - 1, so randomNumber(90) - 20 lies between -20 and 69.
    double randomNumber(size_t most) { return static_cast<double>(randomBelow(most)); }
    Color randomColor() { return static_cast<Color>(randomBelow(0x1000000)); }
    template <class T>
    T pick(const std::vector<T>& list)
    {
        return list[randomBelow(list.size())];
    }

    // Makes one random change, which may also have no visible effect, for example on an object
    // that is not on the stage. Such frames matter too, since the painter may skip them.
    void changeRandomObject()
    {
        DisplayObject& object = *pick(all);
        switch (randomBelow(12)) {
        case 0:
            return object.setVisible(randomBelow(3) > 0);
        case 1:
            return object.setAlpha(pick(std::vector{0.0, 0.3, 0.6, 1.0}));
        case 2:
            return object.setScaleX(pick(std::vector{-1.0, 0.0, 1.0, 1.5}));
        case 3:
            return object.setX(randomNumber(90) - 20); // may be outside the stage
        case 4:
            return object.setRotation(randomNumber(8) * std::numbers::pi / 4);
        case 5:
            // May bring a removed object back, or ask for a container to go into its own child,
            // which addChild refuses.
            return void(pick(groups)->addChild(pick(all)));
        case 6:
            // Removes the object in one of four cases. It stays in the list and can be added again
            // later.
            return randomBelow(4) ? object.setY(randomNumber(40)) : object.removeFromParent();
        case 7:
            // Two times out of three the clip is removed, so that clips don't pile up. The width
            // may be 0, which leaves nothing visible.
            return pick(groups)->setClip(randomBelow(3) ? std::nullopt
                                                        : std::optional(Rect{2, 2, randomNumber(40), 20}));
        case 8:
            return object.setMask(randomBelow(3) ? nullptr : make<Quad>(14, 14));
        case 9:
            // Saturation becomes -1, 0 or 1, also for the other objects with this filter. The
            // filter picked next may be another one or nullptr, which removes the filter.
            static_cast<ColorFilter&>(*filters[1]).setSaturation(randomNumber(3) - 1);
            return object.setFilter(pick(filters));
        case 10:
            if (auto* quad = dynamic_cast<Quad*>(&object))
                quad->setColor(randomColor());
            return;
        default:
            if (auto* image = dynamic_cast<Image*>(&object))
                image->setTexture(pick(textures));
        }
    }
};

/// The painter reuses parts of the last frame. The result must be the same as if it had drawn everything again.
TEST_F(Canvas, frames_that_reuse_earlier_ones_are_identical_to_new_ones)
{
    // Fixed seeds, so a failure can be repeated from the frame and scene in its message.
    for (unsigned seed = 0; seed < 20; ++seed) {
        RandomScene scene(*stage, seed);
        for (int frame = 0; frame < 40; ++frame) {
            scene.changeRandomObject();
            show();
            // Read straight from the window, because show() leaves shown as it was when the change
            // made no new frame necessary.
            const Pixels kept = window->readPixels();
            // Makes the following show() draw even though nothing has changed since the last
            // frame, and so fills shown with the picture to compare.
            painter.forceRedraw();
            show();
            ASSERT_EQ(kept.rgba, shown.rgba) << "in frame " << frame << " of scene " << seed;
        }
    }
}

} // namespace
