/*
 * Checks that Folder stores private files, stays inside its own root, replaces files as a whole
 * and clears away what is old. Each test works in a new temporary directory, and the folder under
 * test is "game" inside it. This leaves room for files beside the root, which the folder must not
 * reach. Some tests go around Folder and use the file system directly, to prepare leftovers or to
 * look at permissions.
 */
#include "files/Folder.h"

#include "TestFolder.h"

#include <fstream>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

namespace {

using namespace std::string_literals;

struct FolderTest : testing::Test {
    TestFolder temporary;
    Folder folder{temporary.path() + "/game"};
};

TEST_F(FolderTest, files_can_only_be_read_by_their_owner)
{
    // The suffix s keeps the bytes after the zero. A plain character pointer would end the text at
    // "a".
    const std::string bytes = "a\0b\r\n\xff"s;
    EXPECT_EQ(folder.read("users/7.bin"), std::nullopt);
    EXPECT_TRUE(folder.write("users/7.bin", "the first, which is longer"));
    // This content is shorter than the one before, so a write that did not cut off the old rest
    // would be noticed.
    EXPECT_TRUE(folder.write("users/7.bin", bytes));
    EXPECT_EQ(folder.read("/users/7.bin"), bytes);
    EXPECT_EQ(folder.subfolder("users").fileNames(), std::vector{"7.bin"s}) << "no temporary file may be left";

    struct stat about;
    ASSERT_EQ(stat((temporary.path() + "/game/users/7.bin").c_str(), &about), 0);
    // The mask keeps the permission bits, since st_mode also holds the type of the file.
    EXPECT_EQ(about.st_mode & 0777, 0600u);
    ASSERT_EQ(stat((temporary.path() + "/game/users").c_str(), &about), 0);
    EXPECT_EQ(about.st_mode & 0777, 0700u);

    EXPECT_TRUE(folder.remove("users/7.bin"));
    EXPECT_FALSE(folder.has("users/7.bin"));
}

TEST_F(FolderTest, gives_no_access_to_files_outside_the_folder)
{
    std::ofstream(temporary.path() + "/secret") << "outside";
    ASSERT_TRUE(folder.write("in/file", "inside"));
    EXPECT_EQ(folder.read("./in//file"), "inside");
    // The last path contains a zero byte. A C function would stop there and open "in/file", which
    // exists.
    for (const std::string& path :
         std::vector<std::string>{"../secret", "/../secret", "in/../../secret", "in/..\\..\\secret", "..\\secret",
                                  "%2e%2e/secret", "in/../file", "in/file\0.png"s}) {
        EXPECT_EQ(folder.read(path), std::nullopt) << path;
        EXPECT_FALSE(folder.has(path)) << path;
    }
    EXPECT_FALSE(folder.write("../secret", "changed"));
    folder.remove("../secret");
    EXPECT_TRUE(std::filesystem::exists(temporary.path() + "/secret"));
    EXPECT_EQ(folder.read("in"), std::nullopt) << "a folder can't be read like a file";
    EXPECT_EQ(folder.read(""), std::nullopt);
}

TEST_F(FolderTest, keeps_the_old_file_if_the_new_one_cannot_be_written)
{
    ASSERT_TRUE(folder.write("taken/file", "old"));
    EXPECT_FALSE(folder.write("taken", "a file where a folder is"));
    EXPECT_FALSE(folder.write("taken/file/below", "a file below a file"));
    EXPECT_EQ(folder.read("taken/file"), "old");
    // The root contains only the folder "taken", so an empty list shows that the failed writes
    // left no temporary file.
    EXPECT_TRUE(folder.fileNames().empty());
}

/// The temporary files have the id of this process, as if they were left by a killed process with the same id.
TEST_F(FolderTest, ignores_and_removes_temporary_files_of_killed_processes)
{
    ASSERT_TRUE(folder.write("file", "old"));
    std::vector<std::filesystem::path> leftovers;
    // Fifty names are occupied, so a write that counts up from a low number has to cope with names
    // that are already in use.
    for (int i = 0; i < 50; ++i) {
        leftovers.push_back(temporary.path() + "/game/" +
                            ("file." + std::to_string(getpid()) + "-" + std::to_string(i) + ".new"));
        std::ofstream(leftovers.back()) << "half of a longer file";
    }
    EXPECT_TRUE(folder.write("file", "new"));
    EXPECT_EQ(folder.read("file"), "new");

    std::ofstream(leftovers[0]) << "being written by somebody else";
    std::ofstream(leftovers[1]) << "long ago";
    // Only the age tells the two files apart: the one written just now may still be in use, the
    // one from an hour ago is not.
    last_write_time(leftovers[1], std::filesystem::file_time_type::clock::now() - std::chrono::hours(1));
    folder.removeTemporaryFiles();
    EXPECT_TRUE(exists(leftovers[0]));
    EXPECT_FALSE(exists(leftovers[1]));
}

TEST_F(FolderTest, reads_a_complete_file_while_another_thread_replaces_it)
{
    // The contents differ in letter and length, so a mixture or a partial file equals neither of
    // them.
    const std::string a(100'000, 'a');
    const std::string b(50'000, 'b');
    ASSERT_TRUE(folder.write("file", a));
    std::thread writer([&] {
        for (int i = 0; i < 50; ++i)
            EXPECT_TRUE(folder.write("file", i % 2 ? a : b));
    });
    for (int i = 0; i < 200; ++i) {
        const auto read = folder.read("file");
        EXPECT_TRUE(read == a || read == b);
    }
    writer.join();
}

TEST_F(FolderTest, limitSize_deletes_the_oldest_files)
{
    for (const char* name : {"c", "a", "b"}) {
        ASSERT_TRUE(folder.write(name, "1234567890"));
        std::this_thread::sleep_for(std::chrono::milliseconds(10)); // so that the files have different times
    }
    // Three files of 10 bytes make 30, one more than allowed. Deleting "c", the first one written,
    // leaves 20.
    folder.limitTotalSize(29);
    EXPECT_EQ(folder.fileNames(), (std::vector{"a"s, "b"s}));
}

} // namespace
