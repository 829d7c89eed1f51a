/*
 * Stores dynamically typed values: flags, numbers and dates lie directly in the `Value`, while
 * text, binary data, lists and records are heap blocks with a reference count. `release()` hands a
 * block whose count has dropped to 0 to `free`. The code relies on the order of `Kind`: from TEXT
 * on there is a block to count, from LIST on it is a container. Keys and indices lead to each
 * other, by `readIndex` for lists and by `std::to_string` for records. Methods that replace or
 * take out content move old values aside and destroy them last, once the container is consistent.
 */
#include "codec/Value.h"

#include "codec/NumberText.h"

#include <cassert>
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>
#include <memory>
#include <new>
#include <optional>
#include <unordered_map>
#include <vector>

namespace {

// The capacity of a new list or record. Small ones are then filled with one allocation instead of several.
constexpr size_t INITIAL_CONTAINER_CAPACITY = 4;

} // namespace

/// A text or binary data. The characters are stored directly behind this structure.
struct Value::Characters : Shared {
    size_t size = 0;

    char* begin() { return reinterpret_cast<char*>(this + 1); }
    std::string_view view() { return {begin(), size}; }

    // The block starts with a reference count of 1, which belongs to the `Value` that receives it.
    // It comes from a plain `::operator new`, so `free` has to give it back with `::operator
    // delete`.
    static Characters* make(std::string_view characters)
    {
        auto* made = new (::operator new(sizeof(Characters) + characters.size())) Characters;
        made->size = characters.size();
        // An empty view may hold a null pointer, which `memcpy` must not get even for 0 bytes.
        if (!characters.empty())
            std::memcpy(made->begin(), characters.data(), characters.size());
        return made;
    }
};

struct Value::Container : Shared {
    // Tells `free` which type to delete: its queue holds no `Kind`, and there is no virtual
    // destructor.
    bool isRecord = false;
    // Links the containers waiting in `free`, so that freeing needs no memory of its own.
    Container* nextToFree = nullptr;
};

struct Value::List : Container {
    std::vector<Value> items;
};

/// Members of a small record are found by linear search. A large one gets a hash table when it is first searched.
struct Value::Record : Container {
    static constexpr size_t MAX_SIZE_WITHOUT_INDEX = 16;
    static constexpr size_t NOT_FOUND = static_cast<size_t>(-1);

    std::vector<std::pair<Value, Value>> members;
    // The keys are views into the text blocks of `members`, which stay in place when the vector
    // grows. The numbers are positions in `members`, so the index must be dropped when a member is
    // removed.
    std::unique_ptr<std::unordered_map<std::string_view, size_t>> index;

    Record() { isRecord = true; }

    size_t find(std::string_view key)
    {
        if (members.size() > MAX_SIZE_WITHOUT_INDEX)
            return findByIndex(key);
        for (size_t place = 0; place < members.size(); ++place) {
            if (members[place].first.view() == key)
                return place;
        }
        return NOT_FOUND;
    }
    size_t findByIndex(std::string_view key)
    {
        if (!index) {
            index = std::make_unique<std::unordered_map<std::string_view, size_t>>();
            index->reserve(2 * members.size());
            for (size_t place = 0; place < members.size(); ++place)
                index->emplace(members[place].first.view(), place);
        }
        const auto found = index->find(key);
        return found == index->end() ? NOT_FOUND : found->second;
    }
    // The caller must have made sure that the key is new, since this is not checked here.
    void append(Value key, Value value)
    {
        // `reserve` never shrinks, so the larger capacity that `copy()` has requested is kept.
        if (members.empty())
            members.reserve(INITIAL_CONTAINER_CAPACITY);
        members.emplace_back(std::move(key), std::move(value));
        if (index)
            index->emplace(members.back().first.view(), members.size() - 1);
    }
};

namespace {

// Accepts just the spelling that `std::to_string` produces, so each item has one key: "0" and "12"
// are indices, but "", "012", "-1", "1x" and numbers too large for `size_t` are not.
std::optional<size_t> readIndex(std::string_view key)
{
    size_t index = 0;
    const char* end = key.data() + key.size();
    const auto result = std::from_chars(key.data(), end, index);
    const bool isPlain = key.size() == 1 || (!key.empty() && key[0] != '0');
    return isPlain && result.ec == std::errc() && result.ptr == end ? std::optional(index) : std::nullopt;
}

} // namespace

