#include "codec/Picture.h"

#include "platform/codec/Formats.h"

#include <gtest/gtest.h>

TEST(PictureTest, a_png_keeps_colours_and_alpha)
{
    const Pixels pixels{2, 2, {255, 0, 0, 255, 64, 128, 0, 128, 0, 0, 0, 0, 10, 20, 30, 255}};
    const std::string png = Picture::writePng(pixels);
    const auto multiplied = Picture::read(png);
    ASSERT_TRUE(multiplied);
    EXPECT_EQ(multiplied->width, 2);
    EXPECT_EQ(multiplied->rgba, pixels.rgba);
    const auto apart = Picture::read(png, Picture::Alpha::APART);
    ASSERT_TRUE(apart);
    EXPECT_EQ(apart->rgba[5], 255); // 128 of 255, half transparent, is full green
}

TEST(PictureTest, a_jpeg_is_read_whole_or_not_at_all)
{
    const std::string jpeg = sampleJpeg();
    const auto pixels = Picture::read(jpeg);
    ASSERT_TRUE(pixels);
    EXPECT_EQ(pixels->width, 16);
    EXPECT_EQ(pixels->height, 8);
    EXPECT_GT(pixels->rgba[0], 200);                       // red above
    EXPECT_GT(pixels->rgba[pixels->rgba.size() - 2], 200); // blue below
    EXPECT_EQ(pixels->rgba[3], 255);
    EXPECT_FALSE(Picture::read(std::string_view(jpeg).substr(0, jpeg.size() - 12)));
}

TEST(PictureTest, for_a_texture_a_jpeg_keeps_its_light_and_colours_apart)
{
    const std::string jpeg = sampleJpeg();
    const auto pixels = Picture::readForTexture(jpeg);
    ASSERT_TRUE(pixels && pixels->isWhole());
    EXPECT_TRUE(pixels->rgba.empty());
    EXPECT_NEAR(pixels->light.front(), 76, 4); // of red
    EXPECT_NEAR(pixels->light.back(), 29, 4);  // of blue
    EXPECT_GT(pixels->colors[1], 230);
    EXPECT_GT(pixels->colors[pixels->colors.size() - 2], 230);
    EXPECT_FALSE(Picture::readForTexture(std::string_view(jpeg).substr(0, jpeg.size() - 12)));
    EXPECT_EQ(Picture::readForTexture(Picture::writePng({1, 1, {1, 2, 3, 255}}))->rgba.size(), 4u);
}

TEST(PictureTest, a_size_is_checked_before_memory_is_taken)
{
    std::string jpeg = sampleJpeg();
    const size_t frame = jpeg.find("\xFF\xC0");
    ASSERT_NE(frame, std::string::npos);
    jpeg.replace(frame + 5, 4, "\xF0\xF0\xF0\xF0");
    EXPECT_FALSE(Picture::read(jpeg));
    EXPECT_FALSE(Picture::read("GIF89a"));
    EXPECT_FALSE(Picture::read(""));
}
