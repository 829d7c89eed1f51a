/*
 * Parses JSON by recursive descent in one pass over the text. `readValue` looks at the next
 * character and calls the method for that kind of value, and lists and records call `readValue`
 * again with a greater depth. Errors are not returned by the methods: `fail` stores the message
 * and moves to the end of the text, where `peek` gives a zero character that matches no token, so
 * the callers run out without further checks. `readAll` finally drops the partial value if there
 * was an error.
 */
#include "codec/Json.h"
#include "codec/NumberText.h"

#include <algorithm>
#include <charconv>

namespace {

constexpr unsigned REPLACEMENT_CHARACTER = 0xFFFD; // used for an incomplete surrogate pair

// Writes one to four bytes: the first holds the highest bits and a mark for the length, the others
// six bits each. Code 0xE9 becomes 0xC3 (0xC0 | 3) and 0xA9 (0x80 | 0x29).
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
        // Skips a byte order mark, which is not a blank in JSON and would otherwise be reported as
        // a wrong value.
        if (_text.starts_with("\xEF\xBB\xBF"))
            _position = 3;
    }

    std::optional<Value> readAll()
    {
        Value value = readValue(0);
        skipBlanks();
        if (_error.empty() && _position < _text.size())
            fail("expected nothing more");
        return _error.empty() ? std::optional(std::move(value)) : std::nullopt;
    }
    const std::string& error() const { return _error; }

