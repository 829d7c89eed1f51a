/*
 * Draws textured quads, masks and blurs with OpenGL ES and keeps the objects that this needs.
 * `draw` uploads all corners at once; then each command sets the state that differs from the
 * command before it and draws its range of quads. The first command sets its state in full, so
 * `blur` may change the program, blending and stencil test between two calls. Textures are looked
 * up by id in `_textures`, and colours are taken as already multiplied by their alpha. After the
 * loss of the graphics context, `onNewContext` builds the objects again before it tells the
 * listeners.
 */
#include "gpu/Gpu.h"

#include <GLES3/gl3.h>
#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdio>
#include <string>

namespace {

constexpr size_t MAX_QUADS_PER_CALL = 16384; // limited by the 16-bit indices of the corners

// Texture coordinates arrive as whole numbers up to 65535, where 32768 is the far edge of the
// texture, so `at` can reach almost 2.
constexpr const char* VERTEX_SHADER = R"(#version 300 es
layout(location = 0) in highp vec2 place;
layout(location = 1) in highp vec2 texturePlace;
layout(location = 2) in lowp vec4 cornerColor;
uniform highp vec4 projection;
out highp vec2 at;
out lowp vec4 color;
void main()
{
    at = texturePlace / 32768.0;
    color = cornerColor;
    gl_Position = vec4(place * projection.xy + projection.zw, 0, 1);
}
)";

// `at.x` above 1.5 lies outside a texture and marks a quad that only has its corner colour. COLORS
// limits red, green and blue to the alpha, which colours multiplied by alpha can't exceed. MASK
// discards pixels that are less than half opaque, so that they don't change the stencil buffer.
// For LUMA_CHROMA, a `page` 5 pixels wide has `colors` 3 wide, so `shared.x` is `at.x` times 5/6.
constexpr const char* FRAGMENT_SHADER = R"(
uniform lowp sampler2D page;
uniform lowp sampler2D colors;
uniform highp vec4 rows[3];
in highp vec2 at;
in lowp vec4 color;
out lowp vec4 result;
void main()
{
#ifdef LUMA_CHROMA // `colors` has half the width and height of `page`, rounded up
    highp vec2 shared = at * vec2(textureSize(page, 0)) / vec2(2 * textureSize(colors, 0));
    mediump float light = texture(page, at).r;
    mediump vec2 tone = texture(colors, shared).rg - 128.0 / 255.0;
    mediump vec3 mixed = vec3(light + 1.402 * tone.y, light - 0.344136 * tone.x - 0.714136 * tone.y, light + 1.772 * tone.x);
    mediump vec4 texel = vec4(clamp(mixed, 0.0, 1.0), 1);
#else
    mediump vec4 texel = texture(page, at);
#endif
    mediump vec4 pixel = at.x > 1.5 ? color : texel * color;
#ifdef COLORS
    pixel.rgb = clamp(vec3(dot(rows[0], pixel), dot(rows[1], pixel), dot(rows[2], pixel)), 0.0, pixel.a);
#endif
#ifdef MASK
    if (pixel.a < 0.5)
        discard;
#endif
    result = pixel;
}
)";

// Adds samples from both sides along one line, weighted by a bell curve. Dividing by the sum of
// the weights keeps an even area unchanged before the strength is applied.
constexpr const char* BLUR_SHADER = R"(
uniform lowp sampler2D page;
uniform highp vec4 rows[3]; // the first row: distance between samples (x, y), samples per side, blur radius in samples; the second: strength
in highp vec2 at;
in lowp vec4 color;
out lowp vec4 result;
void main()
{
    highp vec4 sum = texture(page, at);
    highp float weights = 1.0;
    for (highp float i = 1.0; i <= rows[0].z; i += 1.0) {
        highp float weight = exp(-0.5 * i * i / (rows[0].w * rows[0].w));
        sum += weight * (texture(page, at + i * rows[0].xy) + texture(page, at - i * rows[0].xy));
        weights += 2.0 * weight;
    }
    result = min(sum / weights * rows[1].x, 1.0);
}
)";

enum ProgramKind { PLAIN, WITH_COLOR_MATRIX, MASK, MASK_WITH_COLOR_MATRIX, LUMA_CHROMA, BLURRED, PROGRAM_COUNT };

