/*
 * Runs zlib over buffers that are in memory as a whole. The helpers translate a format into zlib's
 * window parameter and point a stream at the caller's bytes, so these must neither move nor die
 * while zlib works. Compression finishes in one pass into a buffer of the worst-case size, whereas
 * decompression enlarges its buffer until the stream ends, fails or exceeds the limit.
 */
#include "codec/Zlib.h"

#include <algorithm>
#include <limits>
#include <zlib.h>

namespace {

constexpr size_t MAX_INPUT_SIZE = std::numeric_limits<uInt>::max();

int windowBits(Zlib::Format format)
{
    constexpr int GZIP_FLAG = 16;
    // zlib selects the wrapper by this number: negative means raw data, 16 more means gzip. With
    // MAX_WBITS = 15 the results are -15, 31 and 15.
    return format == Zlib::Format::RAW ? -MAX_WBITS : format == Zlib::Format::GZIP ? MAX_WBITS + GZIP_FLAG : MAX_WBITS;
}

void setInput(z_stream& stream, std::string_view bytes)
{
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data())); // zlib does not change its input
    stream.avail_in = static_cast<uInt>(bytes.size());
}

void setOutput(z_stream& stream, std::string& bytes, size_t from)
{
    stream.next_out = reinterpret_cast<Bytef*>(bytes.data() + from);
    stream.avail_out = static_cast<uInt>(bytes.size() - from);
}

} // namespace

std::string Zlib::compress(std::string_view bytes, Format format)
{
    z_stream stream = {};
    // Half the range leaves room for `deflateBound`, which is a little above the input size and
    // must fit into `avail_out` too. Failure gives an empty string.
    if (bytes.size() > MAX_INPUT_SIZE / 2 ||
        deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, windowBits(format), 8, Z_DEFAULT_STRATEGY) != Z_OK)
        return {};
    std::string packed(deflateBound(&stream, bytes.size()), '\0');
    setInput(stream, bytes);
    setOutput(stream, packed, 0);
    deflate(&stream, Z_FINISH);
    packed.resize(stream.total_out);
    deflateEnd(&stream);
    return packed;
}

std::optional<std::string> Zlib::decompress(std::string_view packed, size_t limit, Format format)
{
    // Also keeps `limit + 1` below from overflowing.
    limit = std::min(limit, MAX_DECOMPRESSED_SIZE);
    z_stream stream = {};
    if (packed.size() > MAX_INPUT_SIZE || inflateInit2(&stream, windowBits(format)) != Z_OK)
        return std::nullopt;
    setInput(stream, packed);

    std::string bytes;
    int result = Z_OK;
    // Decompresses at most one byte more than allowed, to notice that the limit is exceeded.
    while (result == Z_OK && bytes.size() <= limit) {
        const size_t done = bytes.size();
        // For 100 packed bytes the buffer grows from 464 to 992 to 2048 bytes. Resizing may move
        // the string, so the output pointer is set again in each round.
        bytes.resize(std::min(limit + 1, std::max(4 * packed.size(), 2 * done) + 64));
        setOutput(stream, bytes, done);
        result = inflate(&stream, Z_NO_FLUSH);
        bytes.resize(stream.total_out);
    }
    inflateEnd(&stream);
    // Truncated input ends the loop with Z_BUF_ERROR, as zlib can make no more progress, and so
    // gives nothing.
    return result == Z_STREAM_END && bytes.size() <= limit ? std::optional(std::move(bytes)) : std::nullopt;
}
