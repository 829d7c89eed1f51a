#include "codec/Amf3.h"
#include "codec/Amf3Marker.h"

#include <bit>
#include <cmath>
#include <deque>
#include <unordered_set>
#include <vector>

namespace {

using enum Amf3Marker;

/// The class description of objects: their members are stored without names, in this order. Further members with names
/// may follow.
struct Traits {
    std::vector<Value> names;
    bool hasNamedMembers = false;
};

/// After an error all functions return empty values, so that callers need not check after each step.
class Reader {
public:
    explicit Reader(std::string_view bytes) : _bytes(bytes) {}

    std::optional<Value> readAll()
    {
        Value value = readValue(0);
        if (_isDamaged || _hasDiscarded)
            clearAllExcept(_isDamaged ? Value() : value);
        return _isDamaged ? std::nullopt : std::optional(std::move(value));
    }
    size_t position() const { return _position; }

private:
    std::string_view _bytes;
    size_t _position = 0;
    bool _isDamaged = false;
    bool _hasDiscarded = false;    // whether a value was read that is not part of the result
    size_t _allowedGaps = 1 << 20; // limits the empty items of all lists, since a few bytes can define a huge list
    std::vector<Value> _texts;
    std::vector<Value> _values;
    std::deque<Traits> _traits;

    Value fail()
    {
        _isDamaged = true;
        return {};
    }

    /// Clears all lists and records that are not part of the result. They may contain themselves and would never be
    /// freed.
    void clearAllExcept(const Value& result)
    {
        std::unordered_set<const void*> kept;
        std::vector<Value> waiting{result};
        while (!waiting.empty()) {
            const Value value = std::move(waiting.back());
            waiting.pop_back();
            if (!value.identity() || !kept.insert(value.identity()).second)
                continue;
            waiting.insert(waiting.end(), value.items().begin(), value.items().end());
            for (const auto [name, member] : value.members())
                waiting.push_back(member);
        }
        for (const Value& value : _values) {
            if (!kept.contains(value.identity()))
                value.clear();
        }
    }

    size_t bytesLeft() const { return _bytes.size() - _position; }
    uint8_t readByte()
    {
        if (_position < _bytes.size())
            return static_cast<uint8_t>(_bytes[_position++]);
        _isDamaged = true;
        return 0;
    }
    /// Reads a number of one to four bytes. The first three have 7 bits each and a flag for another byte; the fourth
    /// has 8 bits.
    uint32_t readNumber()
    {
        uint32_t number = 0;
        for (int count = 0; count < 3; ++count) {
            const uint32_t byte = readByte();
            number = number << 7 | (byte & 0x7F);
            if (byte < 0x80)
                return number;
        }
        return number << 8 | readByte();
    }
    uint64_t readBigEndian(size_t length)
    {
        uint64_t number = 0;
        for (const char byte : readBytes(length))
            number = number << 8 | static_cast<uint8_t>(byte);
        return number;
    }
    double readDouble() { return std::bit_cast<double>(readBigEndian(8)); }
    std::string_view readBytes(size_t length)
    {
        if (length > bytesLeft()) {
            _isDamaged = true;
            return {};
        }
        _position += length;
        return _bytes.substr(_position - length, length);
    }

    Value findEarlier(const std::vector<Value>& table, uint32_t number)
    {
        return number < table.size() ? table[number] : fail();
    }
    Value storeForReferences(Value value)
    {
        _values.push_back(value);
        return value;
    }

    void setMember(const Value& target, const Value& name, Value value)
    {
        const size_t before = target.size();
        target.set(name, std::move(value));
        _hasDiscarded |= target.size() == before;
    }

    Value readText()
    {
        const uint32_t head = readNumber();
        if (!(head & AMF3_INLINE_FLAG))
            return findEarlier(_texts, head >> 1);
        const Value text(readBytes(head >> 1));
        if (head != AMF3_INLINE_FLAG) // the format has no references to empty texts
            _texts.push_back(text);
        return text;
    }

    Value readValue(int depth)
    {
        if (depth > Amf3::MAX_DEPTH)
            return fail();
        const auto marker = static_cast<Amf3Marker>(readByte());
        switch (marker) {
        case UNDEFINED:
        case NONE:
            return {};
        case NO:
            return false;
        case YES:
            return true;
        case INTEGER:
            return static_cast<int32_t>(readNumber() << 3) >> 3; // extends the sign, which is the highest of 29 bits
        case DOUBLE:
            return readDouble();
        case TEXT:
            return readText();
        default:
            return readReferable(marker, depth);
        }
    }

