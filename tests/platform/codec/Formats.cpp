/*
 * Supplies each parser with valid samples and with a function that runs it and uses its result.
 * `allFormats` joins the two, so a test can damage the samples and pass them on without knowing
 * the format. The functions accept any bytes and return quietly if the parser refuses them.
 * `parseBytes` and the two samples from other programs also serve the tests of the single formats.
 */
#include "platform/codec/Formats.h"

#include "codec/Amf3.h"
#include "codec/Base64.h"
#include "codec/Json.h"
#include "codec/Picture.h"
#include "codec/Xml.h"
#include "codec/Zip.h"
#include "codec/Zlib.h"

namespace {

// Damaged references can produce a value that contains itself, as the sample "09 05 01 09 00 …"
// does: 09 00 refers to the list being read. Each value is therefore cleared recursively after
// use, and the original last, since the other steps still read it.
void testAmf3(std::string_view bytes)
{
    const auto value = Amf3::read(bytes);
    if (!value)
        return;
    const std::string written = Amf3::write(*value);
    // The writer can return an empty text, which is not worth reading again.
    if (const auto again = written.empty() ? std::nullopt : Amf3::read(written))
        again->clearRecursively();
    Json::write(*value);
    const Value copy = value->copy();
    copy.clearRecursively();
    value->clearRecursively();
}

void testJson(std::string_view text)
{
    if (const auto value = Json::read(text))
        Json::write(*value);
}

// Asks for a number in each child, so that damaged attribute texts reach the conversion too.
void testXml(std::string_view text)
{
    const auto root = Xml::read(text);
    if (!root)
        return;
    for (const Xml& child : root->children())
        child.number("x");
}

void testZip(std::string_view bytes)
{
    const auto zip = Zip::open(std::string(bytes));
    if (!zip)
        return;
    // `Zip::open` alone does not find damaged contents, so every entry is read as well.
    for (const std::string& name : zip->names())
        zip->read(name);
}

void testZlib(std::string_view bytes)
{
    // The limit of 1 MiB keeps damaged data from expanding without bounds.
    Zlib::decompress(bytes, 1 << 20);
}

void testPicture(std::string_view bytes)
{
    Picture::read(bytes);
}

// `bird` occurs twice and "Kiwi" also stands alone, which makes the AMF3 writer meet repeated
// objects and texts. The nameless member, the null and the negative number are further special
// cases.
Value sampleRecord()
{
    const Value bird = Value::record({{"name", "Kiwi"}, {"age", 3}, {"height", 0.45}, {"", true}});
    const Value record = Value::record({{"birds", Value::list({bird, bird, Value(), "Kiwi", -7})},
                                        {"day", Value::date(1.7e12)},
                                        {"raw", Value::bytes("\1\2\3")}});
    return record;
}

} // namespace

const std::vector<Format>& allFormats()
{
    // Built at the first call, so it does not depend on the order in which globals are
    // initialized. The returned reference stays valid for later calls.
    static const std::vector<Format> FORMATS = {
        {"amf3",
         {Amf3::write(sampleRecord()), parseBytes("09 05 01  0A 13 09 'Bird' 09 'name' 06 09 'Kiwi'  0A 01 06 04"),
          parseBytes("09 07 01  0D 05 00 00000001 FFFFFFFF  11 03 00 06 03 'k' 04 05  09 01 05 '10' 04 07 01"),
          parseBytes("09 05 01 09 00 0B 09 '<a/>'")},
         testAmf3},
        {"json",
         {Json::write(sampleRecord()), R"([{"a": -1.5e3, "\u00e4\ud83d\ude00": [[], {}, null]}, "\n\/"])"},
         testJson},
        {"xml", {R"(<?xml version="1.0"?><a><!-- b --><r n="b&amp;c" x="12"/><![CDATA[x]]>text</a>)"}, testXml},
        {"zip", {sampleZip()}, testZip},
        {"zlib", {Zlib::compress("tick tock tick tock tick"), Zlib::compress(std::string(5000, 'a') + "b")}, testZlib},
        {"picture", {Picture::writePng({3, 2, std::vector<uint8_t>(24, 200)}), sampleJpeg()}, testPicture},
    };
    return FORMATS;
}

// Takes two digits at a time, so "FFFFFFFF" gives four bytes, and copies quoted characters as they
// are: "04 'ab'" gives 04 61 62. Every quote needs its partner, and anything else must be
// hexadecimal.
std::string parseBytes(std::string_view notation)
{
    std::string bytes;
    for (size_t place = 0; place < notation.size();) {
        if (notation[place] == '\'') {
            const size_t end = notation.find('\'', place + 1);
            bytes += notation.substr(place + 1, end - place - 1);
            place = end + 1;
        } else if (notation[place] == ' ') {
            ++place;
        } else {
            bytes += static_cast<char>(std::stoi(std::string(notation.substr(place, 2)), nullptr, 16));
            place += 2;
        }
    }
    return bytes;
}

std::string sampleJpeg()
{
    // The pieces form one text without separators. It must remain complete Base64, because the
    // result is used without a check.
    return *Base64::decode(
        "/9j/4AAQSkZJRgABAQAAAQABAAD/2wBDAA0JCgsKCA0LCgsODg0PEyAVExISEyccHhcgLikxMC4pLSwzOko+MzZGNywtQFdBRkxO"
        "UlNSMj5aYVpQYEpRUk//2wBDAQ4ODhMREyYVFSZPNS01T09PT09PT09PT09PT09PT09PT09PT09PT09PT09PT09PT09PT09PT09P"
        "T09PT09PT0//wAARCAAIABADASIAAhEBAxEB/8QAFQABAQAAAAAAAAAAAAAAAAAAAAb/xAAWEAEBAQAAAAAAAAAAAAAAAAAAFGH/"
        "xAAVAQEBAAAAAAAAAAAAAAAAAAAEBv/EABcRAAMBAAAAAAAAAAAAAAAAAAAEFVL/2gAMAwEAAhEDEQA/AJGzSzQVsZTIys1o/9k=");
}

std::string sampleZip()
{
    return *Base64::decode(
        "UEsDBAoAAAAAAK2jll0AAAAAAAAAAAAAAAAEAAAAc3ViL1BLAwQKAAAAAACto5ZdhqYQNgUAAAAFAAAACQAAAHN1Yi9hLnR4dGhl"
        "bGxvUEsDBBQAAAAIAK2jll0roYwSDAAAACcAAAAFAAAAYi50eHQryUzOVijJBxH4WABQSwECHgMKAAAAAACto5ZdAAAAAAAAAAAA"
        "AAAABAAAAAAAAAAAABAA7UEAAAAAc3ViL1BLAQIeAwoAAAAAAK2jll2GphA2BQAAAAUAAAAJAAAAAAAAAAEAAACkgSIAAABzdWIv"
        "YS50eHRQSwECHgMUAAAACACto5ZdK6GMEgwAAAAnAAAABQAAAAAAAAABAAAApIFOAAAAYi50eHRQSwUGAAAAAAMAAwCcAAAAfQAA"
        "AAcAY29tbWVudA==");
}
