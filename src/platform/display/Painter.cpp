/*
 * Collects the quads of all drawn objects in one list of corners and one of commands, and hands
 * both to `Gpu` at the end. `drawChild` either calls an object's `draw` or has its quads taken
 * from `_lastFrame`, while `_objectState` points to the state of the object being drawn.
 * `reuseQuads` only notes what to copy; `copyReusedQuads` does it before the next new quad or at
 * the end of `drawFrame`. `_state` applies to the quads that follow, so code that changes it sets
 * `_needsNewCommand`, which leads the next quad through `beginCommand`. Clips, masks and colour
 * matrices have to be ended in reverse order.
 */
#include "display/Painter.h"

#include "display/Filter.h"
#include "display/Stage.h"
#include "display/Texture.h"
#include "display/TexturePage.h"
#include "gpu/Gpu.h"

#include <algorithm>
#include <utility>

namespace {

constexpr uint32_t NO_TEXTURE_NEEDED = 0; // the texture of a command that only has quads without a texture

// Also true for turns by 90 degrees, where `a` and `d` are zero. The edges of a rectangle then
// stay parallel to those of the screen, so `beginClip` needs no mask.
bool isAxisAligned(const Matrix& m)
{
    constexpr double TOLERANCE = 1e-9; // for rounding errors of multiplied rotations
    return (std::abs(m.b) < TOLERANCE && std::abs(m.c) < TOLERANCE) ||
           (std::abs(m.a) < TOLERANCE && std::abs(m.d) < TOLERANCE);
}

DrawState::Clip toPixels(const Rect& rect)
{
    // Limits the edges so that the conversion to `int` can't overflow, even for a huge rectangle.
    const auto round = [](double edge) { return static_cast<int>(std::floor(std::clamp(edge, -1e6, 1e6) + 0.5)); };
    const int x = round(rect.x), y = round(rect.y);
    // Rounds the edges and not the size, so that rectangles which share an edge have neither a gap
    // nor an overlap. For example, x = 0.4 with a width of 0.4 gives the edges 0 and 1, so the
    // width is 1.
    return {x, y, std::max(0, round(rect.right()) - x), std::max(0, round(rect.bottom()) - y)};
}

DrawState::Clip intersection(const DrawState::Clip& a, const DrawState::Clip& b)
{
    const int x = std::max(a.x, b.x), y = std::max(a.y, b.y);
    // Without an overlap the difference is negative and the size becomes 0: from 0 to 10 and from
    // 20 to 25 gives 10 - 20 = -10.
    return {x, y, std::max(0, std::min(a.x + a.width, b.x + b.width) - x),
            std::max(0, std::min(a.y + a.height, b.y + b.height) - y)};
}

/// White with an alpha from 0 to 1, multiplied as in `packColor`.
uint32_t whiteWithAlpha(double alpha)
{
    // Puts the same byte into all four channels. An alpha of 0.5 gives 128, so 0x80808080. Values
    // outside of 0 to 1 would spill into the neighbouring channels.
    return static_cast<uint32_t>(static_cast<int>(alpha * 255 + 0.5)) * 0x01010101u;
}

} // namespace

Painter::Painter() = default;
Painter::~Painter() = default;

inline void Painter::drawObject(DisplayObject& object, size_t first, bool mustRedrawAll)
{
    ObjectState* outer = _objectState;
    // Lives on the stack for the duration of `draw`, and children find it through `_objectState`.
    // The index in the last frame is read here, before `drawChild` overwrites it with the one of
    // this frame.
    ObjectState view{outer->matrix * object.matrix(), outer->alpha * object._alpha, first,
                     outer->firstQuadInLastFrame + object._firstQuadInLastFrame, mustRedrawAll};
    _objectState = &view;
    const bool isChanged = object._isChanged;
    object._isChanged = false; // before `draw`, so that changes made by `draw` count for the next frame
    object._mustRedrawDescendants = false;
    // False inside masks and when drawing into a texture. `drawChild` then draws the object again
    // the next time instead of copying quads from a place that does not belong to it.
    object._isInLastFrame = _isFrameReusable;
    if (object._mask || object._filter) [[unlikely]]
        drawWithMaskOrFilter(object, isChanged);
    else
        object.draw(*this);
    _objectState = outer;
}

