/*
 * Creates OpenGL textures, transfers pixels to and from them, and keeps the current `Gpu` informed
 * through its table of textures, its sum of bytes and its count of changes. The constructor enters
 * a texture there and the destructor takes it out. Without a `Gpu` or with an impossible size,
 * `_glTexture` stays 0; `write` and `clear` then do nothing, and `readPixels` returns zeros.
 */
#include "gpu/Gpu.h"

#include <GLES3/gl3.h>

namespace {

// Stops at the first alpha below 255. If `rgba` is empty, the result is true.
bool isFullyOpaque(const Pixels& pixels)
{
    for (size_t alpha = 3; alpha < pixels.rgba.size(); alpha += 4)
        if (pixels.rgba[alpha] != 255)
            return false;
    return true;
}

GLuint makeTexture(GLint format, int width, int height, GLenum content, GLint smallFilter = GL_LINEAR)
{
    GLuint name = 0;
    glGenTextures(1, &name);
    glBindTexture(GL_TEXTURE_2D, name);
    glTexImage2D(GL_TEXTURE_2D, 0, format, width, height, 0, content, GL_UNSIGNED_BYTE, nullptr);
    // OpenGL's default filter expects mipmaps; a texture without them would be incomplete and
    // could not be sampled.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, smallFilter);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    return name;
}

// Leaves the texture bound, which `write` relies on for the mipmaps. `bytes` must cover the whole
// rectangle, since OpenGL only gets a pointer.
void writePixels(GLuint texture, int x, int y, int width, int height, GLenum content, const std::vector<uint8_t>& bytes)
{
    glBindTexture(GL_TEXTURE_2D, texture);
    glTexSubImage2D(GL_TEXTURE_2D, 0, x, y, width, height, content, GL_UNSIGNED_BYTE, bytes.data());
}

} // namespace

GpuTexture::GpuTexture(int width, int height, Kind kind) : _width(width), _height(height), _kind(kind)
{
    static uint32_t lastId = 0;
    _id = ++lastId;
    if (!Gpu::exists())
        return;
    GLint most = 0;
    glGetIntegerv(GL_MAX_TEXTURE_SIZE, &most);
    // Must come before the registration: a rejected texture keeps `_glTexture` at 0, so the
    // destructor won't subtract bytes that were never added.
    if (width < 1 || height < 1 || width > most || height > most)
        return;
    Gpu& gpu = Gpu::current();
    gpu._textures[_id] = this;
    gpu._textureBytes += memoryInBytes();
    if (kind == Kind::LUMA_CHROMA) {
        _glTexture = makeTexture(GL_R8, width, height, GL_RED);
        // Rounded up so that an odd last column or row has colour too: 5 x 3 pixels get 3 x 2
        // colour values.
        _chromaTexture = makeTexture(GL_RG8, (width + 1) / 2, (height + 1) / 2, GL_RG);
    } else {
        _glTexture = makeTexture(GL_RGBA, width, height, GL_RGBA,
                                 kind == Kind::WITH_MIPMAPS ? GL_LINEAR_MIPMAP_LINEAR : GL_LINEAR);
    }
}

GpuTexture::~GpuTexture()
{
    if (!_glTexture || !Gpu::exists())
        return;
    Gpu& gpu = Gpu::current();
    if (gpu._textures.erase(_id) == 0)
        return; // the texture was deleted together with a lost graphics context
    gpu._textureBytes -= memoryInBytes();
    ++gpu._textureChangeCount;
    glDeleteTextures(1, &_glTexture);
    // OpenGL ignores the name 0, so objects that were never created need no check.
    glDeleteTextures(1, &_chromaTexture);
    glDeleteFramebuffers(1, &_framebuffer);
    glDeleteRenderbuffers(1, &_stencilBuffer);
}

