// Looks for damaged input that a reader of outside data does not survive. It watches which code an input reaches, and
// so gets deep:
//
//     cmake --preset fuzz && cmake --build --preset fuzz --target fuzz
//     FORMAT=json build/fuzz/tests/fuzz/fuzz -max_total_time=60
//
// It begins with good input: the format's samples and the game's own small files. What it finds on the way is kept for
// the next time, in build/fuzz/found.
#include "platform/codec/Formats.h"

#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>

namespace fs = std::filesystem;

namespace {

const Format* findFormat(std::string_view name)
{
    for (const Format& format : allFormats()) {
        if (format.name == name)
            return &format;
    }
    std::fprintf(stderr, "Which format?");
    for (const Format& format : allFormats())
        std::fprintf(stderr, " %s", format.name.c_str());
    std::fprintf(stderr, "\n");
    return nullptr;
}

/// The one that the environment names.
const Format& chosen()
{
    const char* name = std::getenv("FORMAT");
    static const Format* format = findFormat(name ? name : "");
    if (!format)
        std::exit(2);
    return *format;
}

bool isOfFormat(const fs::path& file)
{
    const std::string &format = chosen().name, ending = file.extension().string();
    return format == "picture" ? ending == ".png" || ending == ".jpg"
           : format == "amf3"  ? file.string().find("earlier") != std::string::npos && ending == ".ViriverUZ"
                               : ending == "." + format;
}

void collect(const fs::path& samples)
{
    constexpr uintmax_t LARGEST = 60'000; // bytes
    fs::remove_all(samples);
    fs::create_directories(samples);
    int number = 0;
    for (const std::string& sample : chosen().samples)
        std::ofstream(samples / std::to_string(++number), std::ios::binary) << sample;
    for (const char* own : {"build/content", "tests"})
        if (fs::exists(own))
            for (const fs::directory_entry& file : fs::recursive_directory_iterator(own))
                if (file.is_regular_file() && file.file_size() <= LARGEST && isOfFormat(file))
                    fs::copy(file, samples / std::to_string(++number));
}

} // namespace

/// Whoever names files or folders wants those alone.
extern "C" int LLVMFuzzerInitialize(int* count, char*** arguments)
{
    static std::vector<char*> all(*arguments, *arguments + *count);
    for (size_t i = 1; i < all.size(); ++i)
        if (all[i][0] != '-')
            return 0;
    static std::string found = "build/fuzz/found/" + chosen().name, samples = "build/fuzz/samples/" + chosen().name;
    fs::create_directories(found);
    collect(samples);
    all.insert(all.end(), {found.data(), samples.data(), nullptr});
    *count = static_cast<int>(all.size()) - 1;
    *arguments = all.data();
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size)
{
    chosen().use({reinterpret_cast<const char*>(bytes), size});
    return 0;
}