void Painter::growFrame(size_t count)
{
    // Reserves twice the space that is needed, so that growing stays rare: 100 quads and 1 more
    // give a capacity of 202. Resizing may move the corners, so pointers from `addQuads` are
    // invalid afterwards.
    _frame.capacity = (_frame.quadCount + count) * 2;
    _frame.corners.resize(_frame.capacity * 4);
}

inline void Painter::useTexture(uint32_t texture, bool isSmooth)
{
    if (_needsNewCommand || texture != _state.texture || isSmooth != _state.isSmooth)
        beginCommand(texture, isSmooth);
}

/// Adds quads to the frame and returns their corners, which the caller has to fill in.
inline GpuVertex* Painter::addQuads(size_t count)
{
    // `useTexture` must be called before this: it copies pending reused quads to the end of the
    // frame, and a new command takes `quadCount` as its first quad.
    if (_frame.quadCount + count > _frame.capacity)
        growFrame(count);
    GpuVertex* corners = &_frame.corners[_frame.quadCount * 4];
    _frame.quadCount += count;
    return corners;
}

bool Painter::drawFrame(std::span<const Layer> layers, int windowWidth, int windowHeight)
{
    Gpu& gpu = Gpu::current();
    const bool isSame = windowWidth == _width && windowHeight == _height && !_isRedrawForced &&
                        gpu.contextNumber() == _context &&
                        std::ranges::equal(layers, _lastLayers, {}, [](const Layer& layer) {
                            return ShownLayer{&layer.stage, layer.viewport};
                        });
    const bool isChanged = std::ranges::any_of(
        layers, [](const Layer& layer) { return layer.stage._isChanged || layer.stage._mustRedrawDescendants; });
    // If only a texture has changed, the frame is sent to the graphics card again, but unchanged
    // objects still have their quads copied, since `isSame` is true.
    if (isSame && !isChanged && gpu.textureChangeCount() == _textureChangeCount)
        return false;

    std::swap(_frame, _lastFrame);
    _lastLayers.clear();
    _isFrameReusable = true;
    beginDrawing(windowWidth, windowHeight);
    // Has to follow `beginDrawing`, which resets `_root`, including `mustRedrawAll`, to its
    // defaults.
    _root.mustRedrawAll = !isSame;
    _mustCompleteFrame = std::exchange(_isRedrawForced, false);
    ++_frameNumber;
    _context = gpu.contextNumber();
    for (const auto& [stage, viewport] : layers) {
        _lastLayers.push_back({&stage, viewport});
        setClip(intersection({0, 0, _width, _height}, toPixels(viewport)));
        // Scales the stage to its viewport and moves it there. A stage with a width of 320 in a
        // viewport with a width of 960 is drawn three times as wide.
        _root.matrix = {viewport.width / stage.stageWidth(),   0,          0,
                        viewport.height / stage.stageHeight(), viewport.x, viewport.y};
        drawChild(stage);
    }
    // Quads at the end of the frame may still be waiting to be copied, because no new quad came
    // after them.
    copyReusedQuads();
    gpu.draw(nullptr, _width, _height, {_frame.corners.data(), _frame.quadCount * 4}, _frame.commands,
             layers.empty() ? 0 : packColor(layers.front().stage.color(), 1));
    // Read after drawing, so that textures changed by the drawing itself don't cause another
    // frame.
    _textureChangeCount = gpu.textureChangeCount();
    return true;
}

