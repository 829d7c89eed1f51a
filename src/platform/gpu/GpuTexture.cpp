#include "gpu/Gpu.h"

#include <GLES3/gl3.h>

namespace {

bool hasNoHoles(const Pixels& pixels)
{
    for (size_t alpha = 3; alpha < pixels.rgba.size(); alpha += 4)
        if (pixels.rgba[alpha] != 255)
            return false;
    return true;
}

} // namespace

GpuTexture::GpuTexture(int width, int height, bool hasMipmaps) : _width(width), _height(height), _hasMipmaps(hasMipmaps)
{
    static uint32_t lastId = 0;
    _id = ++lastId;
    if (!Gpu::exists())
        return;
    GLint most = 0;
    glGetIntegerv(GL_MAX_TEXTURE_SIZE, &most);
    if (width < 1 || height < 1 || width > most || height > most)
        return;
    Gpu& gpu = Gpu::current();
    gpu._textures[_id] = this;
    gpu._textureMemory += width * height * 4;
    glGenTextures(1, &_name);
    glBindTexture(GL_TEXTURE_2D, _name);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, width, height, 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, hasMipmaps ? GL_LINEAR_MIPMAP_LINEAR : GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
}

GpuTexture::~GpuTexture()
{
    if (!_name || !Gpu::exists())
        return;
    Gpu& gpu = Gpu::current();
    if (gpu._textures.erase(_id) == 0)
        return; // made on a card that is gone
    gpu._textureMemory -= _width * _height * 4;
    ++gpu._textureChanges;
    glDeleteTextures(1, &_name);
    glDeleteFramebuffers(1, &_target);
    glDeleteRenderbuffers(1, &_stencil);
}

void GpuTexture::write(int x, int y, const Pixels& pixels)
{
    if (!_name || !Gpu::exists())
        return;
    glBindTexture(GL_TEXTURE_2D, _name);
    glTexSubImage2D(GL_TEXTURE_2D, 0, x, y, pixels.width, pixels.height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.rgba.data());
    if (_hasMipmaps)
        glGenerateMipmap(GL_TEXTURE_2D);
    ++Gpu::current()._textureChanges;
    const bool isWhole = pixels.width == _width && pixels.height == _height;
    _isOpaque = (isWhole || _isOpaque) && hasNoHoles(pixels);
}

void GpuTexture::clear()
{
    if (!_name || !Gpu::exists())
        return;
    makeTarget(false);
    glDisable(GL_SCISSOR_TEST);
    glClearColor(0, 0, 0, 0);
    glClear(GL_COLOR_BUFFER_BIT);
    ++Gpu::current()._textureChanges;
}

Pixels GpuTexture::read() const
{
    Pixels pixels{_width, _height,
                  std::vector<uint8_t>(static_cast<size_t>(_width) * static_cast<size_t>(_height) * 4)};
    if (!_name)
        return pixels;
    GLuint reader = 0;
    glGenFramebuffers(1, &reader);
    glBindFramebuffer(GL_FRAMEBUFFER, reader);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, _name, 0);
    glReadPixels(0, 0, _width, _height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.rgba.data());
    glDeleteFramebuffers(1, &reader);
    return pixels;
}

void GpuTexture::makeTarget(bool hasMasks)
{
    _isOpaque = false;
    if (!_target) {
        glGenFramebuffers(1, &_target);
        glBindFramebuffer(GL_FRAMEBUFFER, _target);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, _name, 0);
    }
    glBindFramebuffer(GL_FRAMEBUFFER, _target);
    if (!hasMasks || _stencil)
        return;
    glGenRenderbuffers(1, &_stencil);
    glBindRenderbuffer(GL_RENDERBUFFER, _stencil);
    glRenderbufferStorage(GL_RENDERBUFFER, GL_STENCIL_INDEX8, _width, _height);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_STENCIL_ATTACHMENT, GL_RENDERBUFFER, _stencil);
}
