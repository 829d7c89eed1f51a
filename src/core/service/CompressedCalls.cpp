/*
 * Turns a list of calls into one record with zlib-compressed AMF3 data under "packed", and back.
 */
#include "service/CompressedCalls.h"

#include "codec/Amf3.h"
#include "codec/Zlib.h"

Value CompressedCalls::compress(std::span<const Value> calls)
{
    const Value list = Value::list();
    for (const Value& call : calls)
        list.add(call);
    return Value::record({{"packed", Value::bytes(Zlib::compress(Amf3::write(list)))}});
}

Value CompressedCalls::decompress(const Value& entry)
{
    const auto bytes = Zlib::decompress(entry["packed"].view());
    const auto calls = bytes ? Amf3::read(*bytes) : std::nullopt;
    // Data that can be read but holds no list also gives an empty list.
    return calls && calls->isList() ? *calls : Value::list();
}