void Painter::drawOnTexture(GpuTexture& target, const Matrix& matrix, DrawState::Blend blend,
                            std::optional<uint32_t> background, const std::function<void(Painter&)>& draw)
{
    // Resets `_state` and `_root`, so blend mode and matrix are set after it. `mustRedrawAll`
    // stays true here, so no quads are reused and none have to be copied before the call to the
    // graphics card.
    beginDrawing(target.width(), target.height());
    _state.blend = blend;
    _root.matrix = matrix;
    draw(*this);
    Gpu::current().draw(&target, _width, _height, {_frame.corners.data(), _frame.quadCount * 4}, _frame.commands,
                        background);
}

Rect Painter::alignToPixels(const Rect& area) const
{
    const Matrix& m = _objectState->matrix;
    if (m.b != 0 || m.c != 0 || m.a <= 0 || m.d <= 0)
        return area;
    // Rounds outwards in pixels and converts back. With a scale of 2 and `tx` = 0.5, an area from
    // 0.5 to 1.5 covers the pixels 1.5 to 3.5. These become 1 to 4, which is x = 0.25 and a width
    // of 1.5.
    const double x = std::floor(m.tx + area.x * m.a), y = std::floor(m.ty + area.y * m.d);
    const double right = std::ceil(m.tx + area.right() * m.a), bottom = std::ceil(m.ty + area.bottom() * m.d);
    return {(x - m.tx) / m.a, (y - m.ty) / m.d, (right - x) / m.a, (bottom - y) / m.d};
}

Ref<Texture> Painter::drawToTexture(const Rect& area, double pixelScale, const std::function<void(Painter&)>& draw)
{
    constexpr double MAX_TEXTURE_SIZE = 4096; // width and height that every device supports
    // Lowers the scale for large areas: 8192 x 100 units at a scale of 1 get 0.5, so 4096 x 50
    // pixels. The 1.0 prevents a division by zero for an empty area.
    const double scale = std::min(pixelScale, MAX_TEXTURE_SIZE / std::max({area.width, area.height, 1.0}));
    const int width = static_cast<int>(std::ceil(area.width * scale)),
              height = static_cast<int>(std::ceil(area.height * scale));
    if (width < 1 || height < 1)
        return nullptr;
    // A second painter is needed because `drawOnTexture` starts its frame from zero, which would
    // discard the quads this painter has collected so far. If `draw` needs a texture itself, the
    // second painter creates a third one.
    if (!_texturePainter)
        _texturePainter = std::make_unique<Painter>();
    const Ref<Texture> picture = Texture::empty(width, height, {.scale = scale});
    _texturePainter->drawOnTexture(*picture->_page->gpuTexture(),
                                   {scale, 0, 0, scale, -area.x * scale, -area.y * scale}, DrawState::Blend::OVER, 0,
                                   draw);
    return picture;
}

void Painter::beginDrawing(int width, int height)
{
    _width = width;
    _height = height;
    _frame.quadCount = 0;
    _frame.commands.clear();
    _firstReusedQuad = _reusedQuadsEnd = 0;
    // Before `setClip`, which stores the clip rectangle in `_state`.
    _state = {};
    setClip({0, 0, width, height});
    _needsNewCommand = true;
    _root = {};
    _objectState = &_root;
}

/// The quads of an unchanged object are copied from the last frame. Their index is stored relative to the parent's
/// first quad, so it is only valid if the parent was part of the last frame, too. This is why an invisible object stays
/// marked as moved until it is drawn again.
void Painter::drawChild(DisplayObject& object)
{
    if (!object._isVisible || object._alpha * object._scaleX * object._scaleY == 0)
        return; // `_mustRedrawDescendants` stays true until the object is visible and drawn again
    const size_t first = _frame.quadCount;
    const ObjectState& outer = *_objectState;
    // An object that has only changed itself calls `draw`, but its unchanged children can still be
    // copied. `mustRedrawAll` is passed on to all descendants instead.
    const bool mustRedrawAll = outer.mustRedrawAll | object._mustRedrawDescendants | !object._isInLastFrame;
    if (!(mustRedrawAll | object._isChanged))
        reuseQuads(outer.firstQuadInLastFrame + object._firstQuadInLastFrame, object._quadCountInLastFrame);
    else
        drawObject(object, first, mustRedrawAll);
    // Stored only after drawing, since `drawObject` still needs the old index. If a parent began
    // at 100 in the last frame and this object at 105, 5 is stored, which stays right when the
    // parent moves to another place in the frame. Descendants of a copied object keep their values
    // for the same reason.
    object._firstQuadInLastFrame = static_cast<uint32_t>(first - outer.firstQuad);
    object._quadCountInLastFrame = static_cast<uint32_t>(_frame.quadCount - first);
}

