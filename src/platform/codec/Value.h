#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

/// A value of any type, like a JavaScript variable. Used for game data, server responses and stored records.
///
///     const int lives = data["CONFIG"]["LIVES"].integer();
///     for (auto [name, level] : data["LEVELS"].members())
///         …
///     auto call = Value::record({{"endpoint", "addCoins"}, {"params", Value::list({1, "gift"})}});
/// Reading never fails: a missing member is an empty value, whose members are empty, too.
///
/// Lists and records are shared: copying a `Value` only copies a reference to the same record, and changes are visible
/// through all of them, also through a `const Value`. `copy()` creates a separate tree. Reference counts are not
/// thread-safe, so values that share something must only be used by one thread at a time.
///
/// Binary data is held in a `std::string` or `std::string_view`, here and in all other classes.
class Value {
public:
    enum class Kind : uint8_t { NONE, BOOLEAN, NUMBER, DATE, TEXT, BYTES, LIST, RECORD };

    Value() = default;
    Value(std::same_as<bool> auto flag) : _kind(Kind::BOOLEAN) { _content.flag = flag; }
    template <class Number>
    requires(std::is_arithmetic_v<Number> && !std::same_as<Number, bool>) Value(Number number) : _kind(Kind::NUMBER)
    {
        _content.number = static_cast<double>(number);
    }
    template <class Text>
    requires std::convertible_to<const Text&, std::string_view> Value(const Text& text)
        : Value(Kind::TEXT, std::string_view(text))
    {
    }

    static Value list(std::initializer_list<Value> items = {});
    static Value record(std::initializer_list<std::pair<std::string_view, Value>> members = {});
    static Value bytes(std::string_view bytes) { return Value(Kind::BYTES, bytes); }
    /// A time in milliseconds since 1970.
    static Value date(double milliseconds);

    Value(const Value& other) : _kind(other._kind), _content(other._content) { retain(); }
    Value(Value&& other) noexcept : _kind(std::exchange(other._kind, Kind::NONE)), _content(other._content) {}
    ~Value() { release(); }
    Value& operator=(Value other) noexcept
    {
        std::swap(_kind, other._kind);
        std::swap(_content, other._content);
        return *this;
    }

    Kind kind() const { return _kind; }
    bool isNone() const { return _kind == Kind::NONE; }
    bool isNumber() const { return _kind == Kind::NUMBER; }
    bool isText() const { return _kind == Kind::TEXT; }
    bool isList() const { return _kind == Kind::LIST; }
    bool isRecord() const { return _kind == Kind::RECORD; }

    /// False for an empty value, false, 0, NaN and "".
    explicit operator bool() const;
    /// Converts to a number: true is 1, an empty value and "" are 0, "12.5" is 12.5, a date is its milliseconds.
    /// Returns NaN for everything else.
    double number() const;
    /// `number()` without its fraction; 0 for NaN.
    int64_t integer() const;
    /// Converts to text: 2 is "2", true is "true". Returns "" for empty values, lists and records.
    std::string text() const;
    /// The text or binary data without a copy; "" for all other types. Only valid while a `Value` holds the text.
    std::string_view view() const;

    /// The length of a list, including empty items, or the number of a record's members.
    size_t size() const;
    // Return a member or item, or an empty value if there is none. Keys and indices are interchangeable: "5" is also
    // the item 5 of a list.
    Value operator[](std::string_view key) const;
    Value operator[](size_t index) const;
    /// Returns true if there is such a member, also if its value is empty.
    bool has(std::string_view key) const;

    /// Changes or adds a member. Returns false if this is neither a record nor a list, or if the key is no valid index
    /// of a list. Must not be called on an empty value: a debug build stops there.
    bool set(std::string_view key, Value value) const;
    /// The same with a `Value` as key, which shares the key's text instead of copying it.
    template <std::same_as<Value> Key>
    bool set(const Key& key, Value value) const
    {
        return setMember(key, std::move(value));
    }
    /// Changes a list item. An index behind the end makes the list longer, with empty items in between. Returns false
    /// if this is no list, or if the index is not below `MAX_LIST_LENGTH`.
    bool set(size_t index, Value value) const;
    bool add(Value value) const;
    // Remove a member of a record or an item of a list. The order of the others stays the same.
    void remove(std::string_view key) const;
    void remove(size_t index) const;
    void clear() const;

    static constexpr size_t MAX_LIST_LENGTH = 1 << 24;

    /// All items of a list, for loops. The list's length must not change during the loop.
    std::span<const Value> items() const;
    /// All members of a record in the order in which they were added, for loops. No member may be added or removed
    /// during the loop.
    class Members;
    Members members() const;

    /// Returns a deep copy. Lists and records that occur several times in the original also do so in the copy.
    Value copy() const;

    /// Compares type and value, without conversion. Lists and records are only equal if they are the same object.
    friend bool operator==(const Value& a, const Value& b) { return a.equals(b); }
    template <class Text>
    requires std::convertible_to<const Text&, std::string_view>
    friend bool operator==(const Value& value, const Text& text)
    {
        return value.isText() && value.view() == std::string_view(text);
    }
    /// Compares after conversion to numbers: 6 equals "6", true equals 1.
    bool equalsLoosely(const Value& other) const;

    /// Clears all lists and records in this value. Only needed if one contains itself, since it would never be freed.
    void clearRecursively() const;

    /// Returns true if another `Value` refers to the same text, list or record.
    bool isShared() const { return _kind >= Kind::TEXT && _content.shared->refCount > 1; }
    /// A unique address for each list or record, to recognise it; null for other types.
    const void* identity() const { return _kind >= Kind::LIST ? _content.shared : nullptr; }

private:
    struct Shared {
        uint32_t refCount = 1;
    };
    struct Characters;
    struct Container;
    struct List;
    struct Record;

    Kind _kind = Kind::NONE;
    union {
        bool flag;
        double number;
        Shared* shared;
    } _content = {};

    Value(Kind kind, std::string_view characters);
    Value(Kind kind, Shared* shared) : _kind(kind) { _content.shared = shared; }

    void retain() const
    {
        if (_kind >= Kind::TEXT)
            ++_content.shared->refCount;
    }
    void release()
    {
        if (_kind >= Kind::TEXT && --_content.shared->refCount == 0)
            free(_kind, _content.shared);
    }
    static void free(Kind kind, Shared* shared);
    bool equals(const Value& other) const;
    List* asList() const;
    Record* asRecord() const;
    bool setMember(const Value& key, Value value) const;
};

/// The members of a record: `for (auto [key, value] : record.members())`.
class Value::Members {
public:
    struct Member {
        std::string_view key;
        const Value& value;
    };
    class Iterator {
    public:
        explicit Iterator(const std::pair<Value, Value>* place) : _member(place) {}
        Member operator*() const { return {_member->first.view(), _member->second}; }
        Iterator& operator++()
        {
            ++_member;
            return *this;
        }
        bool operator==(const Iterator& other) const = default;

    private:
        const std::pair<Value, Value>* _member;
    };

    explicit Members(std::span<const std::pair<Value, Value>> members) : _members(members) {}
    Iterator begin() const { return Iterator(_members.data()); }
    Iterator end() const { return Iterator(_members.data() + _members.size()); }

private:
    std::span<const std::pair<Value, Value>> _members;
};
