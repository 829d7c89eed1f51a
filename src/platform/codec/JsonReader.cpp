#include "codec/Json.h"
#include "codec/NumberText.h"

#include <algorithm>
#include <charconv>

namespace {

constexpr unsigned REPLACEMENT = 0xFFFD; // used for an incomplete surrogate pair

void appendUtf8(std::string& text, unsigned code)
{
    const auto add = [&text](unsigned byte) { text += static_cast<char>(byte); };
    if (code < 0x80)
        return add(code);
    if (code < 0x800) {
        add(0xC0 | code >> 6);
    } else if (code < 0x10000) {
        add(0xE0 | code >> 12);
        add(0x80 | (code >> 6 & 0x3F));
    } else {
        add(0xF0 | code >> 18);
        add(0x80 | (code >> 12 & 0x3F));
        add(0x80 | (code >> 6 & 0x3F));
    }
    add(0x80 | (code & 0x3F));
}

class Reader {
public:
    explicit Reader(std::string_view text) : _text(text)
    {
        if (_text.starts_with("\xEF\xBB\xBF"))
            _place = 3;
    }

    std::optional<Value> readAll()
    {
        Value value = readValue(0);
        skipBlanks();
        if (_error.empty() && _place < _text.size())
            fail("expected nothing more");
        return _error.empty() ? std::optional(std::move(value)) : std::nullopt;
    }
    const std::string& error() const { return _error; }

private:
    std::string_view _text;
    size_t _place = 0;
    std::string _error;

    /// Stores the first error and skips the rest of the text, which ends all loops.
    void fail(const char* message)
    {
        if (!_error.empty())
            return;
        const std::string_view before = _text.substr(0, _place);
        const auto line = std::count(before.begin(), before.end(), '\n') + 1;
        const size_t column = _place - (before.rfind('\n') + 1) + 1;
        _error = "line " + std::to_string(line) + ", column " + std::to_string(column) + ": " + message;
        _place = _text.size();
    }

    char next() const { return _place < _text.size() ? _text[_place] : '\0'; }
    void skipBlanks()
    {
        while (next() == ' ' || next() == '\n' || next() == '\r' || next() == '\t')
            ++_place;
    }
    bool take(char character)
    {
        skipBlanks();
        if (next() != character)
            return false;
        ++_place;
        return true;
    }
    Value take(std::string_view word, Value value)
    {
        if (_text.substr(_place, word.size()) != word)
            fail("expected a value");
        else
            _place += word.size();
        return value;
    }

    Value readValue(int depth)
    {
        if (depth > Json::DEEPEST)
            fail("nested too deep");
        skipBlanks();
        switch (next()) {
        case '{':
            return readRecord(depth);
        case '[':
            return readList(depth);
        case '"':
            return readText();
        case 't':
            return take("true", true);
        case 'f':
            return take("false", false);
        case 'n':
            return take("null", Value());
        default:
            return readNumber();
        }
    }

    Value readRecord(int depth)
    {
        ++_place;
        const Value record = Value::record();
        if (take('}'))
            return record;
        do {
            skipBlanks();
            if (next() != '"')
                fail("expected a key in quotes");
            const std::string key = readText();
            if (!take(':'))
                fail("expected ':'");
            record.set(key, readValue(depth + 1));
        } while (take(','));
        if (!take('}'))
            fail("expected ',' or '}'");
        return record;
    }

    Value readList(int depth)
    {
        ++_place;
        const Value list = Value::list();
        if (take(']'))
            return list;
        do {
            if (!list.add(readValue(depth + 1)))
                fail("too long a list");
        } while (take(','));
        if (!take(']'))
            fail("expected ',' or ']'");
        return list;
    }

    Value readNumber()
    {
        const size_t digits = _place + (next() == '-' ? 1 : 0);
        const bool beginsWithDigit = digits < _text.size() && _text[digits] >= '0' && _text[digits] <= '9';
        const auto number = beginsWithDigit ? NumberText::readLeading(_text.substr(_place)) : std::nullopt;
        if (!number) {
            fail("expected a value");
            return {};
        }
        _place += number->length;
        return number->number;
    }

    std::string readText()
    {
        std::string text;
        for (++_place; _place < _text.size();) {
            const size_t begin = _place;
            while (_place < _text.size() && _text[_place] != '"' && _text[_place] != '\\' &&
                   static_cast<unsigned char>(_text[_place]) >= ' ')
                ++_place;
            text.append(_text, begin, _place - begin);
            if (next() == '"') {
                ++_place;
                return text;
            }
            if (next() != '\\')
                break;
            ++_place;
            readEscape(text);
        }
        fail(_place < _text.size() ? "a control character in a text" : "a text without end");
        return text;
    }

    void readEscape(std::string& text)
    {
        constexpr std::string_view NAMES = "\"\\/bfnrt";
        constexpr std::string_view MEANINGS = "\"\\/\b\f\n\r\t";
        const size_t name = NAMES.find(next());
        if (next() != 'u' && name == std::string_view::npos)
            return fail("an unknown escape");
        ++_place;
        if (name != std::string_view::npos)
            text += MEANINGS[name];
        else
            appendUtf8(text, readCharacterCode());
    }

    unsigned readCharacterCode()
    {
        const unsigned first = readFourDigits();
        if (first < 0xD800 || first >= 0xE000)
            return first;
        if (first >= 0xDC00 || _text.substr(_place, 2) != "\\u")
            return REPLACEMENT;
        const size_t before = _place;
        _place += 2;
        const unsigned second = readFourDigits();
        if (second >= 0xDC00 && second < 0xE000)
            return 0x10000 + ((first - 0xD800) << 10) + (second - 0xDC00);
        if (_error.empty())
            _place = before; // the second escape is a separate character and is read again
        return REPLACEMENT;
    }

    unsigned readFourDigits()
    {
        unsigned code = 0;
        const std::string_view digits = _text.substr(_place, 4);
        const char* end = digits.data() + digits.size();
        if (digits.size() < 4 || std::from_chars(digits.data(), end, code, 16).ptr != end) {
            fail("expected four hexadecimal digits");
            return 0;
        }
        _place += 4;
        return code;
    }
};

} // namespace

std::optional<Value> Json::read(std::string_view text, std::string* error)
{
    Reader reader(text);
    auto value = reader.readAll();
    if (error)
        *error = reader.error();
    return value;
}
