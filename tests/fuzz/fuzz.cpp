// Looks for damaged input with which a parser crashes. The fuzzer varies inputs and prefers those that reach new code:
//
//     cmake --preset fuzz && cmake --build --preset fuzz --target fuzz
//     FORMAT=json build/fuzz/tests/fuzz/fuzz -max_total_time=60
// The first inputs are valid: samples of the format and small files of the game. Inputs that reach new code are
// stored in build/fuzz/found and used again the next time.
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

/// The format in the environment variable FORMAT.
const Format& chosenFormat()
{
    const char* name = std::getenv("FORMAT");
    static const Format* format = findFormat(name ? name : "");
    if (!format)
        std::exit(2);
    return *format;
}

bool hasFormat(const fs::path& file)
{
    const std::string &format = chosenFormat().name, ending = file.extension().string();
    return format == "picture" ? ending == ".png" || ending == ".jpg"
           : format == "amf3"  ? file.string().find("earlier") != std::string::npos && ending == ".ViriverUZ"
                               : ending == "." + format;
}

void collectSamples(const fs::path& samples)
{
    constexpr uintmax_t MAX_SAMPLE_BYTES = 60'000; // larger files would slow the fuzzer down
    fs::remove_all(samples);
    fs::create_directories(samples);
    int number = 0;
    for (const std::string& sample : chosenFormat().samples)
        std::ofstream(samples / std::to_string(++number), std::ios::binary) << sample;
    for (const char* own : {"build/content", "tests"})
        if (fs::exists(own))
            for (const fs::directory_entry& file : fs::recursive_directory_iterator(own))
                if (file.is_regular_file() && file.file_size() <= MAX_SAMPLE_BYTES && hasFormat(file))
                    fs::copy(file, samples / std::to_string(++number));
}

} // namespace

/// Adds the folders with inputs to the arguments, unless the caller has passed files or folders.
extern "C" int LLVMFuzzerInitialize(int* count, char*** arguments)
{
    static std::vector<char*> all(*arguments, *arguments + *count);
    for (size_t i = 1; i < all.size(); ++i)
        if (all[i][0] != '-')
            return 0;
    static std::string found = "build/fuzz/found/" + chosenFormat().name,
                       samples = "build/fuzz/samples/" + chosenFormat().name;
    fs::create_directories(found);
    collectSamples(samples);
    all.insert(all.end(), {found.data(), samples.data(), nullptr});
    *count = static_cast<int>(all.size()) - 1;
    *arguments = all.data();
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size)
{
    chosenFormat().use({reinterpret_cast<const char*>(bytes), size});
    return 0;
}
