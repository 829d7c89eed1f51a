#include "platform/codec/Formats.h"

#include <gtest/gtest.h>
#include <random>

/// Has no expectations: a crash or, with sanitizers, an invalid memory access aborts the program.
TEST(DamagedInputTest, no_parser_crashes_with_damaged_input)
{
    std::mt19937 random(1);
    for (const Format& format : allFormats()) {
        for (const std::string& sample : format.samples) {
            SCOPED_TRACE(format.name);
            for (size_t place = 0; place < sample.size(); ++place) {
                format.use(sample.substr(0, place));
                std::string changed = sample;
                changed[place] = static_cast<char>(random());
                format.use(changed);
                changed[place] = static_cast<char>(sample[place] ^ 1 << random() % 8);
                format.use(changed);
            }
        }
    }
}
