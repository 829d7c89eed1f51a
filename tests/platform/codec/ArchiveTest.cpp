/*
 * Checks the size limit of zlib and that zip archives are read entry by entry, so that one damaged
 * entry does not spoil the others.
 */
#include "codec/Zip.h"
#include "codec/Zlib.h"
#include "platform/codec/Formats.h"

#include <gtest/gtest.h>

TEST(ArchiveTest, zlib_decompresses_only_up_to_the_given_size)
{
    const std::string bytes = "begin" + std::string(100000, '\0') + "end";
    const std::string packed = Zlib::compress(bytes);
    EXPECT_LT(packed.size(), 300u);
    EXPECT_EQ(Zlib::decompress(packed), bytes);
    EXPECT_EQ(Zlib::decompress(packed, bytes.size()), bytes);
    // With a limit one byte too small there is no result at all, not a shortened one.
    EXPECT_FALSE(Zlib::decompress(packed, bytes.size() - 1));
    EXPECT_FALSE(Zlib::decompress(packed.substr(0, packed.size() - 1)));
    EXPECT_EQ(Zlib::decompress(Zlib::compress("")), "");
}

TEST(ArchiveTest, zip_reads_the_archives_of_other_programs)
{
    const auto zip = Zip::open(sampleZip());
    ASSERT_TRUE(zip);
    // The archive's entry "sub/" is a folder and does not appear among the names.
    EXPECT_EQ(zip->names(), (std::vector<std::string>{"sub/a.txt", "b.txt"}));
    EXPECT_EQ(zip->read("sub/a.txt"), "hello");
    EXPECT_EQ(zip->read("b.txt"), "tick tock tick tock tick tock tick tock");
    EXPECT_FALSE(zip->read("c.txt"));
}

TEST(ArchiveTest, zip_detects_a_damaged_file_and_can_read_the_others)
{
    std::string archive = Zip::write({{"a", std::string(1000, 'a')}, {"b", "bee"}, {"empty", ""}});
    // The search skips the four bytes of the signature. `Zip::open` still accepts the archive, so
    // the flipped bit shows when "a" is read.
    archive[archive.find("a", 4) + 3] ^= 1;
    const auto zip = Zip::open(archive);
    ASSERT_TRUE(zip);
    EXPECT_FALSE(zip->read("a"));
    EXPECT_EQ(zip->read("b"), "bee");
    EXPECT_EQ(zip->read("empty"), "");
}
