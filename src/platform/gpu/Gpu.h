#pragma once

#include "base/Current.h"
#include "event/EventSender.h"
#include "gpu/DrawState.h"
#include "gpu/GpuTexture.h"
#include "gpu/Vertex.h"

#include <memory>
#include <optional>
#include <span>
#include <unordered_map>

/// Sent when the device has created a new graphics context. All textures and other data of the old one are lost.
struct GpuEvent {
    /// Textures upload their pixels again when they get this event.
    static constexpr EventType<GpuEvent> CONTEXT_RENEWED{"contextRenewed"};
    /// Sent after `CONTEXT_RENEWED`, when all textures can be drawn again.
    static constexpr EventType<GpuEvent> TEXTURES_RESTORED{"texturesBack"};
};

/// The graphics card. Only this class and `GpuTexture` call OpenGL ES 3.0. The owner has to create the graphics context
/// before.
class Gpu : public Current<Gpu>, public EventSender {
public:
    Gpu();
    ~Gpu() override;

    /// Draws quads into a texture, or into the window if `target` is null. Each quad has four corners, whose positions
    /// are in pixels of the target. Without a `background` colour the present content is kept.
    void draw(GpuTexture* target, int width, int height, std::span<const GpuVertex> corners,
              std::span<const DrawCommand> commands, std::optional<uint32_t> background);
    /// Draws a blurred copy of the source into the whole target. `x` and `y` are the horizontal and vertical blur
    /// radius in pixels of the target. A strength above 1 makes the result more opaque.
    void blur(const GpuTexture& source, GpuTexture& target, double x, double y, double strength = 1);
    Pixels readScreen(int width, int height) const;

    /// Call this after a new graphics context was created, because the device has lost the old one.
    void onNewContext();

    /// The number of the graphics context. It grows when a new one was created. Pictures that were drawn into textures
    /// before are lost then.
    unsigned contextNumber() const { return _contextNumber; }
    /// Grows whenever the pixels of a texture change, because the window may have to be drawn again then.
    unsigned textureChangeCount() const { return _textureChangeCount; }
    int drawCallCount() const { return _drawCallCount; } // since the program's start
    int textureBytes() const { return _textureBytes; }

private:
    friend class GpuTexture;
    struct Program;

    std::unordered_map<uint32_t, GpuTexture*> _textures;
    std::unique_ptr<Program[]> _programs;
    unsigned _vertexBuffers[8] = {};
    unsigned _nextVertexBufferIndex = 0;
    unsigned _windowFramebuffer = 0;    // the window's framebuffer, which is not 0 on some devices
    unsigned _currentProgram = 0;       // OpenGL's name of the shader program in use
    std::array<float, 4> _projection{}; // from pixels to OpenGL coordinates: factors (x, y), then offsets (x, y)
    unsigned _indexBuffer = 0;
    unsigned _transparentTexture = 0; // a transparent pixel, drawn instead of missing textures
    unsigned _contextNumber = 1;
    unsigned _textureChangeCount = 0;
    int _drawCallCount = 0;
    int _textureBytes = 0;

    void createGpuObjects();
    void uploadCorners(std::span<const GpuVertex> corners);
    void setFirstCorner(size_t firstCorner) const;
    void drawQuads(size_t first, size_t end);
    void applyState(const DrawState& state, const DrawState* before, int flippedHeight);
    void setTexture(const DrawState& state);
    void setBlend(const DrawState& state) const;
    void setStencil(const DrawState& state) const;
};