void Painter::reuseQuads(size_t first, size_t count)
{
    if (count == 0)
        return;
    // Runs that follow each other in the last frame are joined: 10 to 14 and 14 to 20 become one
    // copy of 10 to 20. Any other run has to be copied first, before `quadCount` grows, because
    // the target is computed from its end.
    if (first != _reusedQuadsEnd) {
        copyReusedQuads();
        _firstReusedQuad = first;
    }
    _reusedQuadsEnd = first + count;
    _frame.quadCount += count;
    _needsNewCommand = true;
}

void Painter::copyReusedQuads()
{
    if (_firstReusedQuad == _reusedQuadsEnd)
        return;
    const size_t first = std::exchange(_firstReusedQuad, 0), end = std::exchange(_reusedQuadsEnd, 0);
    const size_t to = _frame.quadCount - (end - first);
    // `reuseQuads` raises `quadCount` without checking the capacity, so the space is only made
    // here.
    if (_frame.quadCount > _frame.capacity)
        growFrame(0);
    std::copy_n(&_lastFrame.corners[first * 4], (end - first) * 4, &_frame.corners[to * 4]);
    // Starts with the command that contains the first quad, which may begin before it. If quads 10
    // to 20 go to 30 and the old commands begin at 6 and 15, the new ones begin at 30 and 35. A
    // command with the same state as the one before is left out, so its quads join that one.
    auto command = std::ranges::upper_bound(_lastFrame.commands, first, {}, &DrawCommand::firstQuad) - 1;
    for (; command != _lastFrame.commands.end() && command->firstQuad < end; ++command)
        if (_frame.commands.empty() || !(_frame.commands.back().state == command->state))
            _frame.commands.push_back(
                {command->state, static_cast<uint32_t>(to + std::max<size_t>(command->firstQuad, first) - first)});
    // The last command now has a state from the last frame, which can differ from `_state`.
    _needsNewCommand = true;
}

void Painter::beginCommand(uint32_t texture, bool isSmooth)
{
    // Has to be first: the copied quads come before the new one, and their last command is the one
    // to compare with.
    copyReusedQuads();
    _state.texture = texture;
    _state.isSmooth = isSmooth;
    _needsNewCommand = false;
    DrawCommand* before = _frame.commands.empty() ? nullptr : &_frame.commands.back();
    // For example, a plain rectangle followed by a picture with the same clip and blending needs
    // just one command.
    if (before && before->state.texture == NO_TEXTURE_NEEDED) { // the last command can use any texture, also this one
        before->state.texture = texture;
        before->state.isSmooth = isSmooth;
    }
    if (!before || !(before->state == _state))
        _frame.commands.push_back({_state, static_cast<uint32_t>(_frame.quadCount)});
}

/// Removes the last quads, which are outside of the clip rectangle.
void Painter::removeLastQuads(size_t count)
{
    // Works only for quads that were added just now, all of which belong to the last command.
    _frame.quadCount -= count;
    if (_frame.commands.back().firstQuad < _frame.quadCount)
        return;
    _frame.commands.pop_back(); // the command has no quads left
    // Quads without a texture continue with `_state.texture`, so it goes back to the texture of
    // the command that is now the last one.
    _state.texture = _frame.commands.empty() ? NO_TEXTURE_NEEDED : _frame.commands.back().state.texture;
    _needsNewCommand = true;
}

