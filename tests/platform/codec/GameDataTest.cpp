#include "codec/Amf3.h"
#include "codec/Json.h"
#include "codec/Zlib.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <random>
#include <sstream>

namespace {

std::string contentOf(const std::filesystem::path& file)
{
    std::stringstream text;
    text << std::ifstream(file, std::ios::binary).rdbuf();
    return text.str();
}

/// What stands at the edges of the format: whole numbers of 29 bits, lengths of one to four bytes, repeated texts.
/// A layout may hold anything.
std::string edges()
{
    std::string table =
        R"({"list":[0,1,-1,127,128,16383,16384,2097151,2097152,268435455,268435456,-268435455,-268435457,)"
        R"(4294967295,0.1,-2.5,1e+21,1e-7,true,false,null,"","text","text","Ωμέγα 😀",[],{},[[1],{"a":{"b":[null]}}])";
    for (const size_t length : {63, 64, 8191, 8192, 1 << 20})
        table += ",\"" + std::string(length, 'a') + "\"";
    return table + R"(],"more":{"text":"list"}})";
}

} // namespace

TEST(GameDataTest, the_program_reads_what_the_content_compiler_wrote)
{
    const auto folder = std::filesystem::temp_directory_path() / ("gameData" + std::to_string(std::random_device()()));
    std::filesystem::create_directories(folder / "content/layout");
    std::ofstream(folder / "content/layout/Edges.json") << edges();
    const auto command = "node tools/content/build.mjs " + (folder / "out").string() + " --content " +
                         (folder / "content").string() + " >/dev/null";
    ASSERT_EQ(std::system(command.c_str()), 0);

    const auto unpacked = Zlib::unpack(contentOf(folder / "out/assets/mobileData.bin"));
    ASSERT_TRUE(unpacked);
    std::string error;
    const auto data = Amf3::read(*unpacked, &error);
    ASSERT_TRUE(data) << error;
    const std::string expected = R"({"LAYOUT":{"Edges":)" + edges() + "}}";
    EXPECT_TRUE(Json::write(*data) == expected);
    EXPECT_TRUE(contentOf(folder / "out/assets/mobileData.json") == expected);
    std::filesystem::remove_all(folder);
}