/// The size of the texture in the graphics card's memory, in bytes.
int GpuTexture::memoryInBytes() const
{
    switch (_kind) {
    case Kind::LUMA_CHROMA:
        // One byte per pixel plus two per colour value: 5 x 3 pixels take 15 + 2 * 3 * 2 = 27
        // bytes.
        return _width * _height + 2 * ((_width + 1) / 2) * ((_height + 1) / 2);
    case Kind::WITH_MIPMAPS:
        // The smaller levels add about a third to the 4 bytes per pixel: 4 x 4 pixels give 256 / 3
        // = 85.
        return _width * _height * 16 / 3;
    default:
        return _width * _height * 4;
    }
}

void GpuTexture::write(int x, int y, const Pixels& pixels)
{
    const bool isWhole = pixels.width == _width && pixels.height == _height;
    const bool isApart = _kind == Kind::LUMA_CHROMA;
    // The pixels must be of the texture's own sort, and `LUMA_CHROMA` accepts only a whole
    // picture; anything else is ignored silently.
    if (!_glTexture || !Gpu::exists() || isApart != pixels.hasLuma() || (isApart && !isWhole))
        return;
    if (isApart) {
        writePixels(_glTexture, 0, 0, _width, _height, GL_RED, pixels.luma);
        writePixels(_chromaTexture, 0, 0, pixels.chromaWidth(), pixels.chromaHeight(), GL_RG, pixels.chroma);
    } else {
        writePixels(_glTexture, x, y, pixels.width, pixels.height, GL_RGBA, pixels.rgba);
    }
    // Without this the smaller levels would still show the old picture. It acts on the texture
    // that `writePixels` has left bound.
    if (_kind == Kind::WITH_MIPMAPS)
        glGenerateMipmap(GL_TEXTURE_2D);
    ++Gpu::current()._textureChangeCount;
    // An opaque part keeps an opaque texture opaque, but can't make another one so, since the rest
    // may be transparent.
    _isOpaque = (isWhole || _isOpaque) && isFullyOpaque(pixels);
}

void GpuTexture::clear()
{
    if (!_glTexture || !Gpu::exists())
        return;
    bindFramebuffer(false);
    // `glClear` only affects the scissor rectangle while that test is on.
    glDisable(GL_SCISSOR_TEST);
    glClearColor(0, 0, 0, 0);
    glClear(GL_COLOR_BUFFER_BIT);
    ++Gpu::current()._textureChangeCount;
}

Pixels GpuTexture::readPixels() const
{
    Pixels pixels{_width, _height,
                  std::vector<uint8_t>(static_cast<size_t>(_width) * static_cast<size_t>(_height) * 4)};
    if (!_glTexture)
        return pixels;
    // A temporary framebuffer, because this method is const and can't create `_framebuffer`.
    // Deleting it while bound makes the default framebuffer current again.
    GLuint reader = 0;
    glGenFramebuffers(1, &reader);
    glBindFramebuffer(GL_FRAMEBUFFER, reader);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, _glTexture, 0);
    glReadPixels(0, 0, _width, _height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.rgba.data());
    glDeleteFramebuffers(1, &reader);
    return pixels;
}

void GpuTexture::bindFramebuffer(bool hasMasks)
{
    // Whatever is drawn next may leave transparent pixels.
    _isOpaque = false;
    if (!_framebuffer) {
        glGenFramebuffers(1, &_framebuffer);
        glBindFramebuffer(GL_FRAMEBUFFER, _framebuffer);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, _glTexture, 0);
    }
    glBindFramebuffer(GL_FRAMEBUFFER, _framebuffer);
    if (!hasMasks || _stencilBuffer)
        return;
    glGenRenderbuffers(1, &_stencilBuffer);
    glBindRenderbuffer(GL_RENDERBUFFER, _stencilBuffer);
    glRenderbufferStorage(GL_RENDERBUFFER, GL_STENCIL_INDEX8, _width, _height);
    // Attaches to the framebuffer bound above, so the order matters. Later calls find
    // `_stencilBuffer` set and skip this.
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_STENCIL_ATTACHMENT, GL_RENDERBUFFER, _stencilBuffer);
}
