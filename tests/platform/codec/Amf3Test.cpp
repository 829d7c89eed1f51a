/*
 * Checks the AMF3 reader against bytes written by hand, and the writer by reading its output
 * again. `parseBytes` turns the notation into bytes, and results are mostly compared as JSON,
 * which makes lists and records easy to tell apart. Shared and cyclic values need separate checks,
 * since JSON has no references.
 */
#include "codec/Amf3.h"

#include "codec/Json.h"
#include "platform/codec/Formats.h"

#include <gtest/gtest.h>

TEST(Amf3Test, reads_the_data_of_other_programs)
{
    // A text of n bytes has the length 2n + 1, so 'Kiwi' is preceded by 09. An even number refers
    // to an earlier text: the final 04 means number 2, counted from 0 over 'Bird', 'name', 'Kiwi'.
    // Arrays with named entries become lists if the names fit as positions, otherwise records.
    const std::pair<const char*, const char*> cases[] = {
        {"04 FFFFFFFF", "-1"},
        {"04 81 00", "128"},
        {"04 C0 80 80 00", "-268435456"},
        {"05 3FF8000000000000", "1.5"},
        {"00", "null"},
        {"09 05 01  0A 13 09 'Bird' 09 'name' 06 09 'Kiwi'  0A 01 06 04", R"([{"name":"Kiwi"},{"name":"Kiwi"}])"},
        {"0A 1B 01 03 'a' 04 01 03 'b' 04 02 01", R"({"a":1,"b":2})"},
        {"09 01 03 '2' 04 07 03 '3' 04 08 01", "[null,null,7,8]"},
        {"09 03 03 'a' 04 01 01 04 02", R"({"a":1,"0":2})"},
        {"09 01 03 '1' 04 01 03 'a' 04 02 01", R"({"1":1,"a":2})"},
        {"09 01 13 '123456789' 04 01 01", R"({"123456789":1})"},
        {"0B 09 '<a/>'", R"("<a/>")"},
        {"0C 07 'abc'", R"("YWJj")"},
        {"08 01 4014000000000000", "5"},
        {"0D 05 00 00000001 FFFFFFFF", "[1,-1]"},
        {"0E 05 00 00000001 FFFFFFFF", "[1,4294967295]"},
        {"0F 03 01 3FF8000000000000", "[1.5]"},
        {"10 05 00 01 06 03 'x' 06 00", R"(["x","x"])"},
        {"11 05 00 04 07 06 03 'x'  0A 0B 01 01 04 05", R"({"7":"x"})"},
    };
    for (const auto& [bytes, expected] : cases) {
        const auto value = Amf3::read(parseBytes(bytes));
        ASSERT_TRUE(value) << bytes;
        EXPECT_EQ(Json::write(*value), expected) << bytes;
    }
}

TEST(Amf3Test, reads_the_same_value_that_was_written)
{
    // The integers lie on both sides of each step in length: 127, 16383 and 2097151 are the
    // largest for 7, 14 and 21 bits. Below -268435456 or above 268435455 a number no longer fits
    // into 29 bits and needs the floating-point form.
    const Value shared = Value::record({{"name", "Kiwi"}});
    const Value record = Value::record({{"numbers", Value::list({0, 127, 128, 16383, 16384, 2097151, 2097152, 268435455,
                                                                 268435456, -1, -268435456, -268435457, 0.5, 1e300})},
                                        {"texts", Value::list({"", "a", "a", std::string(70000, 'x'), "name"})},
                                        {"", Value::record({{"", "empty names"}, {"b", 2}})},
                                        {"more", Value::record({{"", 1}})},
                                        {"one", shared},
                                        {"two", shared},
                                        {"flags", Value::list({true, false, Value()})},
                                        {"self", Value()}});
    const std::string expected = Json::write(record);
    // The record now contains itself, so the writer has to use a reference or it would never end.
    record.set("self", record);

    const auto read = Amf3::read(Amf3::write(record));
    ASSERT_TRUE(read);
    EXPECT_TRUE((*read)["self"] == *read);
    EXPECT_TRUE((*read)["one"] == (*read)["two"]);
    read->set("self", Value());
    EXPECT_EQ((*read)[""][""].text(), "empty names"); // empty names need a special form in this format
    for (const auto [key, value] : record.members()) {
        // The member without a name was checked above, and "self" has been replaced in the read
        // value.
        if (!key.empty() && key != "self") {
            EXPECT_EQ(Json::write((*read)[key]), Json::write(value)) << key;
        }
    }
    record.set("self", Value());
}

TEST(Amf3Test, writes_lists_with_gaps_in_a_short_form)
{
    const Value list = Value::list({1});
    list.set(5000, "far");
    // The null at the end makes the list 6001 long. The comparison as JSON would reveal a reader
    // or writer that drops it.
    list.set(6000, Value());
    const std::string bytes = Amf3::write(list);
    // Even one byte for each empty place would take about 6000.
    EXPECT_LT(bytes.size(), 40u);
    const auto read = Amf3::read(bytes);
    ASSERT_TRUE(read);
    EXPECT_EQ(Json::write(*read), Json::write(list));
}

TEST(Amf3Test, reports_damaged_data)
{
    // The length 09 announces four characters where three follow, and 02 refers to a second text
    // or list that does not exist.
    for (const char* bytes : {"", "04", "06 09 'abc'", "06 02", "09 02", "0A 05", "0A 07 01", "12 01",
                              "09 FF FF FF FF 01", "0A F3 01", "09 05 01 09 00"}) {
        std::string error;
        EXPECT_FALSE(Amf3::read(parseBytes(bytes), &error)) << bytes;
        EXPECT_NE(error, "") << bytes;
    }
}
