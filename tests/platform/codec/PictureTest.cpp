/*
 * Checks how pictures become pixels: alpha of PNG files, brightness and colour of JPEG files, and
 * the refusal of incomplete or oversized input.
 */
#include "codec/Picture.h"

#include "platform/codec/Formats.h"

#include <gtest/gtest.h>

TEST(PictureTest, reads_colours_and_alpha_of_a_png)
{
    // Colours are premultiplied, so none exceeds its alpha: the second pixel has 128 for both
    // green and alpha.
    const Pixels pixels{2, 2, {255, 0, 0, 255, 64, 128, 0, 128, 0, 0, 0, 0, 10, 20, 30, 255}};
    const std::string png = Picture::writePng(pixels);
    const auto multiplied = Picture::read(png);
    ASSERT_TRUE(multiplied);
    EXPECT_EQ(multiplied->width, 2);
    EXPECT_EQ(multiplied->rgba, pixels.rgba);
    const auto apart = Picture::read(png, Picture::Alpha::AS_IN_FILE);
    ASSERT_TRUE(apart);
    EXPECT_EQ(apart->rgba[5], 255); // 128 premultiplied by an alpha of 128 is 255 in the file
}

TEST(PictureTest, rejects_an_incomplete_jpeg)
{
    const std::string jpeg = sampleJpeg();
    const auto pixels = Picture::read(jpeg);
    ASSERT_TRUE(pixels);
    EXPECT_EQ(pixels->width, 16);
    EXPECT_EQ(pixels->height, 8);
    EXPECT_GT(pixels->rgba[0], 200);                       // the upper half is red
    // Each pixel has four bytes, so the second to last byte is the blue of the last pixel.
    EXPECT_GT(pixels->rgba[pixels->rgba.size() - 2], 200); // the lower half is blue
    EXPECT_EQ(pixels->rgba[3], 255);
    // A decoder could fill up the missing end; the picture has to be refused instead.
    EXPECT_FALSE(Picture::read(std::string_view(jpeg).substr(0, jpeg.size() - 12)));
}

TEST(PictureTest, keeps_brightness_and_colours_of_a_jpeg_separate_for_textures)
{
    const std::string jpeg = sampleJpeg();
    const auto pixels = Picture::readAsLumaOrRgba(jpeg);
    ASSERT_TRUE(pixels && pixels->hasAllPixels());
    EXPECT_TRUE(pixels->rgba.empty());
    EXPECT_NEAR(pixels->luma.front(), 76, 4); // the brightness of red
    EXPECT_NEAR(pixels->luma.back(), 29, 4);  // the brightness of blue
    // The two colour values of a pixel alternate. The second is high for red, the first for blue.
    EXPECT_GT(pixels->chroma[1], 230);
    EXPECT_GT(pixels->chroma[pixels->chroma.size() - 2], 230);
    EXPECT_FALSE(Picture::readAsLumaOrRgba(std::string_view(jpeg).substr(0, jpeg.size() - 12)));
    // A PNG has no separate brightness, so its single pixel comes back as four bytes.
    EXPECT_EQ(Picture::readAsLumaOrRgba(Picture::writePng({1, 1, {1, 2, 3, 255}}))->rgba.size(), 4u);
}

TEST(PictureTest, checks_the_size_before_it_allocates_memory)
{
    std::string jpeg = sampleJpeg();
    const size_t frame = jpeg.find("\xFF\xC0");
    ASSERT_NE(frame, std::string::npos);
    // Height and width follow five bytes after the start of the frame header, two bytes each. Both
    // become 61680, which would take about 15 GB as RGBA.
    jpeg.replace(frame + 5, 4, "\xF0\xF0\xF0\xF0");
    EXPECT_FALSE(Picture::read(jpeg));
    EXPECT_FALSE(Picture::read("GIF89a"));
    EXPECT_FALSE(Picture::read(""));
}