GLuint compileShader(GLenum stage, const std::string& source)
{
    const GLuint shader = glCreateShader(stage);
    const char* text = source.c_str();
    glShaderSource(shader, 1, &text, nullptr);
    glCompileShader(shader);
    GLint isGood = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &isGood);
    if (!isGood) {
        char log[1000] = {};
        glGetShaderInfoLog(shader, sizeof log, nullptr, log);
        std::fprintf(stderr, "The graphics card refuses a shader: %s\n", log);
    }
    return shader;
}

} // namespace

struct Gpu::Program {
    GLuint name = 0;
    GLint projection = 0;
    GLint rows = 0;
    std::array<float, 4> currentProjection{}; // the last value of the uniform `projection`

    void make(ProgramKind kind)
    {
        std::string source = "#version 300 es\n";
        // LUMA_CHROMA has no variant without the matrix, so `applyState` sets `rows` for it even
        // if the colours are unchanged.
        if (kind == WITH_COLOR_MATRIX || kind == MASK_WITH_COLOR_MATRIX || kind == LUMA_CHROMA)
            source += "#define COLORS\n";
        if (kind == MASK || kind == MASK_WITH_COLOR_MATRIX)
            source += "#define MASK\n";
        if (kind == LUMA_CHROMA)
            source += "#define LUMA_CHROMA\n";
        const GLuint corners = compileShader(GL_VERTEX_SHADER, VERTEX_SHADER);
        const GLuint pixels =
            compileShader(GL_FRAGMENT_SHADER, source + (kind == BLURRED ? BLUR_SHADER : FRAGMENT_SHADER));
        name = glCreateProgram();
        glAttachShader(name, corners);
        glAttachShader(name, pixels);
        glLinkProgram(name);
        glDeleteShader(corners);
        glDeleteShader(pixels);
        projection = glGetUniformLocation(name, "projection");
        rows = glGetUniformLocation(name, "rows");
        // The uniforms of a freshly linked program are zero. A copy left from an old context could
        // make `applyState` skip a needed upload.
        currentProjection = {};
        glUseProgram(name);
        // This acts on the program in use, hence the `glUseProgram` before it. Programs without
        // `colors` give the location -1, which OpenGL ignores. `page` keeps its initial unit 0.
        glUniform1i(glGetUniformLocation(name, "colors"), 1);
    }
};

Gpu::Gpu() : _programs(new Program[PROGRAM_COUNT])
{
    createGpuObjects();
}

Gpu::~Gpu()
{
    for (auto& [id, texture] : _textures) // textures that still exist can't be drawn any more
        texture->_glTexture = 0;
}

void Gpu::createGpuObjects()
{
    // The window's framebuffer must be bound at this moment, since its name is read from the
    // present binding.
    GLint screen = 0;
    glGetIntegerv(GL_FRAMEBUFFER_BINDING, &screen);
    _windowFramebuffer = static_cast<unsigned>(screen);
    for (int kind = 0; kind < PROGRAM_COUNT; ++kind)
        _programs[kind].make(static_cast<ProgramKind>(kind));
    std::vector<uint16_t> indices;
    indices.reserve(MAX_QUADS_PER_CALL * 6);
    // The two triangles of a quad share its corners 1 and 2: quad 1 gets the indices 4, 5, 6, 6,
    // 5, 7. The last index is 16383 * 4 + 3 = 65535, the largest that fits into 16 bits.
    for (size_t piece = 0; piece < MAX_QUADS_PER_CALL; ++piece)
        for (const size_t corner : {0, 1, 2, 2, 1, 3})
            indices.push_back(static_cast<uint16_t>(piece * 4 + corner));
    glGenBuffers(8, _vertexBuffers);
    glGenBuffers(1, &_indexBuffer);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, _indexBuffer);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(indices.size() * sizeof indices[0]), indices.data(),
                 GL_STATIC_DRAW);
    for (GLuint attribute = 0; attribute < 3; ++attribute)
        glEnableVertexAttribArray(attribute);
    glGenTextures(1, &_transparentTexture);
    glBindTexture(GL_TEXTURE_2D, _transparentTexture);
    const uint32_t transparent = 0;
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, 1, 1, 0, GL_RGBA, GL_UNSIGNED_BYTE, &transparent);
    // The initial filter expects mipmaps. Without them the texture would be incomplete and not
    // give a transparent pixel.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glEnable(GL_BLEND);
}

