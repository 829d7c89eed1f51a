/*
 * Reads PNG and JPEG files into pixels and writes pixels as PNG. The first two bytes decide which
 * library reads a file. In both cases the header is read and its size checked before memory for
 * the pixels is allocated, since the size comes from the file. JPEG files with half-size colour
 * can instead be read as separate brightness and colour planes, which skips the conversion to RGB.
 * `JpegReader` must read the header first and then the pixels or the planes, once.
 */
#include "codec/Picture.h"

#include <algorithm>
#include <array>
#include <csetjmp>
#include <cstddef>
#include <cstdio>
#include <jerror.h>
#include <jpeglib.h>
#include <png.h>

namespace {

constexpr int MAX_JPEG_SCANS = 100; // of a progressive JPEG; a small file with many scans could take very long

bool isAllowedSize(size_t width, size_t height)
{
    // Dividing instead of multiplying avoids an overflow of `width * height`. Zero is ruled out
    // first, so the division is valid.
    return width > 0 && height > 0 && width <= Picture::MAX_PIXELS / height;
}

Pixels createPixels(size_t width, size_t height)
{
    return {static_cast<int>(width), static_cast<int>(height), std::vector<uint8_t>(4 * width * height)};
}

// Adding 127 rounds to the nearest value: colour 200 with alpha 128 becomes (25600 + 127) / 255 =
// 100. Opaque pixels stay as they are.
void multiplyByAlpha(Pixels& pixels)
{
    for (size_t place = 0; place < pixels.rgba.size(); place += 4) {
        const unsigned alpha = pixels.rgba[place + 3];
        for (size_t color = place; alpha < 255 && color < place + 3; ++color)
            pixels.rgba[color] = static_cast<uint8_t>((pixels.rgba[color] * alpha + 127) / 255);
    }
}

// Reverses `multiplyByAlpha` except for rounding: 100 with alpha 128 becomes (25500 + 64) / 128 =
// 199. Alpha 0 is left out because it would divide by zero, and `min` catches colours greater than
// their alpha, which would exceed 255.
void divideByAlpha(Pixels& pixels)
{
    for (size_t place = 0; place < pixels.rgba.size(); place += 4) {
        const unsigned alpha = pixels.rgba[place + 3];
        for (size_t color = place; alpha > 0 && alpha < 255 && color < place + 3; ++color)
            pixels.rgba[color] = static_cast<uint8_t>(std::min(255u, (pixels.rgba[color] * 255 + alpha / 2) / alpha));
    }
}

// After a success libpng still holds memory for the image, so the caller must end with
// `png_image_finish_read` or `png_image_free`.
bool readPngHeader(png_image& image, std::string_view bytes)
{
    // Pixels per byte of the file: zlib expands at most 1032 times, and a byte contains at most 8 pixels. Larger sizes
    // are wrong, and memory for them must not be allocated.
    constexpr size_t MAX_PIXELS_PER_BYTE = 8 * 1032;
    image.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&image, bytes.data(), bytes.size()))
        return false;
    const bool isGood =
        isAllowedSize(image.width, image.height) && image.width <= MAX_PIXELS_PER_BYTE * bytes.size() / image.height;
    if (!isGood)
        png_image_free(&image);
    return isGood;
}

std::optional<Pixels> readPng(std::string_view bytes)
{
    png_image image = {};
    if (!readPngHeader(image, bytes))
        return std::nullopt;
    image.format = PNG_FORMAT_RGBA;
    Pixels pixels = createPixels(image.width, image.height);
    // Frees the memory of the image whether it succeeds or not.
    if (!png_image_finish_read(&image, nullptr, pixels.rgba.data(), 0, nullptr))
        return std::nullopt;
    return pixels;
}

/// libjpeg needs `longjmp` to report errors. It skips destructors, so the functions that call `setjmp` must not create
/// objects that have one.
class JpegReader {
public:
    JpegReader()
    {
        _jpeg.err = jpeg_std_error(&_errors);
        // The default handler of libjpeg would end the process.
        _errors.error_exit = [](j_common_ptr jpeg) { std::longjmp(reader(jpeg)._errorJump, 1); };
        _errors.emit_message = [](j_common_ptr jpeg, int level) {
            if (level < 0 && jpeg->err->msg_code == JWRN_JPEG_EOF)
                std::longjmp(reader(jpeg)._errorJump, 1); // the file is incomplete
        };
        // Must be set before `readHeader` creates the decompressor, because an error there already
        // calls the handlers, which find this object through it.
        _jpeg.client_data = this;
    }
    // `_jpeg` starts zeroed, so this does nothing if `readHeader` was not called.
    ~JpegReader() { jpeg_destroy_decompress(&_jpeg); }
    // `_jpeg` points to `_errors` and to this object, so a copy would refer to the wrong one.
    JpegReader(const JpegReader&) = delete;
    JpegReader& operator=(const JpegReader&) = delete;