Value::Value(Kind kind, std::string_view characters) : Value(kind, Characters::make(characters)) {}

Value Value::list(std::initializer_list<Value> items)
{
    auto* list = new List;
    list->items = items;
    return Value(Kind::LIST, list);
}

Value Value::record(std::initializer_list<std::pair<std::string_view, Value>> members)
{
    // Members go through `set`, so a repeated name keeps its first place and gets the last value:
    // a = 1, b = 2, a = 3 results in a = 3, b = 2.
    Value record(Kind::RECORD, new Record);
    for (const auto& [key, value] : members)
        record.set(key, value);
    return record;
}

Value Value::date(double milliseconds)
{
    // Dates and numbers both use `_content.number`, so changing the kind is enough.
    Value date(milliseconds);
    date._kind = Kind::DATE;
    return date;
}

/// Frees lists and records one after the other instead of recursively, since deep nesting would overflow the stack.
void Value::free(Kind kind, Shared* shared)
{
    // Text and binary data contain no other values, so they can be released at once, without the
    // queue.
    if (kind < Kind::LIST) {
        ::operator delete(static_cast<Characters*>(shared));
        return;
    }
    thread_local Container* waiting = nullptr;
    thread_local bool isFreeing = false;
    auto* container = static_cast<Container*>(shared);
    // Puts the container at the front of the queue. In a nested call, the loop of the outermost
    // call will find it there.
    container->nextToFree = std::exchange(waiting, container);
    // Deleting a container destroys its items, which may call `free` again. With list A holding B
    // and B holding C, deleting A only queues B and returns; the loop then deletes B, which queues
    // C. The stack depth stays the same for any nesting.
    if (isFreeing)
        return;
    isFreeing = true;
    while (waiting) {
        // The container must leave the queue before it is deleted, since its destructor may put
        // others in front.
        Container* next = std::exchange(waiting, waiting->nextToFree);
        if (next->isRecord)
            delete static_cast<Record*>(next);
        else
            delete static_cast<List*>(next);
    }
    isFreeing = false;
}

// The pointer allows changes although the method is const. This is how const methods such as `add`
// can change the shared content.
Value::List* Value::asList() const
{
    return isList() ? static_cast<List*>(_content.shared) : nullptr;
}

Value::Record* Value::asRecord() const
{
    return isRecord() ? static_cast<Record*>(_content.shared) : nullptr;
}

Value::operator bool() const
{
    switch (_kind) {
    case Kind::NONE:
        return false;
    case Kind::BOOLEAN:
        return _content.flag;
    case Kind::NUMBER:
        // NaN needs its own check, since it is unequal to 0 and would count as true.
        return _content.number != 0 && !std::isnan(_content.number);
    case Kind::TEXT:
        return !view().empty();
    default:
        return true;
    }
}

double Value::number() const
{
    switch (_kind) {
    case Kind::NONE:
        return 0;
    case Kind::BOOLEAN:
        return _content.flag ? 1 : 0;
    case Kind::NUMBER:
    case Kind::DATE:
        return _content.number;
    case Kind::TEXT:
        // Blank text such as " \n" counts as 0 instead of NaN, as in JavaScript. Empty text takes
        // this path, too.
        if (view().find_first_not_of(" \t\n\v\f\r") == std::string_view::npos)
            return 0;
        return NumberText::read(view()).value_or(std::numeric_limits<double>::quiet_NaN());
    default:
        return std::numeric_limits<double>::quiet_NaN();
    }
}

int64_t Value::integer() const
{
    constexpr double MAX_EXACT_INTEGER = 9007199254740992; // 2^53; a double holds every integer up to it
    const double number = this->number();
    // The limits are applied before the cast, since casting a double outside the range of
    // `int64_t` is undefined. Infinity becomes 2^53. The cast cuts towards zero: -2.7 becomes -2.
    return std::isnan(number) ? 0
                              : static_cast<int64_t>(std::min(std::max(number, -MAX_EXACT_INTEGER), MAX_EXACT_INTEGER));
}