void Gpu::onNewContext()
{
    // The names belong to the lost context and may stand for other objects in the new one, so they
    // are forgotten, not deleted.
    for (auto& [id, texture] : _textures)
        texture->_glTexture = texture->_chromaTexture = texture->_framebuffer = texture->_stencilBuffer = 0;
    _textures.clear();
    _textureBytes = 0;
    // Has to come before the events, since listeners already use the new context during
    // `CONTEXT_RENEWED`. `send` returns after the last listener, so the second event finds their
    // uploads done.
    createGpuObjects();
    ++_contextNumber;
    ++_textureChangeCount;
    send(GpuEvent::CONTEXT_RENEWED);
    send(GpuEvent::TEXTURES_RESTORED);
}

void Gpu::draw(GpuTexture* target, int width, int height, std::span<const GpuVertex> corners,
               std::span<const DrawCommand> commands, std::optional<uint32_t> background)
{
    const bool hasMasks = std::ranges::any_of(
        commands, [](const DrawCommand& command) { return command.state.stencil != DrawState::Stencil::IGNORED; });
    if (target) {
        if (!target->_glTexture)
            return;
        target->bindFramebuffer(hasMasks);
        ++_textureChangeCount;
    } else {
        glBindFramebuffer(GL_FRAMEBUFFER, _windowFramebuffer);
    }
    glViewport(0, 0, width, height);
    // `glClear` obeys the scissor rectangle, so a clip from an earlier call would leave a part
    // uncleared.
    glDisable(GL_SCISSOR_TEST);
    glStencilMask(0xff);
    if (background) {
        // Red is in the lowest byte and alpha in the highest: 0xff0000ff is opaque red.
        const auto channel = [&](int shift) { return static_cast<float>(*background >> shift & 255) / 255; };
        glClearColor(channel(0), channel(8), channel(16), channel(24));
    }
    glClear((background ? GL_COLOR_BUFFER_BIT : 0) | (hasMasks || !target ? GL_STENCIL_BUFFER_BIT : 0));
    if (corners.empty())
        return;

    uploadCorners(corners);
    const float down = target ? 1.0f : -1.0f; // row 0 is at the bottom of the screen, but at the top of a texture
    const float w = static_cast<float>(width), h = static_cast<float>(height);
    // In a window 600 pixels high, y = 0 gives 0 * -2/600 + 1 = 1, the top edge, and y = 600 gives
    // -1. For a texture both signs are reversed, so y = 0 lands in row 0.
    _projection = {2 / w, down * 2 / h, -1, -down};
    glEnable(GL_SCISSOR_TEST);
    const DrawState* before = nullptr;
    for (size_t i = 0; i < commands.size(); ++i) {
        applyState(commands[i].state, before, target ? 0 : height);
        before = &commands[i].state;
        drawQuads(commands[i].firstQuad, i + 1 < commands.size() ? commands[i + 1].firstQuad : corners.size() / 4);
    }
    // A mask as the last command leaves the colours locked, which would also stop the next
    // `glClear` from changing them.
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    if (hasMasks || !target) { // saves time on phones: the stencil buffer is not written to memory
        // GL_STENCIL is only valid for framebuffer 0. A framebuffer object needs the name of the
        // attachment, even if it is the window's.
        const GLenum stencil = target || _windowFramebuffer ? GL_STENCIL_ATTACHMENT : GL_STENCIL;
        glInvalidateFramebuffer(GL_FRAMEBUFFER, 1, &stencil);
    }
}

void Gpu::uploadCorners(std::span<const GpuVertex> corners)
{
    // Taking the buffers in turn spares the driver from waiting for draw calls that still read an
    // earlier one. The counter may overflow, as 2^32 is a multiple of 8.
    glBindBuffer(GL_ARRAY_BUFFER, _vertexBuffers[_nextVertexBufferIndex++ % std::size(_vertexBuffers)]);
    glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(corners.size_bytes()), corners.data(), GL_STREAM_DRAW);
    setFirstCorner(0);
}