void Painter::drawTexture(const Texture& texture, Color tint)
{
    useTexture(texture._page->id(), texture._isSmooth);
    GpuVertex* corners = addQuads(1);

    const Matrix& m = _objectState->matrix;
    const Rect& place = texture._storedArea;
    const float x = static_cast<float>(m.a * place.x + m.c * place.y + m.tx);
    const float y = static_cast<float>(m.b * place.x + m.d * place.y + m.ty);
    const float acrossX = static_cast<float>(m.a * place.width), acrossY = static_cast<float>(m.b * place.width);
    const float downX = static_cast<float>(m.c * place.height), downY = static_cast<float>(m.d * place.height);
    // The transformed texture is a parallelogram, so the fourth corner is the first one plus both
    // edges. This saves transforming each corner.
    const float farX = x + acrossX + downX, farY = y + acrossY + downY;
    const uint32_t color =
        tint == 0xffffff ? whiteWithAlpha(_objectState->alpha) : packColor(tint, _objectState->alpha);
    corners[0] = {x, y, texture._packedCoordinates[0], color};
    corners[1] = {x + acrossX, y + acrossY, texture._packedCoordinates[1], color};
    corners[2] = {x + downX, y + downY, texture._packedCoordinates[2], color};
    corners[3] = {farX, farY, texture._packedCoordinates[3], color};

    // Quickly skips most quads outside of the clip rectangle: compares the distance between the first corner and the
    // centre of the clip.
    const float reach = std::abs(acrossX) + std::abs(acrossY) + std::abs(downX) + std::abs(downY);
    // No corner is further from the first one than `reach`, so nothing visible is removed. With a
    // clip from 0 to 100 and an unrotated quad of 10 x 10, `reach` is 20: at x = 121 the distance
    // is 71 and above 70, so it is removed. At x = 110 it is kept, although it is outside.
    if (std::abs(x - _clipCenterX) > _clipHalfWidth + reach || std::abs(y - _clipCenterY) > _clipHalfHeight + reach)
        removeLastQuads(1);
}

void Painter::drawQuad(const Texture& texture, const Rect& place, const Rect& part, Color tint, double alpha)
{
    Vertex corners[4];
    // Bit 0 of `i` selects the right edge and bit 1 the bottom edge, which gives the order top
    // left, top right, bottom left, bottom right.
    for (int i = 0; i < 4; ++i)
        corners[i] = {static_cast<float>(i % 2 ? place.right() : place.x),
                      static_cast<float>(i / 2 ? place.bottom() : place.y),
                      static_cast<float>(i % 2 ? part.right() : part.x),
                      static_cast<float>(i / 2 ? part.bottom() : part.y), packColor(tint, alpha)};
    drawQuads(&texture, corners);
}

void Painter::drawQuads(const Texture* texture, std::span<const Vertex> corners)
{
    if (corners.empty())
        return;
    if (texture)
        useTexture(texture->_page->id(), texture->_isSmooth);
    else
        useTexture(_state.texture, _state.isSmooth); // keeps the current texture, since these quads need none
    GpuVertex* out = addQuads(corners.size() / 4);
    const Matrix& m = _objectState->matrix;
    // Alpha in steps of 1/256, so that `fade` can shift instead of dividing. 1 becomes exactly
    // 256, for which the colours are used unchanged.
    const uint32_t alpha = static_cast<uint32_t>(std::clamp(_objectState->alpha, 0.0, 1.0) * 256 + 0.5);
    const auto fade = [alpha](uint32_t color) {
        // Multiplies two channels at a time; 255 * 256 still fits into the 16 bits that each one
        // has. At an alpha of 128, 0x80402010 becomes 0x40201008. The colour channels fade as
        // well, since they are already multiplied by alpha.
        const uint32_t low = (color & 0x00ff00ff) * alpha >> 8, high = (color >> 8 & 0x00ff00ff) * alpha;
        return (low & 0x00ff00ff) | (high & 0xff00ff00);
    };
    float left = 1e9f, top = 1e9f, right = -1e9f, bottom = -1e9f;
    for (const Vertex& corner : corners.first(corners.size() / 4 * 4)) {
        const float x = static_cast<float>(m.a * corner.x + m.c * corner.y + m.tx);
        const float y = static_cast<float>(m.b * corner.x + m.d * corner.y + m.ty);
        left = std::min(left, x), right = std::max(right, x);
        top = std::min(top, y), bottom = std::max(bottom, y);
        *out++ = {x, y, GpuVertex::packCoordinates(corner.u, corner.v),
                  alpha == 256 ? corner.color : fade(corner.color)};
    }
    // Tests the bounding box of all quads together, so they are kept or removed as a whole.
    if (left > _clipCenterX + _clipHalfWidth || right < _clipCenterX - _clipHalfWidth ||
        top > _clipCenterY + _clipHalfHeight || bottom < _clipCenterY - _clipHalfHeight)
        removeLastQuads(corners.size() / 4);
}

