/*
 * Writes a value as JSON by appending to one string. `write` chooses the form by the kind of the
 * value, and lists and records call it again for their contents with a greater depth. When a limit
 * is exceeded, `isValid` becomes false and stays so, and `Json::write` then drops the partial
 * text.
 */
#include "codec/Base64.h"
#include "codec/Json.h"

#include <cmath>

namespace {

class Writer {
public:
    std::string text;
    bool isValid = true;

    void write(const Value& value, int depth)
    {
        // A value that contains itself ends here too, when its depth passes the limit. From then
        // on each call returns at once, so the remaining items on all levels cost little.
        if (depth > Json::MAX_DEPTH || text.size() > Json::MAX_TEXT_LENGTH)
            isValid = false;
        if (!isValid)
            return;
        switch (value.kind()) {
        case Value::Kind::NONE:
            text += "null";
            break;
        case Value::Kind::BOOLEAN:
            text += value ? "true" : "false";
            break;
        case Value::Kind::NUMBER:
        case Value::Kind::DATE:
            // JSON has no notation for NaN and infinity.
            text += std::isfinite(value.number()) ? value.text() : "null";
            break;
        case Value::Kind::TEXT:
            writeText(value.view());
            break;
        case Value::Kind::BYTES:
            writeText(Base64::encode(value.view()));
            break;
        case Value::Kind::LIST:
            writeList(value, depth);
            break;
        case Value::Kind::RECORD:
            writeRecord(value, depth);
            break;
        }
    }

private:
    void writeList(const Value& list, int depth)
    {
        text += '[';
        for (const Value& item : list.items()) {
            // Comparing addresses finds the first item, which gets no comma.
            if (&item != list.items().data())
                text += ',';
            write(item, depth + 1);
        }
        text += ']';
    }

    void writeRecord(const Value& record, int depth)
    {
        text += '{';
        const char* separator = "";
        for (const auto [key, value] : record.members()) {
            // Gives "" for the first member and "," for the later ones.
            text += std::exchange(separator, ",");
            writeText(key);
            text += ':';
            write(value, depth + 1);
        }
        text += '}';
    }

    void writeText(std::string_view characters)
    {
        text += '"';
        for (const char character : characters) {
            if (character == '"' || character == '\\')
                (text += '\\') += character;
            else if (static_cast<unsigned char>(character) < ' ')
                writeEscape(character);
            else
                text += character;
        }
        text += '"';
    }

    void writeEscape(char character)
    {
        constexpr std::string_view DIGITS = "0123456789abcdef";
        switch (character) {
        case '\n':
            text += "\\n";
            break;
        case '\r':
            text += "\\r";
            break;
        case '\t':
            text += "\\t";
            break;
        default:
            ((text += "\\u00") += DIGITS[character >> 4]) += DIGITS[character & 15];
        }
    }
};

} // namespace

std::string Json::write(const Value& value)
{
    Writer writer;
    writer.write(value, 0);
    return writer.isValid ? std::move(writer.text) : std::string();
}