    /// Reads a value of a type that later values can refer to.
    Value readReferable(Amf3Marker marker, int depth)
    {
        const uint32_t head = readNumber();
        if (!(head & AMF3_INLINE_FLAG))
            return findEarlier(_values, head >> 1);
        const uint32_t length = head >> 1;
        switch (marker) {
        case XML_DOCUMENT:
        case XML:
            return storeForReferences(readBytes(length));
        case DATE:
            return storeForReferences(Value::date(readDouble()));
        case ARRAY:
            return readArray(length, depth);
        case OBJECT:
            return readObject(head, depth);
        case BYTES:
            return storeForReferences(Value::bytes(readBytes(length)));
        case INTEGERS:
        case UNSIGNED_INTEGERS:
        case DOUBLES:
        case OBJECTS:
            return readVector(marker, length, depth);
        case DICTIONARY:
            return readDictionary(length, depth);
        default:
            return fail();
        }
    }

    /// An array starts with named members, up to an empty name. Then follow the items without names.
    Value readArray(uint32_t length, int depth)
    {
        const size_t number = _values.size();
        Value array = storeForReferences(Value::list());
        for (Value name = readText(); !name.view().empty() && !_isDamaged; name = readText()) {
            if (array.isList() && !allowGap(array, name))
                _values[number] = array = toRecord(array);
            setMember(array, name, readValue(depth + 1));
        }
        _hasDiscarded |= array.size() > 0;
        for (size_t index = 0; index < length && !_isDamaged; ++index) {
            if (!array.set(index, readValue(depth + 1)))
                return fail();
        }
        return array;
    }
    bool allowGap(const Value& list, const Value& name)
    {
        const double index = name.number();
        if (Value(index).text() != name.view() || index < 0 || index != std::floor(index))
            return false;
        const double gap = index - static_cast<double>(list.size());
        if (gap > static_cast<double>(_allowedGaps))
            return false;
        _allowedGaps -= gap > 0 ? static_cast<size_t>(gap) : 0;
        return true;
    }
    static Value toRecord(const Value& list)
    {
        const Value record = Value::record();
        for (size_t index = 0; index < list.size(); ++index) {
            if (const Value item = list[index]; !item.isNone())
                record.set(index, item);
        }
        list.clear(); // if the list contained itself, it would never be freed
        return record;
    }

    Value readObject(uint32_t head, int depth)
    {
        const Traits* traits = readTraits(head);
        if (!traits)
            return fail();
        const Value record = storeForReferences(Value::record());
        for (const Value& name : traits->names) {
            if (_isDamaged)
                return {};
            setMember(record, name, readValue(depth + 1));
        }
        if (!traits->hasNamedMembers)
            return record;
        for (Value name = readText(); !name.view().empty() && !_isDamaged; name = readText())
            setMember(record, name, readValue(depth + 1));
        return record;
    }
    const Traits* readTraits(uint32_t head)
    {
        constexpr uint32_t HAS_INLINE_TRAITS = 2, HAS_OWN_FORMAT = 4, HAS_MORE = 8;
        if (!(head & HAS_INLINE_TRAITS))
            return head >> 2 < _traits.size() ? &_traits[head >> 2] : nullptr;
        if (head & HAS_OWN_FORMAT)
            return nullptr; // written by the class's own function, in an unknown format
        readText();         // skips the name of the class
        Traits traits{.hasNamedMembers = (head & HAS_MORE) != 0};
        for (uint32_t count = head >> 4; count > 0 && !_isDamaged; --count)
            traits.names.push_back(readText());
        return &_traits.emplace_back(std::move(traits));
    }

    Value readVector(Amf3Marker marker, uint32_t length, int depth)
    {
        const Value list = storeForReferences(Value::list());
        readByte(); // skips the flag for a fixed length
        if (marker == OBJECTS)
            readText(); // skips the name of the items' class
        for (uint32_t count = length; count > 0 && !_isDamaged; --count) {
            if (marker == OBJECTS)
                list.add(readValue(depth + 1));
            else if (marker == DOUBLES)
                list.add(readDouble());
            else if (marker == INTEGERS)
                list.add(static_cast<int32_t>(readBigEndian(4)));
            else
                list.add(readBigEndian(4));
        }
        return list;
    }

    Value readDictionary(uint32_t length, int depth)
    {
        const Value record = storeForReferences(Value::record());
        readByte(); // skips the flag for weak keys
        for (uint32_t count = length; count > 0 && !_isDamaged; --count) {
            const Value key = readValue(depth + 1);
            const Value value = readValue(depth + 1);
            if (key.kind() < Value::Kind::LIST)
                setMember(record, key, value);
            else
                _hasDiscarded = true;
        }
        return record;
    }
};

} // namespace

std::optional<Value> Amf3::read(std::string_view bytes, std::string* error)
{
    Reader reader(bytes);
    auto value = reader.readAll();
    if (error)
        *error = value ? "" : "damaged at byte " + std::to_string(reader.position());
    return value;
}
