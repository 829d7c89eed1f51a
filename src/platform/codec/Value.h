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

/// Anything that comes from outside: game data, an answer of the server, a stored record.
///
///     const int lives = data["CONFIG"]["LIVES"].whole();
///     for (auto [name, level] : data["LEVELS"].members())
///         …
///     auto call = Value::record({{"endpoint", "addCoins"}, {"params", Value::list({1, "gift"})}});
///
/// Reading never fails: what is missing, or no record at all, gives none, also through several levels.
///
/// Lists and records are shared: a copy of the Value is the same record, and whoever changes it changes it for all.
/// (So a constant Value always means the same record, whose members can still change.) `copy()` makes a new one.
/// Values that share something belong to one thread at a time; a worker thread hands over all that it has decoded.
///
/// Bytes, of files and answers as well as in here, are a std::string, and a std::string_view where they are only read.
class Value {
public:
    enum class Kind : uint8_t { NONE, FLAG, NUMBER, DATE, TEXT, BYTES, LIST, RECORD };

    Value() = default;
    Value(std::same_as<bool> auto flag) : _kind(Kind::FLAG) { _content.flag = flag; }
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
    /// A moment, in milliseconds since 1970.
    static Value date(double milliseconds);

    Value(const Value& other) : _kind(other._kind), _content(other._content) { hold(); }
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

    /// False for none, false, 0, not-a-number and "".
    explicit operator bool() const;
    /// True is 1, none and "" are 0, "12.5" is 12.5, a date its milliseconds; not-a-number for all else.
    double number() const;
    /// The number cut to a whole one; 0 for not-a-number.
    int64_t whole() const;
    /// 2 gives "2", true gives "true"; none, a list and a record give "".
    std::string text() const;
    /// The text or bytes themselves, "" for all else. Stays as long as a Value holds them.
    std::string_view view() const;

    /// A list's length, gaps included, or the number of a record's members.
    size_t size() const;
    /// A list is also read by "5", a record also by 5.
    Value operator[](std::string_view key) const;
    Value operator[](size_t index) const;
    /// Whether there is such a member, be it none.
    bool has(std::string_view key) const;

    /// Changes or appends a member; false if this is neither a record nor a list with such a place. A missing Value
    /// must not be changed: a debug run stops there.
    bool set(std::string_view key, Value value) const;
    /// The same by a key that is a Value itself: its text is shared, not copied.
    template <std::same_as<Value> Key>
    bool set(const Key& key, Value value) const
    {
        return setMember(key, std::move(value));
    }
    /// Changes a list's place; what lies between its end and a place beyond it is none.
    /// False if this is no list, or the place is past LONGEST_LIST.
    bool set(size_t index, Value value) const;
    bool add(Value value) const;
    /// Takes a member out of a record, or a place out of a list; the others move up and keep their order.
    void remove(std::string_view key) const;
    void remove(size_t index) const;
    void clear() const;

    static constexpr size_t LONGEST_LIST = 1 << 24;

    /// All places of a list, to walk through. It must not grow or shrink meanwhile.
    std::span<const Value> items() const;
    /// All members of a record, in the order in which they were added. None may be added or removed meanwhile.
    class Members;
    Members members() const;

    /// A new tree that shares no list and no record with this one. What was shared inside it is shared in the copy.
    Value copy() const;

    /// The same kind and value; the same list or record.
    friend bool operator==(const Value& a, const Value& b) { return a.equals(b); }
    template <class Text>
    requires std::convertible_to<const Text&, std::string_view>
    friend bool operator==(const Value& value, const Text& text)
    {
        return value.isText() && value.view() == std::string_view(text);
    }
    /// Equal after conversion: 6 and "6", true and 1.
    bool isLike(const Value& other) const;

    /// Empties all lists and records in here. Only needed to free those that contain themselves.
    void dismantle() const;

    /// Whether something else holds the same text, list or record.
    bool isShared() const { return _kind >= Kind::TEXT && _content.shared->holders > 1; }
    /// Identifies a list or record among others.
    const void* identity() const { return _kind >= Kind::LIST ? _content.shared : nullptr; }

private:
    struct Shared {
        uint32_t holders = 1;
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

    void hold() const
    {
        if (_kind >= Kind::TEXT)
            ++_content.shared->holders;
    }
    void release()
    {
        if (_kind >= Kind::TEXT && --_content.shared->holders == 0)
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
        explicit Iterator(const std::pair<Value, Value>* place) : _place(place) {}
        Member operator*() const { return {_place->first.view(), _place->second}; }
        Iterator& operator++()
        {
            ++_place;
            return *this;
        }
        bool operator==(const Iterator& other) const = default;

    private:
        const std::pair<Value, Value>* _place;
    };

    explicit Members(std::span<const std::pair<Value, Value>> members) : _members(members) {}
    Iterator begin() const { return Iterator(_members.data()); }
    Iterator end() const { return Iterator(_members.data() + _members.size()); }

private:
    std::span<const std::pair<Value, Value>> _members;
};
