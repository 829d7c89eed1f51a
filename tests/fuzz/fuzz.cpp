// Feeds a reader of outside data with damaged input until it fails:
//
//     cmake --preset sanitize && cmake --build --preset sanitize --target fuzz
//     build/sanitize/tests/fuzz/fuzz json 60       seconds; leaves the file `fuzz-input` if it dies
//
// Built with clang (cmake --preset sanitize -B build/fuzz -DCMAKE_CXX_COMPILER=clang++ -DCMAKE_C_COMPILER=clang), the
// search is clang's, and takes its options: `FORMAT=json build/fuzz/tests/fuzz/fuzz -max_total_time=60`.
#include "platform/codec/Formats.h"

#include <chrono>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <random>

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

} // namespace

#ifdef HAS_SEARCH

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size)
{
    const char* name = std::getenv("FORMAT");
    static const Format* format = findFormat(name ? name : "");
    if (!format)
        std::exit(2);
    format->use({reinterpret_cast<const char*>(bytes), size});
    return 0;
}

#else

extern "C" void __sanitizer_set_death_callback(void (*callback)());

namespace {

std::string input;

void saveInput()
{
    std::ofstream("fuzz-input", std::ios::binary) << input;
}

/// One to eight changes: a byte set, a bit turned, a piece taken out, doubled, or brought in from another sample.
std::string damage(const Format& format, std::mt19937& random)
{
    const auto below = [&random](size_t limit) { return limit ? random() % limit : 0; };
    std::string bytes = format.samples[below(format.samples.size())];
    for (size_t changes = 1 + below(8); changes > 0 && !bytes.empty(); --changes) {
        const size_t place = below(bytes.size());
        const size_t length = below(bytes.size() - place);
        const std::string& other = format.samples[below(format.samples.size())];
        switch (below(6)) {
        case 0:
            bytes[place] = static_cast<char>(random());
            break;
        case 1:
            bytes[place] = static_cast<char>(bytes[place] ^ 1 << below(8));
            break;
        case 2:
            bytes[place] = below(2) ? '\xFF' : '\0';
            break;
        case 3:
            bytes.erase(place, below(2) ? 1 : length);
            break;
        case 4:
            bytes.insert(place, bytes.substr(place, length));
            break;
        case 5:
            bytes.insert(place, other.substr(below(other.size()), 1 + below(16)));
            break;
        }
    }
    return bytes;
}

} // namespace

int main(int count, char** arguments)
{
    const Format* format = findFormat(count > 1 ? arguments[1] : "");
    if (!format)
        return 2;
    __sanitizer_set_death_callback(saveInput);
    const std::chrono::seconds time(count > 2 ? std::atoi(arguments[2]) : 10);
    const auto start = std::chrono::steady_clock::now();
    unsigned seed = 0;
    for (; std::chrono::steady_clock::now() - start < time; ++seed) {
        std::mt19937 random(seed);
        input = damage(*format, random);
        format->use(input);
    }
    std::printf("%s survived %u inputs\n", format->name.c_str(), seed);
}

#endif