    bool readHeader(std::string_view bytes)
    {
        // Each reading method sets the jump target again, because jumping into a function that has
        // already returned is undefined.
        if (setjmp(_errorJump))
            return false;
        jpeg_create_decompress(&_jpeg);
        _jpeg.client_data = this;
        // libjpeg does not copy the file, so `bytes` must stay alive until the pixels have been
        // read.
        jpeg_mem_src(&_jpeg, reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size());
        jpeg_read_header(&_jpeg, TRUE);
        return isAllowedSize(_jpeg.image_width, _jpeg.image_height);
    }
    size_t width() const { return _jpeg.image_width; }
    size_t height() const { return _jpeg.image_height; }

    /// Returns true if the colour is stored at half the resolution of the brightness, as in most JPEG files.
    bool hasHalfSizeChroma() const
    {
        // Valid only after `readHeader`. The colour space is compared first, as it guarantees that
        // there are three components.
        const jpeg_component_info* parts = _jpeg.comp_info;
        return _jpeg.jpeg_color_space == JCS_YCbCr && parts[0].h_samp_factor == 2 && parts[0].v_samp_factor == 2 &&
               parts[1].h_samp_factor == 1 && parts[1].v_samp_factor == 1 && parts[2].h_samp_factor == 1 &&
               parts[2].v_samp_factor == 1;
    }

    bool readPixels(uint8_t* rgba)
    {
        if (setjmp(_errorJump))
            return false;
        limitScans();
        // Must come after the header, which sets a default, and before `jpeg_start_decompress`.
        // The alpha bytes are filled with 255.
        _jpeg.out_color_space = JCS_EXT_RGBA;
        jpeg_start_decompress(&_jpeg);
        while (_jpeg.output_scanline < _jpeg.output_height) {
            JSAMPROW row = rgba + size_t(4) * _jpeg.output_width * _jpeg.output_scanline;
            jpeg_read_scanlines(&_jpeg, &row, 1);
        }
        return true;
    }

    /// Reads brightness and colour without converting them to RGB. `strip` is a buffer for `STRIP_HEIGHT` rows of each
    /// of the three components.
    bool readPlanes(Pixels& pixels, std::vector<uint8_t>& strip)
    {
        if (setjmp(_errorJump))
            return false;
        limitScans();
        // libjpeg now delivers its decoded blocks directly: each call gives 16 rows of brightness
        // and 8 rows of each colour.
        _jpeg.raw_data_out = TRUE;
        jpeg_start_decompress(&_jpeg);
        const size_t room = stripWidth(), width = _jpeg.image_width, height = _jpeg.image_height;
        const size_t colorWidth = static_cast<size_t>(pixels.chromaWidth());
        std::array<JSAMPROW, STRIP_HEIGHT> light, blue, red;
        // Divides `strip` into three equal areas. With a row of 32 bytes they begin at 0, 512 and
        // 1024. The colours use only the first half of their rows.
        for (size_t row = 0; row < STRIP_HEIGHT; ++row) {
            light[row] = strip.data() + row * room;
            blue[row] = light[row] + STRIP_HEIGHT * room;
            red[row] = light[row] + 2 * STRIP_HEIGHT * room;
        }
        JSAMPARRAY planes[] = {light.data(), blue.data(), red.data()};
        while (_jpeg.output_scanline < _jpeg.output_height) {
            const size_t top = _jpeg.output_scanline;
            jpeg_read_raw_data(&_jpeg, planes, STRIP_HEIGHT);
            // The last strip may reach below the picture: at height 20 the second one starts at
            // 16, and only four rows are copied.
            for (size_t row = 0; row < STRIP_HEIGHT && top + row < height; ++row)
                std::copy_n(light[row], width, pixels.luma.data() + (top + row) * width);
            // One row of colour covers two rows of brightness. Blue and red are stored alternately
            // in one plane.
            for (size_t row = 0; row < STRIP_HEIGHT / 2 && top + 2 * row < height; ++row) {
                uint8_t* colors = pixels.chroma.data() + 2 * (top / 2 + row) * colorWidth;
                for (size_t x = 0; x < colorWidth; ++x) {
                    *colors++ = blue[row][x];
                    *colors++ = red[row][x];
                }
            }
        }
        return true;
    }
    static constexpr size_t STRIP_HEIGHT = 2 * DCTSIZE;
    // libjpeg writes whole blocks, so rows are rounded up to a multiple of 16: width 17 needs 32
    // bytes.
    size_t stripWidth() const { return (width() + STRIP_HEIGHT - 1) / STRIP_HEIGHT * STRIP_HEIGHT; }

private:
    jpeg_decompress_struct _jpeg = {};
    jpeg_error_mgr _errors = {};
    jpeg_progress_mgr _progress = {};
    std::jmp_buf _errorJump;