bool Painter::tryDisableBlending()
{
    // Other blend modes, such as erasing, must stay. This is also why `restoreBlending` can simply
    // return to `OVER`.
    if (_objectState->alpha < 1 || _state.blend != DrawState::Blend::OVER)
        return false;
    _state.blend = DrawState::Blend::SOLID;
    _needsNewCommand = true;
    return true;
}

void Painter::restoreBlending()
{
    _state.blend = DrawState::Blend::OVER;
    _needsNewCommand = true;
}

double Painter::pixelScale() const
{
    // The determinant is the factor by which areas grow, so its root is a mean scale that rotation
    // does not change: 2 horizontally and 8 vertically give 4.
    return std::sqrt(std::abs(_objectState->matrix.determinant()));
}

void Painter::snapToPixel()
{
    // Changes the state of the current object, so children drawn after this move along with it.
    Matrix& m = _objectState->matrix;
    if (m.b != 0 || m.c != 0)
        return;
    m.tx = std::floor(m.tx + 0.5);
    m.ty = std::floor(m.ty + 0.5);
}

bool Painter::beginClip(const Rect& rect)
{
    // For a rotated rectangle this is its bounding box, which is larger. The mask below cuts off
    // the corners.
    const DrawState::Clip inner = intersection(_state.clip, toPixels(_objectState->matrix.boundsOf(rect)));
    if (inner.width == 0 || inner.height == 0)
        return false;
    ClipState clipped{_state.clip, {}};
    setClip(inner);
    // If no further mask is possible, `rotatedRect` stays empty: the bounding box alone clips, and
    // `endClip` removes no mask.
    if (!isAxisAligned(_objectState->matrix) && beginMask([&] { drawRect(rect); }))
        clipped.rotatedRect = rect;
    _clipStack.push_back(clipped);
    return true;
}

void Painter::endClip()
{
    const ClipState clipped = _clipStack.back();
    _clipStack.pop_back();
    // Before the outer clip is set again, and with the same matrix as in `beginClip`, so that the
    // count is lowered for the same pixels for which it was raised.
    if (clipped.rotatedRect)
        endMask([&] { drawRect(*clipped.rotatedRect); });
    setClip(clipped.outerClip);
}

void Painter::setClip(const DrawState::Clip& clip)
{
    _state.clip = clip;
    _needsNewCommand = true;
    _clipHalfWidth = static_cast<float>(clip.width) / 2;
    _clipHalfHeight = static_cast<float>(clip.height) / 2;
    _clipCenterX = static_cast<float>(clip.x) + _clipHalfWidth;
    _clipCenterY = static_cast<float>(clip.y) + _clipHalfHeight;
}

