/*
 * Checks the JSON reader and writer: texts that must come back unchanged, exact error messages,
 * and values for which JSON has no form of its own.
 */
#include "codec/Json.h"

#include <cmath>
#include <gtest/gtest.h>

TEST(JsonTest, writes_the_same_text_that_was_read)
{
    // The texts have no optional spaces and "z" stands before "a", so they come back unchanged
    // only if the writer is compact and keeps the order of the keys.
    for (const std::string text : {
             R"({"z":1,"a":[2,0.1,-3e-7,1700000000000],"empty":{},"none":null,"yes":true})",
             R"(["say \"hi\"\\ \n\t\u0001","Grüße 😀","",[[]]])",
             R"("alone")",
         }) {
        const auto value = Json::read(text);
        ASSERT_TRUE(value) << text;
        EXPECT_EQ(Json::write(*value), text);
    }
}

TEST(JsonTest, decodes_escape_sequences)
{
    EXPECT_EQ(Json::read(R"("\u00e4\u20ac\ud83d\ude00\/")")->text(), "ä€😀/");
    // Half of a surrogate pair becomes U+FFFD. The last one is followed by another escape, whose
    // "A" must not be swallowed.
    EXPECT_EQ(Json::read(R"("\ud83d!\ude00\ud83d\u0041")")->text(), "\uFFFD!\uFFFD\uFFFDA");
}

TEST(JsonTest, errors_contain_line_and_column)
{
    // Columns count from 1 and name the place where reading failed: in the second case the 1
    // stands behind two spaces, three characters of the key and a space, so in column 7.
    const std::pair<const char*, const char*> cases[] = {
        {"", "line 1, column 1: expected a value"},
        {"{\n  \"a\" 1}", "line 2, column 7: expected ':'"},
        {"[1, 2", "line 1, column 6: expected ',' or ']'"},
        {"[1,]", "line 1, column 4: expected a value"},
        {"{a: 1}", "line 1, column 2: expected a key in quotes"},
        {"[] x", "line 1, column 4: expected nothing more"},
        {"\"abc", "line 1, column 5: a text without end"},
        {"\"a\nb\"", "line 1, column 3: a control character in a text"},
        {"\"\\x\"", "line 1, column 3: an unknown escape"},
        {"+1", "line 1, column 1: expected a value"},
    };
    for (const auto& [text, expected] : cases) {
        std::string error;
        EXPECT_FALSE(Json::read(text, &error)) << text;
        EXPECT_EQ(error, expected) << text;
    }
    // Such deep nesting must be refused before recursion exhausts the stack.
    EXPECT_FALSE(Json::read(std::string(1000000, '[')));
}

TEST(JsonTest, writes_values_that_json_does_not_have)
{
    const Value list = Value::list({std::nan(""), Value::date(5), Value::bytes("abc")});
    // Place 3 was never set and is written as null.
    list.set(4, 1);
    EXPECT_EQ(Json::write(list), R"([null,5,"YWJj",null,1])");
    // A list that contains itself has no JSON, so the writer returns an empty text. Clearing it
    // afterwards ends the cycle.
    list.add(list);
    EXPECT_EQ(Json::write(list), "");
    list.clearRecursively();
}