private:
    std::string_view _text;
    size_t _position = 0;
    std::string _error;

    /// Stores the first error and skips the rest of the text, which ends all loops.
    void fail(const char* message)
    {
        if (!_error.empty())
            return;
        const std::string_view before = _text.substr(0, _position);
        const auto line = std::count(before.begin(), before.end(), '\n') + 1;
        // Columns count bytes from 1. On the first line `rfind` returns `npos`, and adding 1 wraps
        // it to 0, so position 6 is column 7.
        const size_t column = _position - (before.rfind('\n') + 1) + 1;
        _error = "line " + std::to_string(line) + ", column " + std::to_string(column) + ": " + message;
        _position = _text.size();
    }

    char peek() const { return _position < _text.size() ? _text[_position] : '\0'; }
    void skipBlanks()
    {
        while (peek() == ' ' || peek() == '\n' || peek() == '\r' || peek() == '\t')
            ++_position;
    }
    bool skipIf(char character)
    {
        skipBlanks();
        if (peek() != character)
            return false;
        ++_position;
        return true;
    }
    Value readWord(std::string_view word, Value value)
    {
        if (_text.substr(_position, word.size()) != word)
            fail("expected a value");
        else
            _position += word.size();
        return value;
    }

    Value readValue(int depth)
    {
        // Limits the recursion, so that a text of many opening brackets can't exhaust the stack.
        // After `fail` the switch sees the end of the text and goes to `readNumber`, which returns
        // an empty value.
        if (depth > Json::MAX_DEPTH)
            fail("nested too deep");
        skipBlanks();
        switch (peek()) {
        case '{':
            return readRecord(depth);
        case '[':
            return readList(depth);
        case '"':
            return readText();
        case 't':
            return readWord("true", true);
        case 'f':
            return readWord("false", false);
        case 'n':
            return readWord("null", Value());
        default:
            return readNumber();
        }
    }

    Value readRecord(int depth)
    {
        ++_position;
        const Value record = Value::record();
        // Only an empty record may close here. After a comma a key is required, so `{"a":1,}` is
        // an error.
        if (skipIf('}'))
            return record;
        do {
            skipBlanks();
            if (peek() != '"')
                fail("expected a key in quotes");
            const std::string key = readText();
            if (!skipIf(':'))
                fail("expected ':'");
            record.set(key, readValue(depth + 1));
        } while (skipIf(','));
        if (!skipIf('}'))
            fail("expected ',' or '}'");
        return record;
    }

    Value readList(int depth)
    {
        ++_position;
        const Value list = Value::list();
        if (skipIf(']'))
            return list;
        // A comma must be followed by a value: in `[1,]` the bracket reaches `readNumber`, which
        // fails.
        do {
            if (!list.add(readValue(depth + 1)))
                fail("too long a list");
        } while (skipIf(','));
        if (!skipIf(']'))
            fail("expected ',' or ']'");
        return list;
    }

    Value readNumber()
    {
        // `NumberText` also accepts "+1" and ".5", which JSON forbids. Therefore a digit must come
        // first, or directly after a minus sign.
        const size_t digits = _position + (peek() == '-' ? 1 : 0);
        const bool beginsWithDigit = digits < _text.size() && _text[digits] >= '0' && _text[digits] <= '9';
        const auto number = beginsWithDigit ? NumberText::readLeading(_text.substr(_position)) : std::nullopt;
        if (!number) {
            fail("expected a value");
            return {};
        }
        _position += number->length;
        return number->number;
    }

    std::string readText()
    {
        std::string text;
        for (++_position; _position < _text.size();) {
            // Copies a run of ordinary characters at once and stops at a quote, a backslash, a
            // control character or the end of the text.
            const size_t begin = _position;
            while (_position < _text.size() && _text[_position] != '"' && _text[_position] != '\\' &&
                   static_cast<unsigned char>(_text[_position]) >= ' ')
                ++_position;
            text.append(_text, begin, _position - begin);
            if (peek() == '"') {
                ++_position;
                return text;
            }
            if (peek() != '\\')
                break;
            ++_position;
            readEscape(text);
        }
        fail(_position < _text.size() ? "a control character in a text" : "a text without end");
        return text;
    }

    void readEscape(std::string& text)
    {
        // The two strings belong together by position: the letter `n` at index 5 stands for the
        // line feed at index 5. New escapes must be added to both.
        constexpr std::string_view ESCAPE_LETTERS = "\"\\/bfnrt";
        constexpr std::string_view ESCAPED_CHARACTERS = "\"\\/\b\f\n\r\t";
        const size_t name = ESCAPE_LETTERS.find(peek());
        if (peek() != 'u' && name == std::string_view::npos)
            return fail("an unknown escape");
        ++_position;
        if (name != std::string_view::npos)
            text += ESCAPED_CHARACTERS[name];
        else
            appendUtf8(text, readCharacterCode());
    }

    unsigned readCharacterCode()
    {
        // Characters above 0xFFFF are written as two escapes, a high surrogate (0xD800 to 0xDBFF)
        // and a low one (0xDC00 to 0xDFFF). For D83D and DE00 the result is 0x10000 + (0x3D << 10)
        // + 0x200 = 0x1F600.
        const unsigned first = readFourDigits();
        if (first < 0xD800 || first >= 0xE000)
            return first;
        if (first >= 0xDC00 || _text.substr(_position, 2) != "\\u")
            return REPLACEMENT_CHARACTER;
        const size_t before = _position;
        _position += 2;
        const unsigned second = readFourDigits();
        if (second >= 0xDC00 && second < 0xE000)
            return 0x10000 + ((first - 0xD800) << 10) + (second - 0xDC00);
        // After an error the position must stay at the end of the text, or parsing would go on.
        if (_error.empty())
            _position = before; // the second escape is a separate character and is read again
        return REPLACEMENT_CHARACTER;
    }

    unsigned readFourDigits()
    {
        unsigned code = 0;
        const std::string_view digits = _text.substr(_position, 4);
        const char* end = digits.data() + digits.size();
        // `from_chars` stops at the first character that is no hexadecimal digit, so "12g4" ends
        // too early and is rejected.
        if (digits.size() < 4 || std::from_chars(digits.data(), end, code, 16).ptr != end) {
            fail("expected four hexadecimal digits");
            return 0;
        }
        _position += 4;
        return code;
    }
};

} // namespace

std::optional<Value> Json::read(std::string_view text, std::string* error)
{
    Reader reader(text);
    auto value = reader.readAll();
    // After a success this stores an empty string, which replaces any older message.
    if (error)
        *error = reader.error();
    return value;
}
