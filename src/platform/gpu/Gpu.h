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

/// Devices may take the graphics card away, with all that lay on it.
struct GpuEvent {
    /// A later context stands in the place of the first; textures fetch their pixels again while this is sent.
    static constexpr EventType<GpuEvent> CONTEXT_RENEWED{"contextRenewed"};
    static constexpr EventType<GpuEvent> TEXTURES_BACK{"texturesBack"};
};

/// The graphics card. All calls to it are in this class and in GpuTexture, so that another interface can take the place
/// of OpenGL ES 3.0. It works with the context that its owner has made.
class Gpu : public Current<Gpu>, public EventSender {
public:
    Gpu();
    ~Gpu() override;

    /// Draws pieces of four corners each, places in pixels of the target: a texture, or the screen when none is given.
    void draw(GpuTexture* target, int width, int height, std::span<const GpuVertex> corners,
              std::span<const DrawCommand> commands, std::optional<uint32_t> background);
    /// Writes a softened copy over the whole target; `x` and `y` are the softness across and down, in pixels of it.
    /// Strength above 1 makes it more solid.
    void blur(const GpuTexture& source, GpuTexture& target, double x, double y, double strength = 1);
    Pixels readScreen(int width, int height) const;

    /// To be called when the owner had to make a new context.
    void renew();

    /// Grows whenever the device made a new context: what was drawn into textures is gone.
    unsigned contexts() const { return _contexts; }
    /// Grows whenever a texture's pixels change: a picture on the screen may be out of date.
    unsigned textureChanges() const { return _textureChanges; }
    int drawCalls() const { return _drawCalls; }         // since the start
    int textureMemory() const { return _textureMemory; } // in bytes

private:
    friend class GpuTexture;
    struct Program;

    std::unordered_map<uint32_t, GpuTexture*> _textures;
    std::unique_ptr<Program[]> _programs;
    unsigned _buffers[8] = {};
    unsigned _turn = 0;
    unsigned _screen = 0;               // the window's own target; not 0 on every device
    unsigned _program = 0;              // in use
    std::array<float, 4> _projection{}; // from pixels to the target: factors, then offsets
    unsigned _indices = 0;
    unsigned _nothing = 0; // a transparent pixel in the place of missing textures
    unsigned _contexts = 1;
    unsigned _textureChanges = 0;
    int _drawCalls = 0;
    int _textureMemory = 0;

    void makeObjects();
    void upload(std::span<const GpuVertex> corners);
    void pointTo(size_t firstCorner) const;
    void drawPieces(size_t first, size_t end);
    void set(const DrawState& state, const DrawState* before, int flippedHeight);
    void setTexture(const DrawState& state);
    void setBlend(const DrawState& state) const;
    void setStencil(const DrawState& state) const;
};
