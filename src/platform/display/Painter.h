#pragma once

#include "base/Ref.h"
#include "display/Geometry.h"
#include "gpu/DrawState.h"
#include "gpu/Vertex.h"

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <vector>

class DisplayObject;
class GpuTexture;
class Stage;
class Texture;

/// Draws the display list. `DisplayObject::draw` gets a painter and passes textured quads to it in the object's own
/// space. The painter applies position, alpha, clip rectangles, masks and filters. Consecutive quads with the same
/// state (`DrawState`) are drawn in one call to the graphics card.
///
/// The quads of the last frame are kept. If an object and its descendants have not changed, their quads are copied and
/// `draw` is not called.
class Painter {
public:
    Painter();
    ~Painter();

    /// A display stage and its area in the window, in pixels.
    struct Layer {
        Stage& stage;
        Rect viewport;
    };
    /// Draws display stages into a window, the first one at the bottom. The colour of the first stage is the
    /// background. Returns false without drawing if nothing has changed since the last frame.
    bool drawFrame(std::span<const Layer> layers, int windowWidth, int windowHeight);
    /// Makes `drawFrame` draw everything next time, for example because the window was covered or a screenshot is made.
    void forceRedraw() { _isRedrawForced = true; }

    /// Draws into a texture: on a background colour, or on its present content if there is none. The matrix transforms
    /// the coordinates that `draw` uses to pixels.
    void drawOnTexture(GpuTexture& target, const Matrix& matrix, DrawState::Blend blend,
                       std::optional<uint32_t> background, const std::function<void(Painter&)>& draw);

    // ---- functions for `DisplayObject::draw`

    /// True if everything has to be in this frame, however long that takes, since it may be a screenshot. In other
    /// frames, slow parts such as new glyphs may follow in one of the next frames.
    bool mustCompleteFrame() const { return _mustCompleteFrame; }
    unsigned frame() const { return _frameNumber; }

    /// Draws the whole texture with its top left corner at (0, 0).
    void drawTexture(const Texture& texture, Color tint = 0xffffff);
    /// Draws a part of a texture's page into the rectangle `place`. `part` is in texture coordinates, from 0 to 1.
    void drawQuad(const Texture& texture, const Rect& place, const Rect& part, Color tint = 0xffffff, double alpha = 1);
    /// Draws quads, each with four corners. If `texture` is null, the corners must have the coordinate
    /// `Vertex::NO_TEXTURE`.
    void drawQuads(const Texture* texture, std::span<const Vertex> corners);

    /// The transformation from the object's space to pixels of the window or texture.
    const Matrix& matrix() const { return _objectState->matrix; }
    /// The object's alpha multiplied by that of all its parents.
    double alpha() const { return _objectState->alpha; }
    /// Pixels per unit of the object's space. Used to choose the resolution of glyphs and cached pictures.
    double pixelScale() const;
    /// Rounds the object's position to whole pixels, so that text is sharp. Does nothing if the object is rotated or
    /// skewed.
    void snapToPixel();

    /// Until `restoreBlending`, opaque textures are drawn without blending, which is faster for large ones. Returns
    /// false if the object or a parent is transparent; then don't call `restoreBlending`.
    bool tryDisableBlending();
    void restoreBlending();

    /// Draws a child of the current object, or copies its quads from the last frame if it has not changed.
    void drawChild(DisplayObject& object);
    /// Until `endClip`, only the part inside the rectangle is drawn. Returns false if nothing of it is visible; then
    /// don't call `endClip`.
    bool beginClip(const Rect& rect);
    void endClip();

    // ---- functions for filters and flattened containers

    /// Draws the object's content without its own position, alpha, mask and filter.
    void drawContent(DisplayObject& object);
    /// Until `endColorMatrix`, all colours are multiplied by this matrix. `endColorMatrix` gets the previous one.
    void beginColorMatrix(const DrawState::ColorMatrix& matrix);
    void endColorMatrix(const DrawState::ColorMatrix& before);
    const DrawState::ColorMatrix& colorMatrix() const { return _state.colorMatrix; }
    /// Enlarges the area to whole pixels of the screen, so that a picture of it is not blurred when it is drawn.
    Rect alignToPixels(const Rect& area) const;
    /// Draws an area of the object's space into a new texture. Returns null if the area is empty.
    Ref<Texture> drawToTexture(const Rect& area, double pixelScale, const std::function<void(Painter&)>& draw);

private:
    /// The object that is being drawn.
    struct ObjectState {
        Matrix matrix;
        double alpha = 1;
        size_t firstQuad = 0;            // index of its first quad in this frame
        size_t firstQuadInLastFrame = 0; // index of its first quad in the last frame
        bool mustRedrawAll = true;       // all descendants have to be drawn again
    };
    struct Frame {
        std::vector<GpuVertex> corners; // four for each quad, and unused space at the end
        std::vector<DrawCommand> commands;
        size_t quadCount = 0; // including reused quads that `copyReusedQuads` has not copied yet
        size_t capacity = 0;  // the number of quads for which `corners` has space
    };
    struct ClipState {
        DrawState::Clip outerClip;
        std::optional<Rect> rotatedRect; // set if the rectangle is rotated on the screen, which needs a mask
    };

    Frame _frame, _lastFrame;
    size_t _firstReusedQuad = 0,
           _reusedQuadsEnd = 0; // quads of the last frame that have to be copied to the end of this one
    DrawState _state;           // the graphics card's settings for the next quad
    /// The next quad can't be added to the last command: the state has changed, or reused quads must be copied first.
    bool _needsNewCommand = true;
    float _clipCenterX = 0, _clipCenterY = 0, _clipHalfWidth = 0,
          _clipHalfHeight = 0;     // centre of the clip rectangle and half of its size
    bool _isFrameReusable = false; // whether the next frame may copy the quads that are being drawn now
    bool _isRedrawForced = true;
    bool _mustCompleteFrame = true;
    unsigned _frameNumber = 0;
    ObjectState _root;
    ObjectState* _objectState = &_root;
    std::vector<ClipState> _clipStack;
    unsigned _textureChangeCount = 0;
    unsigned _context = 0;
    std::unique_ptr<Painter> _texturePainter;
    int _width = 0, _height = 0;
    struct ShownLayer {
        const Stage* stage;
        Rect viewport;
        friend bool operator==(const ShownLayer&, const ShownLayer&) = default;
    };
    std::vector<ShownLayer> _lastLayers;

    void beginDrawing(int width, int height);
    void drawObject(DisplayObject& object, size_t first, bool mustRedrawAll);
    void drawWithMaskOrFilter(DisplayObject& object, bool isChanged);
    bool beginMask(const std::function<void()>& draw);
    void endMask(const std::function<void()>& draw);
    void drawMask(const std::function<void()>& draw, DrawState::Stencil stencil, int depth);
    [[gnu::noinline]] void reuseQuads(size_t first, size_t count);
    void copyReusedQuads();
    GpuVertex* addQuads(size_t count);
    void useTexture(uint32_t texture, bool isSmooth);
    [[gnu::noinline]] void beginCommand(uint32_t texture, bool isSmooth); // rarely called, so it is not inlined
    [[gnu::noinline]] void growFrame(size_t count);
    [[gnu::noinline]] void removeLastQuads(size_t count);
    void drawRect(const Rect& rect);
    void setClip(const DrawState::Clip& clip);
};
