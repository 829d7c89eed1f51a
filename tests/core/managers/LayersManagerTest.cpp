/*
 * Checks that layers keep their order in the root while objects and layers are added, moved and
 * removed. Each test builds its own `LayersManager` on the fixture's root and compares the result
 * of `order` or the index of a child.
 */
#include "managers/LayersManager.h"

#include "app/Application.h"
#include "display/Quad.h"

#include <gtest/gtest.h>

namespace {

struct LayersManagerTest : testing::Test {
    Application application{{.isClockHeld = true}};
    Ref<Container> root = make<Container>();
    Ref<Quad> tile = make<Quad>(10, 10), other = make<Quad>(10, 10);

    /// The indexes of the layers in the root, the lowest first.
    std::string order(const LayersManager& layers)
    {
        // The indexes are joined without a separator, so the text is unambiguous for indexes up to
        // 9.
        std::string text;
        for (const auto& child : root->children())
            text += std::to_string(layers.getLayerIndex(static_cast<const Container&>(*child)));
        return text;
    }
};

TEST_F(LayersManagerTest, adding_an_object_restores_the_order_of_the_layers)
{
    LayersManager layers(root);
    // Takes the layer out without telling the manager, which must put it back at the bottom on the
    // next `addChild`.
    layers.getLayer(0)->removeFromParent();
    layers.addChild(tile, 3);
    EXPECT_EQ(order(layers), "01234");
    layers.addChild(tile, 1);
    EXPECT_EQ(layers.getChildLayer(*tile), 1) << "the object has left its previous layer";
    // -1 means that the layer exists but doesn't hold the object, -2 that there is no such layer.
    EXPECT_EQ(layers.getChildIndex(*tile, 3), -1);
    EXPECT_EQ(layers.getChildIndex(*tile, 9), -2);
}

TEST_F(LayersManagerTest, game_mode_removes_empty_layers)
{
    LayersManager layers(root, 2, true);
    layers.addLayer(6, {-12, -12}); // layers 2 to 5 don't exist
    layers.addChild(other, 6);
    EXPECT_EQ(order(layers), "6");
    layers.addChild(tile, 0);
    EXPECT_EQ(order(layers), "06");
    layers.removeChild(*other, 6);
    layers.removeEmptyLayer(6);
    EXPECT_EQ(layers.rootNumChildren(), 1);
    // The removed layer is created again and takes its old place above layer 0.
    layers.addChild(other, 6);
    EXPECT_EQ(order(layers), "06");
}

TEST_F(LayersManagerTest, children_can_be_moved_within_their_layer)
{
    LayersManager layers(root);
    layers.addChild(tile);
    layers.addChild(other);
    // Both objects are at the end of their range already, so these two calls change nothing.
    layers.sendBackwards(*tile);
    layers.bringForwards(*other);
    EXPECT_EQ(layers.getChildIndex(*tile), 0);
    layers.swapChildrenAt(0, 1);
    EXPECT_EQ(layers.getChildIndex(*tile), 1);
    // There is no child 7, so this swap must be ignored.
    layers.swapChildrenAt(0, 7);
    layers.sendToBack(*tile);
    EXPECT_EQ(layers.getChildIndex(*tile), 0);
}

TEST_F(LayersManagerTest, objects_keep_their_position_on_the_display_in_the_max_layer)
{
    LayersManager layers(root);
    const Ref<Container> board = make<Container>();
    board->setPosition(100, 50);
    board->addChild(tile);
    tile->setPosition(10, 20);
    layers.addChild(board, 1);
    layers.bringToMaxLayer({tile, nullptr});
    // The board's offset is added to the tile's position: 100 + 10 and 50 + 20. The null entry in
    // the list is skipped.
    EXPECT_EQ(tile->position(), (Point{110, 70}));
    EXPECT_EQ(root->childAt(root->childCount() - 1), &layers.maxLayer());
}

} // namespace