/// Draws an object that has a mask or a filter. The mask also cuts off what the filter adds, such as a glow.
void Painter::drawWithMaskOrFilter(DisplayObject& object, bool isChanged)
{
    const auto mask = [&] {
        // The mask lies in the object's space. Its state has an alpha of 1 and `mustRedrawAll` set
        // by default, so the object's alpha does not affect it and its children are not looked up
        // in the last frame.
        ObjectState view{_objectState->matrix * object._mask->matrix()};
        ObjectState* outer = std::exchange(_objectState, &view);
        drawContent(*object._mask);
        _objectState = outer;
    };
    const bool isMasked = object._mask && beginMask(mask);
    if (object._filter)
        object._filter->draw(*this, object, isChanged);
    else
        object.draw(*this);
    if (isMasked)
        endMask(mask);
}

/// Draws the mask into the stencil buffer, which counts for each pixel the masks that cover it. The following quads are
/// only drawn where all current masks overlap. Returns false if masks are nested too deeply, and for the mask of a
/// mask, which is ignored.
bool Painter::beginMask(const std::function<void()>& draw)
{
    constexpr int MAX_MASK_DEPTH = 255;
    // The depth is stored in a `uint8_t`, so 255 is the most it can hold.
    if (_state.stencil >= DrawState::Stencil::ADD_MASK || _state.maskDepth == MAX_MASK_DEPTH)
        return false;
    drawMask(draw, DrawState::Stencil::ADD_MASK, _state.maskDepth + 1);
    return true;
}

void Painter::endMask(const std::function<void()>& draw)
{
    drawMask(draw, DrawState::Stencil::REMOVE_MASK, _state.maskDepth - 1);
}

void Painter::drawMask(const std::function<void()>& draw, DrawState::Stencil stencil, int depth)
{
    // `endMask` draws the mask's objects a second time, but an object can only remember one place for its quads. So the
    // next frame can't copy them.
    const bool keeps = std::exchange(_isFrameReusable, false);
    _state.stencil = stencil;
    _needsNewCommand = true;
    // Drawn with the depth from before the change. The first mask is added at depth 0, and the
    // quads after it are drawn with depth 1 and `INSIDE`. Removing it runs at depth 1 and ends
    // with 0 and `IGNORED`.
    draw();
    _state.maskDepth = static_cast<uint8_t>(depth);
    _state.stencil = depth > 0 ? DrawState::Stencil::INSIDE : DrawState::Stencil::IGNORED;
    _needsNewCommand = true;
    _isFrameReusable = keeps;
}

void Painter::drawRect(const Rect& rect)
{
    constexpr float NO_TEXTURE = Vertex::NO_TEXTURE;
    const float left = static_cast<float>(rect.x), right = static_cast<float>(rect.right());
    const float top = static_cast<float>(rect.y), bottom = static_cast<float>(rect.bottom());
    drawQuads(nullptr, std::array<Vertex, 4>{{{left, top, NO_TEXTURE},
                                              {right, top, NO_TEXTURE},
                                              {left, bottom, NO_TEXTURE},
                                              {right, bottom, NO_TEXTURE}}});
}

void Painter::drawContent(DisplayObject& object)
{
    // `drawChild` does this for all other objects, but masks are not drawn by it
    object._isChanged = object._mustRedrawDescendants = false;
    object.draw(*this);
}

void Painter::beginColorMatrix(const DrawState::ColorMatrix& matrix)
{
    // A copy, since `_state.colorMatrix` is overwritten while the product is computed.
    const DrawState::ColorMatrix outer = _state.colorMatrix;
    for (size_t row = 0; row < 12; row += 4)
        for (size_t part = 0; part < 4; ++part)
            _state.colorMatrix[row + part] = outer[row] * matrix[part] + outer[row + 1] * matrix[4 + part] +
                                             outer[row + 2] * matrix[8 + part] + (part == 3 ? outer[row + 3] : 0);
    _needsNewCommand = true;
}

// `colorMatrix()` returns a reference to the current matrix, so the caller has to copy it before
// `beginColorMatrix`.
void Painter::endColorMatrix(const DrawState::ColorMatrix& before)
{
    _state.colorMatrix = before;
    _needsNewCommand = true;
}
