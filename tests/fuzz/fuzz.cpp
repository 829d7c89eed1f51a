// Looks for damaged input that a reader of outside data does not survive. It watches which code an input reaches, and
// so gets deep:
//
//     cmake --preset fuzz && cmake --build --preset fuzz --target fuzz
//     FORMAT=json build/fuzz/tests/fuzz/fuzz -max_total_time=60
#include "platform/codec/Formats.h"

#include <cstdint>
#include <cstdio>
#include <cstdlib>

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

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size)
{
    const char* name = std::getenv("FORMAT");
    static const Format* format = findFormat(name ? name : "");
    if (!format)
        std::exit(2);
    format->use({reinterpret_cast<const char*>(bytes), size});
    return 0;
}