std::string Value::text() const
{
    switch (_kind) {
    case Kind::BOOLEAN:
        return _content.flag ? "true" : "false";
    case Kind::NUMBER:
    case Kind::DATE:
        return NumberText::write(_content.number);
    default:
        return std::string(view());
    }
}

std::string_view Value::view() const
{
    if (_kind != Kind::TEXT && _kind != Kind::BYTES)
        return {};
    return static_cast<Characters*>(_content.shared)->view();
}

size_t Value::size() const
{
    if (const List* list = asList())
        return list->items.size();
    const Record* record = asRecord();
    return record ? record->members.size() : 0;
}

Value Value::operator[](std::string_view key) const
{
    if (Record* record = asRecord()) {
        const size_t place = record->find(key);
        return place == Record::NOT_FOUND ? Value() : record->members[place].second;
    }
    const auto index = isList() ? readIndex(key) : std::nullopt;
    return index ? (*this)[*index] : Value();
}

Value Value::operator[](size_t index) const
{
    if (const List* list = asList())
        return index < list->items.size() ? list->items[index] : Value();
    // Looks for a member whose key is the decimal text, so index 5 finds "5".
    return isRecord() ? (*this)[std::string_view(std::to_string(index))] : Value();
}

bool Value::has(std::string_view key) const
{
    if (Record* record = asRecord())
        return record->find(key) != Record::NOT_FOUND;
    const auto index = isList() ? readIndex(key) : std::nullopt;
    return index && *index < size();
}

bool Value::set(std::string_view key, Value value) const
{
    assert(!isNone() && "a missing Value stores nothing");
    Record* record = asRecord();
    if (!record) {
        const auto index = isList() ? readIndex(key) : std::nullopt;
        return index && set(*index, std::move(value));
    }
    const size_t place = record->find(key);
    if (place == Record::NOT_FOUND)
        record->append(key, std::move(value));
    else
        // The old value is destroyed at the end of this function, when the record is consistent.
        std::swap(record->members[place].second, value);
    return true;
}

// Text keys of a record are appended as they are, sharing their characters. Other keys, and all
// keys of a list, take the way through `text()`: the number 5 then means the member "5" or the
// item 5.
bool Value::setMember(const Value& key, Value value) const
{
    Record* record = asRecord();
    if (!record || !key.isText())
        return set(std::string_view(key.text()), std::move(value));
    const size_t place = record->find(key.view());
    if (place == Record::NOT_FOUND)
        record->append(key, std::move(value));
    else
        std::swap(record->members[place].second, value);
    return true;
}

bool Value::set(size_t index, Value value) const
{
    assert(!isNone() && "a missing Value stores nothing");
    if (isRecord())
        return set(std::string_view(std::to_string(index)), std::move(value));
    List* list = asList();
    // The limit keeps a single huge index from filling the memory with empty items. The highest
    // valid index is 16777215.
    if (!list || index >= MAX_LIST_LENGTH)
        return false;
    if (index == list->items.size())
        return add(std::move(value));
    // Setting item 5 of a list with 2 items makes its length 6 and leaves the items 2 to 4 empty.
    if (index > list->items.size())
        list->items.resize(index + 1);
    std::swap(list->items[index], value);
    return true;
}

bool Value::add(Value value) const
{
    List* list = asList();
    if (!list || list->items.size() >= MAX_LIST_LENGTH)
        return false;
    if (list->items.empty())
        list->items.reserve(INITIAL_CONTAINER_CAPACITY);
    // `value` is a separate `Value`, so adding an item of this same list works even if the vector
    // has to move its items.
    list->items.push_back(std::move(value));
    return true;
}

void Value::remove(std::string_view key) const
{
    Record* record = asRecord();
    if (!record) {
        if (const auto index = isList() ? readIndex(key) : std::nullopt)
            remove(*index);
        return;
    }
    const size_t place = record->find(key);
    if (place == Record::NOT_FOUND)
        return;
    // Positions behind the gap are about to shift, and one view would refer to the removed key.
    // The next search in a record with more than 16 members builds a new index.
    record->index.reset();
    // Keeps key and value alive until `erase` has closed the gap.
    const auto removed = std::move(record->members[place]);
    record->members.erase(record->members.begin() + static_cast<ptrdiff_t>(place));
}