void Gpu::setFirstCorner(size_t firstCorner) const
{
    const auto offset = [&](size_t field) {
        return reinterpret_cast<const void*>(firstCorner * sizeof(GpuVertex) + field);
    };
    glVertexAttribPointer(0, 2, GL_FLOAT, GL_FALSE, sizeof(GpuVertex), offset(offsetof(GpuVertex, x)));
    glVertexAttribPointer(1, 2, GL_UNSIGNED_SHORT, GL_FALSE, sizeof(GpuVertex),
                          offset(offsetof(GpuVertex, textureCoordinates)));
    glVertexAttribPointer(2, 4, GL_UNSIGNED_BYTE, GL_TRUE, sizeof(GpuVertex), offset(offsetof(GpuVertex, color)));
}

// The indices reach 16384 quads, so longer ranges are split into pages, and the attributes move on
// at the first quad of a page. Quads 16380 to 16389 become 4 quads of the first page and 6 of the
// second, whose corners start at 65536. A following command from 16390 begins 6 quads into that
// page without another move. After `uploadCorners`, the ranges must therefore ascend and not skip
// the start of a page.
void Gpu::drawQuads(size_t first, size_t end)
{
    while (first < end) {
        const size_t page = first / MAX_QUADS_PER_CALL * MAX_QUADS_PER_CALL,
                     last = std::min(end, page + MAX_QUADS_PER_CALL);
        if (page == first && page != 0)
            setFirstCorner(page * 4);
        glDrawElements(GL_TRIANGLES, static_cast<GLsizei>((last - first) * 6), GL_UNSIGNED_SHORT,
                       reinterpret_cast<const void*>((first - page) * 6 * sizeof(uint16_t)));
        ++_drawCallCount;
        first = last;
    }
}

void Gpu::applyState(const DrawState& state, const DrawState* before, int flippedHeight)
{
    const bool isMask = state.stencil >= DrawState::Stencil::ADD_MASK;
    const auto texture = _textures.find(state.texture);
    // Masks only need the alpha, so they are drawn without the colours.
    const bool isLight = !isMask && texture != _textures.end() && texture->second->_chromaTexture;
    const bool isColored = isLight || state.colorMatrix != DrawState::UNCHANGED_COLORS;
    // `isMask * 2 + isColored` is one of the first four values of `ProgramKind`.
    Program& program = _programs[isLight ? LUMA_CHROMA : isMask * 2 + isColored];
    // The first command can't rely on `_currentProgram`, because `blur` and `Program::make` change
    // the program without noting it.
    if (!before || _currentProgram != program.name)
        glUseProgram(_currentProgram = program.name);
    if (program.currentProjection != _projection) {
        program.currentProjection = _projection;
        glUniform4fv(program.projection, 1, _projection.data());
    }
    if (isColored)
        glUniform4fv(program.rows, 3, state.colorMatrix.data());
    if (!before || before->texture != state.texture || before->isSmooth != state.isSmooth)
        setTexture(state);
    // The texture counts too, since SOLID depends on whether it is opaque.
    if (!before || before->blend != state.blend || before->texture != state.texture)
        setBlend(state);
    if (!before || !(before->clip == state.clip)) {
        const DrawState::Clip& clip = state.clip;
        // OpenGL counts from the bottom of the window: at a height of 600, a clip with y = 100 and
        // height 50 starts at 600 - 100 - 50 = 450. For textures `flippedHeight` is 0 and y stays
        // as it is.
        glScissor(clip.x, flippedHeight ? flippedHeight - clip.y - clip.height : clip.y, clip.width, clip.height);
    }
    if (!before || before->stencil != state.stencil || before->maskDepth != state.maskDepth)
        setStencil(state);
}

void Gpu::setTexture(const DrawState& state)
{
    const auto found = _textures.find(state.texture);
    if (found == _textures.end()) {
        glBindTexture(GL_TEXTURE_2D, _transparentTexture);
        return;
    }
    GpuTexture& texture = *found->second;
    if (texture._chromaTexture) {
        glActiveTexture(GL_TEXTURE1);
        glBindTexture(GL_TEXTURE_2D, texture._chromaTexture);
        glActiveTexture(GL_TEXTURE0);
    }
    glBindTexture(GL_TEXTURE_2D, texture._glTexture);
    // OpenGL stores the filter with the texture, so it is only set when the wanted one changes.
    if (texture._usesSmoothFilter == state.isSmooth)
        return;
    texture._usesSmoothFilter = state.isSmooth;
    const GLint smooth = texture._kind == GpuTexture::Kind::WITH_MIPMAPS ? GL_LINEAR_MIPMAP_LINEAR : GL_LINEAR;
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, state.isSmooth ? smooth : GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, state.isSmooth ? GL_LINEAR : GL_NEAREST);
}

