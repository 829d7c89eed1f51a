/*
 * Reads short documents with Xml::read and checks the elements or the error that comes back. A
 * failed read gives an empty result, and the optional second argument then receives a message.
 */
#include "codec/Xml.h"

#include <gtest/gtest.h>

TEST(XmlTest, reads_elements_and_attributes)
{
    const auto atlas = Xml::read(R"(<?xml version="1.0" encoding="UTF-8"?>
        <Atlas path="a&amp;b.png"><!-- two --><Region name="bird" x="12" y="1e1"/><Other/><Region name="tree"/>text</Atlas>)");
    ASSERT_TRUE(atlas);
    EXPECT_EQ(atlas->name(), "Atlas");
    EXPECT_EQ(atlas->attribute("path"), "a&b.png");
    EXPECT_EQ(atlas->text(), "text");
    EXPECT_EQ(atlas->children().size(), 3u);
    const auto regions = atlas->children("Region");
    ASSERT_EQ(regions.size(), 2u);
    EXPECT_EQ(regions[0].number("x"), 12);
    // The attribute 1e1 is read with its exponent, which makes 10.
    EXPECT_EQ(regions[0].number("y"), 10);
    EXPECT_EQ(regions[1].number("x", -1), -1);
    EXPECT_FALSE(regions[1].has("x"));
    EXPECT_EQ(atlas->child("Other")->attribute("none"), "");
    EXPECT_FALSE(atlas->child("Missing"));
}

TEST(XmlTest, errors_contain_the_line)
{
    std::string error;
    EXPECT_FALSE(Xml::read("<a>\n<b></a>", &error));
    EXPECT_TRUE(error.starts_with("line 2: ")) << error;
    EXPECT_FALSE(Xml::read("", &error));
    EXPECT_FALSE(Xml::read("no element", &error));
    EXPECT_NE(error, "");
}
