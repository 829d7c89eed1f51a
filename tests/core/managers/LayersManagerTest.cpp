#include "managers/LayersManager.h"

#include "app/Application.h"
#include "display/Quad.h"

#include <gtest/gtest.h>

namespace {

struct LayersManagerTest : testing::Test {
    Application application{{.isHeld = true}};
    Ref<Container> root = make<Container>();
    Ref<Quad> tile = make<Quad>(10, 10), other = make<Quad>(10, 10);

    /// The layers that the root holds, from below.
    std::string order(const LayersManager& layers)
    {
        std::string text;
        for (const auto& child : root->children())
            text += std::to_string(layers.getLayerIndex(static_cast<const Container&>(*child)));
        return text;
    }
};

TEST_F(LayersManagerTest, adding_puts_the_lower_layers_back_in_their_order)
{
    LayersManager layers(root);
    layers.getLayer(0)->removeFromParent();
    layers.addChild(tile, 3);
    EXPECT_EQ(order(layers), "01234");
    layers.addChild(tile, 1);
    EXPECT_EQ(layers.getChildLayer(*tile), 1) << "an object is in one layer";
    EXPECT_EQ(layers.getChildIndex(*tile, 3), -1);
    EXPECT_EQ(layers.getChildIndex(*tile, 9), -2);
}

TEST_F(LayersManagerTest, game_mode_keeps_only_layers_with_something_in_them)
{
    LayersManager layers(root, 2, true);
    layers.addLayer(6, {-12, -12}); // a tile stands high; there is nothing between
    layers.addChild(other, 6);
    EXPECT_EQ(order(layers), "6");
    layers.addChild(tile, 0);
    EXPECT_EQ(order(layers), "06");
    layers.removeChild(*other, 6);
    layers.removeEmptyLayer(6);
    EXPECT_EQ(layers.rootNumChildren(), 1);
    layers.addChild(other, 6);
    EXPECT_EQ(order(layers), "06");
}

TEST_F(LayersManagerTest, children_change_places_only_where_there_are_others)
{
    LayersManager layers(root);
    layers.addChild(tile);
    layers.addChild(other);
    layers.sendBackwards(*tile);
    layers.bringForwards(*other);
    EXPECT_EQ(layers.getChildIndex(*tile), 0);
    layers.swapChildrenAt(0, 1);
    EXPECT_EQ(layers.getChildIndex(*tile), 1);
    layers.swapChildrenAt(0, 7);
    layers.sendToBack(*tile);
    EXPECT_EQ(layers.getChildIndex(*tile), 0);
}

TEST_F(LayersManagerTest, what_rises_above_all_stays_where_it_is_seen)
{
    LayersManager layers(root);
    const Ref<Container> board = make<Container>();
    board->setPosition(100, 50);
    board->addChild(tile);
    tile->setPosition(10, 20);
    layers.addChild(board, 1);
    layers.bringToMaxLayer({tile, nullptr});
    EXPECT_EQ(tile->position(), (Point{110, 70}));
    EXPECT_EQ(root->childAt(root->childCount() - 1), &layers.maxLayer());
}

} // namespace