void Gpu::setBlend(const DrawState& state) const
{
    const auto texture = _textures.find(state.texture);
    if (state.blend == DrawState::Blend::SOLID && texture != _textures.end() && texture->second->isOpaque()) {
        glDisable(GL_BLEND);
        return;
    }
    glEnable(GL_BLEND);
    // The source already contains its alpha, hence the factor GL_ONE. ERASE adds nothing and only
    // fades the present content: a pixel with alpha 0.75 leaves a quarter of it.
    glBlendFunc(state.blend == DrawState::Blend::ERASE ? GL_ZERO : GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
}

void Gpu::setStencil(const DrawState& state) const
{
    using Stencil = DrawState::Stencil;
    const bool isMask = state.stencil >= Stencil::ADD_MASK;
    glColorMask(!isMask, !isMask, !isMask, !isMask);
    if (state.stencil == Stencil::IGNORED) {
        glDisable(GL_STENCIL_TEST);
        return;
    }
    glEnable(GL_STENCIL_TEST);
    // Only pixels whose count equals `maskDepth` are touched. ADD_MASK with depth 0 raises 0 to 1;
    // where quads of one mask overlap, the second finds 1 and doesn't count again. INSIDE with
    // depth 1 then draws there, and REMOVE_MASK with depth 1 lowers 1 to 0.
    glStencilFunc(GL_EQUAL, state.maskDepth, 0xff);
    glStencilOp(GL_KEEP, GL_KEEP,
                state.stencil == Stencil::ADD_MASK      ? GL_INCR
                : state.stencil == Stencil::REMOVE_MASK ? GL_DECR
                                                        : GL_KEEP);
}

// Source and target must be different textures, since OpenGL doesn't define the result of reading
// a texture while drawing into it.
void Gpu::blur(const GpuTexture& source, GpuTexture& target, double x, double y, double strength)
{
    if (!source._glTexture || !target._glTexture)
        return;
    target.bindFramebuffer(false);
    ++_textureChangeCount;
    const float w = static_cast<float>(target._width), h = static_cast<float>(target._height);
    const GpuVertex whole[] = {{0, 0, GpuVertex::packCoordinates(0, 0), 0},
                               {w, 0, GpuVertex::packCoordinates(1, 0), 0},
                               {0, h, GpuVertex::packCoordinates(0, 1), 0},
                               {w, h, GpuVertex::packCoordinates(1, 1), 0}};
    uploadCorners(whole);
    const Program& program = _programs[BLURRED];
    glUseProgram(program.name);
    glUniform4f(program.projection, 2 / w, 2 / h, -1, -1);
    // The lower limit avoids a division by zero in the shader. For x = 4 and y = 0 there are 12
    // samples on each side, and the outermost weighs exp(-4.5), about 0.01, so little is lost
    // beyond it.
    const double softness = std::max({x, y, 0.01});
    const float rows[12] = {x > 0 ? 1 / w : 0, y > 0 ? 1 / h : 0, static_cast<float>(std::ceil(softness * 3)),
                            static_cast<float>(softness), static_cast<float>(strength)};
    glUniform4fv(program.rows, 3, rows);
    glViewport(0, 0, target._width, target._height);
    glDisable(GL_SCISSOR_TEST);
    glDisable(GL_STENCIL_TEST);
    glDisable(GL_BLEND);
    glBindTexture(GL_TEXTURE_2D, source._glTexture);
    drawQuads(0, 1);
    glEnable(GL_BLEND);
}

Pixels Gpu::readScreen(int width, int height) const
{
    const size_t row = static_cast<size_t>(width) * 4;
    Pixels pixels{width, height, std::vector<uint8_t>(row * static_cast<size_t>(height))};
    glBindFramebuffer(GL_FRAMEBUFFER, _windowFramebuffer);
    glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.rgba.data());
    // OpenGL delivers the bottom row first, so rows are swapped in pairs: with a height of 3, rows
    // 0 and 2 change places and row 1 stays.
    for (size_t top = 0, bottom = static_cast<size_t>(height) - 1; top < bottom; ++top, --bottom)
        std::swap_ranges(&pixels.rgba[top * row], &pixels.rgba[top * row] + row, &pixels.rgba[bottom * row]);
    return pixels;
}
