#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

/// Stores integers with a variable number of bytes: one for -64 to 63, five for a time in seconds since 1970.
struct PackedNumbers {
    class Writer {
    public:
        /// `most` is the maximum number of `add` calls.
        explicit Writer(size_t most) : _bytes(std::make_unique_for_overwrite<char[]>(most * MAX_BYTES_PER_NUMBER)) {}
        void add(int64_t number)
        {
            uint64_t left = static_cast<uint64_t>(number) << 1 ^ static_cast<uint64_t>(number >> 63);
            for (; left > 0x7F; left >>= 7)
                _bytes[_size++] = static_cast<char>(left | 0x80);
            _bytes[_size++] = static_cast<char>(left);
        }
        std::string_view bytes() const { return {_bytes.get(), _size}; }

    private:
        static constexpr size_t MAX_BYTES_PER_NUMBER = 10;
        const std::unique_ptr<char[]> _bytes;
        size_t _size = 0;
    };

    class Reader {
    public:
        explicit Reader(std::string_view bytes) : _bytes(bytes) {}
        bool isAtEnd() const { return _position >= _bytes.size(); }
        /// Returns 0 when all numbers have been read.
        int64_t next()
        {
            uint64_t number = 0;
            for (unsigned shift = 0; _position < _bytes.size(); shift += 7) {
                const auto byte = static_cast<unsigned char>(_bytes[_position++]);
                number |= shift < 64 ? static_cast<uint64_t>(byte & 0x7F) << shift : 0;
                if (byte <= 0x7F)
                    break;
            }
            return static_cast<int64_t>(number >> 1 ^ (~(number & 1) + 1));
        }
        /// For numbers that are known to fit into an `int`.
        int nextInt() { return static_cast<int>(next()); }

    private:
        std::string_view _bytes;
        size_t _position = 0;
    };
};
