/*
 * Turns a value into AMF 3 bytes in one depth-first pass that appends to a single buffer. Texts,
 * referable values and class descriptions are numbered in the order in which they are written,
 * since the reader numbers them the same way while reading and references contain only these
 * numbers. Anything that the reader stores must therefore be counted here too, and before its
 * content is written. An error clears `isValid`, which ends the recursion and discards the whole
 * output.
 */
#include "codec/Amf3.h"
#include "codec/Amf3Marker.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <deque>
#include <unordered_map>

namespace {

using enum Amf3Marker;

constexpr uint32_t MAX_UINT29 = (1 << 29) - 1;

/// Only uses the first and last 8 bytes and the length. This is fast, and sufficient for names of members, which are
/// most of the texts.
struct TextHash {
    size_t operator()(std::string_view text) const
    {
        uint64_t first = 0, last = 0;
        const size_t part = std::min(text.size(), sizeof first);
        std::memcpy(&first, text.data(), part);
        std::memcpy(&last, text.data() + text.size() - part, part);
        // Texts of up to 8 bytes have equal `first` and `last`. Without the rotation they would
        // cancel out, and all short texts of one length would collide.
        const uint64_t mixed = (first ^ std::rotl(last, 29) ^ text.size()) * 0x9E3779B97F4A7C15;
        return mixed ^ mixed >> 32;
    }
};

class Writer {
public:
    std::string bytes;
    bool isValid = true;

    void write(const Value& value, int depth)
    {
        // The reader has the same limit and also counts from 0, so whatever passes here isn't too
        // deep to be read.
        if (depth > Amf3::MAX_DEPTH)
            isValid = false;
        if (!isValid)
            return;
        switch (value.kind()) {
        case Value::Kind::NONE:
            return add(NONE);
        case Value::Kind::BOOLEAN:
            return add(value ? YES : NO);
        case Value::Kind::NUMBER:
            return writeNumber(value.number());
        case Value::Kind::TEXT:
            add(TEXT);
            return writeText(value.view());
        case Value::Kind::DATE:
            add(DATE);
            addNumber(AMF3_INLINE_FLAG);
            ++_valueCount;
            return addDouble(value.number());
        case Value::Kind::BYTES:
            add(BYTES);
            ++_valueCount;
            return addBytes(value.view());
        case Value::Kind::LIST:
            add(ARRAY);
            return writeList(value, depth);
        case Value::Kind::RECORD:
            add(OBJECT);
            return writeRecord(value, depth);
        }
    }

private:
    std::unordered_map<std::string_view, uint32_t, TextHash> _texts;
    // A deque doesn't move its elements when it grows, so the views in `_texts` stay valid.
    std::deque<std::string> _indexTexts; // owns the texts of list indices, to which `_texts` refers
    std::unordered_map<const void*, uint32_t> _values;
    // Includes dates and byte arrays. They are written in full each time, but the reader stores
    // them, so leaving them out would shift all later references.
    uint32_t _valueCount = 0;
    uint32_t _traitsCount = 0;
    // Numbers of the two class descriptions that are used: without member names, and with one empty name. They are
    // counted from 1; 0 means not written yet.
    uint32_t _plainTraits = 0;
    uint32_t _emptyNameTraits = 0;

    void addByte(unsigned byte) { bytes += static_cast<char>(byte); }
    void add(Amf3Marker marker) { bytes += static_cast<char>(marker); }
    void addNumber(size_t number)
    {
        if (number < 1 << 7)
            return addByte(static_cast<uint8_t>(number));
        // Lengths are shifted left by one for the flag, so a text or list can have at most 2^28 -
        // 1 bytes or items.
        if (number > MAX_UINT29)
            isValid = false;
        // The fourth byte holds 8 bits instead of 7, hence the shifts by 22, 15 and 8. For
        // example, 1 << 21 becomes 80 C0 80 00.
        if (number >= 1 << 21) {
            addByte(static_cast<uint8_t>(number >> 22 | 0x80));
            addByte(static_cast<uint8_t>(number >> 15 | 0x80));
            addByte(static_cast<uint8_t>(number >> 8 | 0x80));
            return addByte(static_cast<uint8_t>(number));
        }
        // 300 needs only two bytes: 82 2C, which is 2 * 128 + 44.
        if (number >= 1 << 14)
            addByte(static_cast<uint8_t>(number >> 14 | 0x80));
        addByte(static_cast<uint8_t>(number >> 7 | 0x80));
        addByte(number & 0x7F);
    }
    void addDouble(double number)
    {
        const auto bits = std::bit_cast<uint64_t>(number);
        for (int shift = 56; shift >= 0; shift -= 8)
            addByte(static_cast<uint8_t>(bits >> shift));
    }
    void addBytes(std::string_view content)
    {
        addNumber(content.size() << 1 | AMF3_INLINE_FLAG);
        bytes += content;
    }