    static JpegReader& reader(j_common_ptr jpeg) { return *static_cast<JpegReader*>(jpeg->client_data); }

    // Must be called after `readHeader`, since creating the decompressor clears `_jpeg`, and only
    // where `_errorJump` is set, because the monitor jumps there while libjpeg decodes.
    void limitScans()
    {
        _progress.progress_monitor = [](j_common_ptr jpeg) {
            if (reinterpret_cast<j_decompress_ptr>(jpeg)->input_scan_number > MAX_JPEG_SCANS)
                std::longjmp(reader(jpeg)._errorJump, 1);
        };
        _jpeg.progress = &_progress;
    }
};

std::optional<Pixels> readJpeg(std::string_view bytes)
{
    JpegReader reader;
    if (!reader.readHeader(bytes))
        return std::nullopt;
    Pixels pixels = createPixels(reader.width(), reader.height());
    return reader.readPixels(pixels.rgba.data()) ? std::optional(std::move(pixels)) : std::nullopt;
}

} // namespace

std::optional<Pixels> Picture::read(std::string_view bytes, Alpha alpha)
{
    // These two bytes begin every JPEG file. JPEG has no transparency, so `alpha` makes no
    // difference for it.
    if (bytes.starts_with("\xFF\xD8"))
        return readJpeg(bytes);
    auto pixels = readPng(bytes);
    if (pixels && alpha == Alpha::PREMULTIPLIED)
        multiplyByAlpha(*pixels);
    return pixels;
}

std::optional<Pixels> Picture::readAsLumaOrRgba(std::string_view bytes)
{
    JpegReader reader;
    // PNG files and JPEG files with another colour layout are read as RGBA instead.
    if (!bytes.starts_with("\xFF\xD8") || !reader.readHeader(bytes) || !reader.hasHalfSizeChroma())
        return read(bytes);
    Pixels pixels{static_cast<int>(reader.width()), static_cast<int>(reader.height())};
    pixels.luma.resize(reader.width() * reader.height());
    pixels.chroma.resize(size_t(2) * static_cast<size_t>(pixels.chromaWidth()) *
                         static_cast<size_t>(pixels.chromaHeight()));
    // Created here and not in `readPlanes`, where a `longjmp` would skip its destructor.
    std::vector<uint8_t> strip(3 * JpegReader::STRIP_HEIGHT * reader.stripWidth());
    return reader.readPlanes(pixels, strip) ? std::optional(std::move(pixels)) : std::nullopt;
}

std::optional<Pixels> Picture::readSizeOnly(std::string_view bytes)
{
    if (bytes.starts_with("\xFF\xD8")) {
        JpegReader reader;
        return reader.readHeader(bytes) ? std::optional(Pixels{int(reader.width()), int(reader.height()), {}})
                                        : std::nullopt;
    }
    png_image image = {};
    if (!readPngHeader(image, bytes))
        return std::nullopt;
    const Pixels size{int(image.width), int(image.height), {}};
    // Needed because `png_image_finish_read`, which would free the image, is not called.
    png_image_free(&image);
    return size;
}

std::string Picture::writePng(const Pixels& pixels)
{
    // Keeps libpng from reading past the end of `rgba`. Pixels that have only brightness and
    // colour planes also give "".
    if (pixels.width <= 0 || pixels.height <= 0 ||
        pixels.rgba.size() != size_t(4) * static_cast<size_t>(pixels.width) * static_cast<size_t>(pixels.height))
        return {};
    // PNG stores colours that are not multiplied by alpha, so a copy is converted back. The pixels
    // passed in must therefore be premultiplied.
    Pixels apart = pixels;
    divideByAlpha(apart);
    png_image image = {};
    image.version = PNG_IMAGE_VERSION;
    image.width = static_cast<png_uint_32>(apart.width);
    image.height = static_cast<png_uint_32>(apart.height);
    image.format = PNG_FORMAT_RGBA;
    // An upper limit for the file size, so one call is enough. The call then replaces `size` with
    // the actual length.
    png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(image);
    std::string bytes(size, '\0');
    if (!png_image_write_to_memory(&image, bytes.data(), &size, 0, apart.rgba.data(), 0, nullptr))
        return {};
    bytes.resize(size);
    return bytes;
}
