// Makes the content with which the tests play: the built content, with the prices, times and rewards of tables.json.
// Designers can change the numbers of the game without breaking a test.
#include "ShippedTables.h"
#include "codec/Amf3.h"
#include "codec/Json.h"
#include "codec/Zlib.h"
#include "single/GameTest.h"

#include <fstream>

namespace fs = std::filesystem;

namespace {

constexpr const char* TEST_TABLES = "tests/single/tables.json";

std::string readFile(const fs::path& path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator(file), {}};
}

/// The name by which `tables.json` refers to an entry of a list: its "id", or its first value if it is a list, too.
Value idOf(const Value& entry)
{
    return entry.isList() ? entry[size_t{0}] : entry["id"];
}

void changeEntries(const Value& list, const Value& changes);

/// Changes records field by field, and lists whose entries have an id entry by entry. Replaces everything else.
void change(const Value& table, const Value& changes)
{
    for (const auto [key, value] : changes.members()) {
        const Value old = table[key];
        if (old.isRecord() && value.isRecord())
            change(old, value);
        else if (!value.isList() || idOf(value[size_t{0}]).isNone())
            table.set(key, value);
        else
            changeEntries(old, value);
    }
}

void changeEntries(const Value& list, const Value& changes)
{
    for (const Value& entry : changes.items())
        for (size_t i = 0; i < list.size(); ++i) {
            const bool isSame = idOf(list[i]) == idOf(entry);
            if (isSame && entry.isRecord())
                change(list[i], entry);
            else if (isSame)
                list.set(i, entry);
        }
}

/// Makes the test content before the first test, if the built content or `tables.json` has changed.
struct TestContent : testing::Environment {
    // The time of the newest file from which the test content is made. The new files get the same, because the server
    // announces it as the revision of the game data, which must not change while another test program runs.
    fs::file_time_type time;

    void SetUp() override
    {
        const fs::path assets = fs::path(CONTENT_FOLDER) / "assets", built = fs::path(SHIPPED_CONTENT) / "assets",
                       gameData = assets / "mobileData.bin";
        time = std::max(fs::last_write_time(built / "mobileData.bin"), fs::last_write_time(TEST_TABLES));
        std::error_code isMissing;
        if (fs::last_write_time(gameData, isMissing) == time && !isMissing)
            return;
        fs::create_directories(assets);
        for (const fs::directory_entry& entry : fs::directory_iterator(built))
            if (std::error_code exists; entry.path().filename() != gameData.filename())
                fs::create_symlink(fs::relative(entry, assets), assets / entry.path().filename(), exists);
        const Value changes = readJson(TEST_TABLES);
        const Value serverTables = readJson(built / "serverData.json");
        change(serverTables, changes);
        write(assets / "serverData.json", Json::write(serverTables));
        const Value tables = Amf3::read(Zlib::decompress(readFile(built / "mobileData.bin")).value()).value();
        change(tables, changes);
        write(gameData, Zlib::compress(Amf3::write(tables)));
    }
    /// Other test programs may read or make the same file at this moment.
    void write(const fs::path& path, const std::string& content) const
    {
        const fs::path newFile = path.string() + std::to_string(::getpid());
        std::ofstream(newFile, std::ios::binary) << content;
        fs::last_write_time(newFile, time);
        fs::rename(newFile, path);
    }
};

const testing::Environment* const environment = testing::AddGlobalTestEnvironment(new TestContent);

} // namespace