    void writeNumber(double number)
    {
        constexpr double INTEGER_LIMIT = 1 << 28;
        // Integers have 29 bits including the sign, so -1 is stored as 0x1FFFFFFF. Negative zero
        // would lose its sign as an integer. NaN fails the comparisons and is also written as a
        // double.
        const bool isShort = number >= -INTEGER_LIMIT && number < INTEGER_LIMIT && number == std::trunc(number) &&
                             !(number == 0 && std::signbit(number));
        add(isShort ? INTEGER : DOUBLE);
        if (isShort)
            addNumber(static_cast<uint32_t>(static_cast<int32_t>(number)) & MAX_UINT29);
        else
            addDouble(number);
    }

    void writeText(std::string_view text)
    {
        if (text.empty())
            return addNumber(AMF3_INLINE_FLAG);
        const auto [known, isNew] = _texts.try_emplace(text, static_cast<uint32_t>(_texts.size()));
        if (isNew)
            addBytes(text);
        else
            addNumber(size_t(known->second) << 1);
    }

    /// Writes a reference if the list or record was written before. Returns false if its content has to be written.
    bool writeReference(const Value& value)
    {
        if (!value.isShared()) { // the value can't occur again
            ++_valueCount;
            return false;
        }
        // The number is assigned before the content is written, so a list that contains itself
        // finds its own entry and becomes a reference instead of endless recursion.
        const auto [known, isNew] = _values.try_emplace(value.identity(), _valueCount);
        if (isNew)
            ++_valueCount;
        else
            addNumber(size_t(known->second) << 1);
        return !isNew;
    }

    void writeList(const Value& list, int depth)
    {
        if (writeReference(list))
            return;
        if (isSparse(list))
            return writeSparse(list, depth);
        addNumber(list.size() << 1 | AMF3_INLINE_FLAG);
        // Ends the named members, of which a dense list has none. The reader expects them before
        // the items.
        writeText("");
        for (const Value& item : list.items())
            write(item, depth + 1);
    }
    static bool isSparse(const Value& list)
    {
        size_t filled = 0;
        for (const Value& item : list.items())
            filled += item.isNone() ? 0 : 1;
        // A list of 100 items is sparse with up to 24 filled ones. Short lists are always written
        // densely.
        return list.size() > 16 && filled < list.size() / 4;
    }
    void writeSparse(const Value& list, int depth)
    {
        // The length is 0 because all items follow as named members, with their index as the name.
        addNumber(AMF3_INLINE_FLAG);
        for (size_t index = 0; index < list.size(); ++index) {
            const Value item = list[index];
            // Skips empty items, but not the last one, since its index defines the length.
            if (item.isNone() && index + 1 < list.size())
                continue;
            writeText(_indexTexts.emplace_back(std::to_string(index)));
            write(item, depth + 1);
        }
        writeText("");
    }

    void writeRecord(const Value& record, int depth)
    {
        if (writeReference(record))
            return;
        // An empty name marks the end of the named members, so a member with an empty name has to be part of the class
        // description.
        const bool hasEmptyName = record.has("");
        writeTraits(hasEmptyName);
        // Must come directly after the class description, because the reader takes the values of
        // its names before any named members.
        if (hasEmptyName)
            write(record[""], depth + 1);
        for (const auto [name, value] : record.members()) {
            if (name.empty())
                continue;
            writeText(name);
            write(value, depth + 1);
        }
        writeText("");
    }
    void writeTraits(bool hasEmptyName)
    {
        // The bits of `PLAIN` stand for an inline object (1), an inline description (2) and
        // further named members (8). The number of names starts at bit 4.
        constexpr uint32_t TRAITS_REFERENCE = 1, PLAIN = 0b1011, ONE_NAME = 1 << 4;
        uint32_t& traits = hasEmptyName ? _emptyNameTraits : _plainTraits;
        // If the description with the empty name was the second one written, its reference is 1 <<
        // 2 | 1 = 5.
        if (traits > 0)
            return addNumber((traits - 1) << 2 | TRAITS_REFERENCE);
        traits = ++_traitsCount;
        addNumber(hasEmptyName ? PLAIN | ONE_NAME : PLAIN);
        writeText(""); // the class has no name
        if (hasEmptyName)
            writeText("");
    }
};

} // namespace

std::string Amf3::write(const Value& value, size_t length)
{
    Writer writer;
    writer.bytes.reserve(length);
    writer.write(value, 0);
    // Even an empty value takes one marker byte, so "" can only mean failure.
    return writer.isValid ? std::move(writer.bytes) : std::string();
}