void Value::remove(size_t index) const
{
    if (isRecord())
        return remove(std::string_view(std::to_string(index)));
    List* list = asList();
    if (!list || index >= list->items.size())
        return;
    const Value removed = std::move(list->items[index]);
    list->items.erase(list->items.begin() + static_cast<ptrdiff_t>(index));
}

void Value::clear() const
{
    if (List* list = asList()) {
        const auto removed = std::exchange(list->items, {});
    } else if (Record* record = asRecord()) {
        // The index goes first, since its views point into the keys that are destroyed below.
        record->index.reset();
        const auto removed = std::exchange(record->members, {});
    }
}

std::span<const Value> Value::items() const
{
    const List* list = asList();
    return list ? std::span<const Value>(list->items) : std::span<const Value>();
}

Value::Members Value::members() const
{
    const Record* record = asRecord();
    return Members(record ? std::span<const std::pair<Value, Value>>(record->members)
                          : std::span<const std::pair<Value, Value>>());
}

/// Works without recursion, since deep nesting would overflow the stack.
Value Value::copy() const
{
    // Maps the address of each original container to its copy, so one that occurs twice is copied
    // once.
    std::unordered_map<const void*, Value> copies;
    std::vector<std::pair<Value, Value>> unfinished; // lists and records with their copies, which are still empty
    const auto copied = [&](const Value& value) {
        // Simple values are returned as they are. Text and binary data keep sharing their block,
        // which is not changed after its creation.
        if (value._kind < Kind::LIST)
            return value;
        // The copy is registered while it is still empty. A list that contains itself therefore
        // finds its own copy here instead of being copied endlessly.
        const auto [known, isNew] = copies.try_emplace(value.identity());
        if (isNew) {
            known->second = value.isList() ? list() : record();
            unfinished.emplace_back(value, known->second);
        }
        return known->second;
    };

    const Value result = copied(*this);
    while (!unfinished.empty()) {
        // Each round fills one copy, and `copied` queues the containers that it meets for the
        // first time. `target` refers to the same container as the entry in `copies`, so filling
        // it completes all places that already use it.
        const auto [source, target] = std::move(unfinished.back());
        unfinished.pop_back();
        if (List* list = target.asList()) {
            list->items.reserve(source.size());
            for (const Value& item : source.items())
                list->items.push_back(copied(item));
        } else if (Record* record = target.asRecord()) {
            record->members.reserve(source.size());
            // Keys are unique in the source, so they are appended without a search for each.
            for (const auto& [key, value] : source.asRecord()->members)
                record->append(key, copied(value));
        }
    }
    return result;
}

bool Value::equals(const Value& other) const
{
    if (_kind != other._kind)
        return false;
    switch (_kind) {
    case Kind::NONE:
        return true;
    case Kind::BOOLEAN:
        return _content.flag == other._content.flag;
    case Kind::NUMBER:
    case Kind::DATE:
        // NaN is not equal to anything, not even to itself.
        return _content.number == other._content.number;
    case Kind::TEXT:
    case Kind::BYTES:
        return view() == other.view();
    default:
        return _content.shared == other._content.shared;
    }
}

bool Value::equalsLoosely(const Value& other) const
{
    const auto isConvertible = [](const Value& value) {
        return value._kind == Kind::BOOLEAN || value._kind == Kind::NUMBER || value._kind == Kind::TEXT;
    };
    // Without a conversion, different kinds are unequal: an empty value does not equal 0, nor does
    // a date equal its milliseconds. Two texts are compared as text, so "6" and "6.0" differ.
    if (_kind == other._kind || !isConvertible(*this) || !isConvertible(other))
        return equals(other);
    return number() == other.number();
}

// Affects everyone who shares one of these containers, since the containers themselves are
// emptied.
void Value::clearRecursively() const
{
    std::vector<Value> waiting{*this};
    while (!waiting.empty()) {
        const Value value = std::move(waiting.back());
        waiting.pop_back();
        if (List* list = value.asList()) {
            // The list is emptied before its items are queued. If a cycle leads back to it, it has
            // no items left, and so the loop ends.
            for (Value& item : std::exchange(list->items, {}))
                waiting.push_back(std::move(item));
        } else if (Record* record = value.asRecord()) {
            record->index.reset();
            for (auto& member : std::exchange(record->members, {}))
                waiting.push_back(std::move(member.second));
        }
    }
}
