/*
 * Checks that the game's AMF3 reader understands the content tool's writer: JSON goes to a file,
 * Node.js converts it, and the result must give the same JSON. It needs `node` on the path and a
 * working directory that contains `tools`.
 */
#include "codec/Amf3.h"
#include "codec/Json.h"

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

/// JSON with edge cases of AMF3: integers of 29 bits, lengths of one to four bytes, repeated texts.
std::string edgeCasesJson()
{
    std::string table =
        R"({"list":[0,1,-1,127,128,16383,16384,2097151,2097152,268435455,268435456,-268435455,-268435457,)"
        R"(4294967295,0.1,-2.5,1e+21,1e-7,true,false,null,"","text","text","Ωμέγα 😀",[],{},[[1],{"a":{"b":[null]}}])";
    // The length is stored as 2n + 1, in 7 bits per byte at first: 63 gives 127 and fits into one
    // byte, 64 gives 129 and needs two. 8192 needs three and 1 << 20 four.
    for (const size_t length : {63, 64, 8191, 8192, 1 << 20})
        table += ",\"" + std::string(length, 'a') + "\"";
    return table + R"(],"more":{"text":"list"}})";
}

} // namespace

TEST(GameDataTest, reads_what_the_content_tools_have_written)
{
    const auto folder = std::filesystem::temp_directory_path() / ("gameData" + std::to_string(std::random_device()()));
    std::filesystem::create_directories(folder);
    const auto json = folder / "edges.json", packed = folder / "edges.bin";
    // The temporary stream is closed at the end of this statement, before `node` reads the file.
    std::ofstream(json) << edgeCasesJson();
    const auto command = "node --input-type=module -e \"import fs from 'fs';"
                         "import { writeAmf3 } from './tools/content/data/amf3.mjs';"
                         "fs.writeFileSync('" +
                         packed.string() + "', writeAmf3(JSON.parse(fs.readFileSync('" + json.string() + "'))))\"";
    ASSERT_EQ(std::system(command.c_str()), 0);

    std::string error;
    const auto data = Amf3::read(contentOf(packed), &error);
    ASSERT_TRUE(data) << error;
    // Unlike `EXPECT_EQ`, this does not print texts of over a megabyte on failure.
    EXPECT_TRUE(Json::write(*data) == edgeCasesJson());
    std::filesystem::remove_all(folder);
}
