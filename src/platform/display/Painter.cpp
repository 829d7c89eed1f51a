#include "display/Painter.h"

#include "display/Filter.h"
#include "display/Stage.h"
#include "display/Texture.h"
#include "display/TexturePage.h"
#include "gpu/Gpu.h"

#include <algorithm>
#include <utility>

namespace {

constexpr uint32_t PLAIN_ONLY = 0; // the texture of a command that only has quads without a texture

bool isUpright(const Matrix& m)
{
    constexpr double NOTHING = 1e-9; // tolerance for rounding errors of multiplied rotations
    return (std::abs(m.b) < NOTHING && std::abs(m.c) < NOTHING) || (std::abs(m.a) < NOTHING && std::abs(m.d) < NOTHING);
}

DrawState::Clip toPixels(const Rect& rect)
{
    const auto round = [](double edge) { return static_cast<int>(std::floor(std::clamp(edge, -1e6, 1e6) + 0.5)); };
    const int x = round(rect.x), y = round(rect.y);
    return {x, y, std::max(0, round(rect.right()) - x), std::max(0, round(rect.bottom()) - y)};
}

DrawState::Clip overlap(const DrawState::Clip& a, const DrawState::Clip& b)
{
    const int x = std::max(a.x, b.x), y = std::max(a.y, b.y);
    return {x, y, std::max(0, std::min(a.x + a.width, b.x + b.width) - x),
            std::max(0, std::min(a.y + a.height, b.y + b.height) - y)};
}

/// White with an alpha from 0 to 1, multiplied as in `packColor`.
uint32_t whiteAt(double alpha)
{
    return static_cast<uint32_t>(static_cast<int>(alpha * 255 + 0.5)) * 0x01010101u;
}

} // namespace

Painter::Painter() = default;
Painter::~Painter() = default;

inline void Painter::drawInside(DisplayObject& object, size_t first, bool mustRedrawAll)
{
    View* outer = _view;
    View view{outer->matrix * object.matrix(), outer->alpha * object._alpha, first,
              outer->lastFirst + object._keptFirst, mustRedrawAll};
    _view = &view;
    const bool isChanged = object._isChanged;
    object._isChanged = false; // before `draw`, so that changes made by `draw` count for the next frame
    object._isMoved = false;
    object._isKept = _keeps;
    if (object._mask || object._filter) [[unlikely]]
        drawSpecial(object, isChanged);
    else
        object.draw(*this);
    _view = outer;
}

void Painter::makeRoom(size_t count)
{
    _frame.room = (_frame.pieces + count) * 2;
    _frame.corners.resize(_frame.room * 4);
}

/// Sets the texture of the next quads.
inline void Painter::use(uint32_t texture, bool isSmooth)
{
    if (_isStateNew || texture != _state.texture || isSmooth != _state.isSmooth)
        beginCommand(texture, isSmooth);
}

/// Adds quads to the frame and returns their corners, which the caller has to fill in.
inline GpuVertex* Painter::add(size_t count)
{
    if (_frame.pieces + count > _frame.room)
        makeRoom(count);
    GpuVertex* corners = &_frame.corners[_frame.pieces * 4];
    _frame.pieces += count;
    return corners;
}

bool Painter::show(std::span<const Layer> layers, int windowWidth, int windowHeight)
{
    Gpu& gpu = Gpu::current();
    const bool isSame = windowWidth == _width && windowHeight == _height && !_isForgotten &&
                        gpu.contexts() == _context && std::ranges::equal(layers, _shown, {}, [](const Layer& layer) {
                            return Shown{&layer.stage, layer.viewport};
                        });
    const bool isChanged =
        std::ranges::any_of(layers, [](const Layer& layer) { return layer.stage._isChanged || layer.stage._isMoved; });
    if (isSame && !isChanged && gpu.textureChanges() == _textureChanges)
        return false;

    std::swap(_frame, _last);
    _shown.clear();
    _keeps = true;
    begin(windowWidth, windowHeight);
    _root.isAnew = !isSame;
    _isWhole = std::exchange(_isForgotten, false);
    ++_frameNumber;
    _context = gpu.contexts();
    for (const auto& [stage, viewport] : layers) {
        _shown.push_back({&stage, viewport});
        setClip(overlap({0, 0, _width, _height}, toPixels(viewport)));
        _root.matrix = {viewport.width / stage.stageWidth(),   0,          0,
                        viewport.height / stage.stageHeight(), viewport.x, viewport.y};
        child(stage);
    }
    copyTaken();
    gpu.draw(nullptr, _width, _height, {_frame.corners.data(), _frame.pieces * 4}, _frame.commands,
             layers.empty() ? 0 : packColor(layers.front().stage.color(), 1));
    _textureChanges = gpu.textureChanges();
    return true;
}

void Painter::drawOn(GpuTexture& target, const Matrix& matrix, DrawState::Blend blend,
                     std::optional<uint32_t> background, const std::function<void(Painter&)>& draw)
{
    begin(target.width(), target.height());
    _state.blend = blend;
    _root.matrix = matrix;
    draw(*this);
    Gpu::current().draw(&target, _width, _height, {_frame.corners.data(), _frame.pieces * 4}, _frame.commands,
                        background);
}

Rect Painter::alignToPixels(const Rect& area) const
{
    const Matrix& m = _view->matrix;
    if (m.b != 0 || m.c != 0 || m.a <= 0 || m.d <= 0)
        return area;
    const double x = std::floor(m.tx + area.x * m.a), y = std::floor(m.ty + area.y * m.d);
    const double right = std::ceil(m.tx + area.right() * m.a), bottom = std::ceil(m.ty + area.bottom() * m.d);
    return {(x - m.tx) / m.a, (y - m.ty) / m.d, (right - x) / m.a, (bottom - y) / m.d};
}

Ref<Texture> Painter::takePicture(const Rect& area, double pixelScale, const std::function<void(Painter&)>& draw)
{
    constexpr double MOST_PIXELS = 4096; // width and height that every device supports
    const double scale = std::min(pixelScale, MOST_PIXELS / std::max({area.width, area.height, 1.0}));
    const int width = static_cast<int>(std::ceil(area.width * scale)),
              height = static_cast<int>(std::ceil(area.height * scale));
    if (width < 1 || height < 1)
        return nullptr;
    if (!_forPictures)
        _forPictures = std::make_unique<Painter>();
    const Ref<Texture> picture = Texture::empty(width, height, {.scale = scale});
    _forPictures->drawOn(*picture->_page->memory(), {scale, 0, 0, scale, -area.x * scale, -area.y * scale},
                         DrawState::Blend::OVER, 0, draw);
    return picture;
}

void Painter::begin(int width, int height)
{
    _width = width;
    _height = height;
    _frame.pieces = 0;
    _frame.commands.clear();
    _takenFirst = _takenEnd = 0;
    _state = {};
    setClip({0, 0, width, height});
    _isStateNew = true;
    _root = {};
    _view = &_root;
}

/// The quads of an unchanged object are copied from the last frame. Their index is stored relative to the parent's
/// first quad, so it is only valid if the parent was part of the last frame, too. This is why an invisible object stays
/// marked as moved until it is drawn again.
void Painter::child(DisplayObject& object)
{
    if (!object._isVisible || object._alpha * object._scaleX * object._scaleY == 0)
        return; // `_isMoved` stays true
    const size_t first = _frame.pieces;
    const View& outer = *_view;
    const bool mustRedrawAll = outer.isAnew | object._isMoved | !object._isKept;
    if (!(mustRedrawAll | object._isChanged))
        takeOver(outer.lastFirst + object._keptFirst, object._keptCount);
    else
        drawInside(object, first, mustRedrawAll);
    object._keptFirst = static_cast<uint32_t>(first - outer.first);
    object._keptCount = static_cast<uint32_t>(_frame.pieces - first);
}

void Painter::takeOver(size_t first, size_t count)
{
    if (count == 0)
        return;
    if (first != _takenEnd) {
        copyTaken();
        _takenFirst = first;
    }
    _takenEnd = first + count;
    _frame.pieces += count;
    _isStateNew = true;
}

void Painter::copyTaken()
{
    if (_takenFirst == _takenEnd)
        return;
    const size_t first = std::exchange(_takenFirst, 0), end = std::exchange(_takenEnd, 0);
    const size_t to = _frame.pieces - (end - first);
    if (_frame.pieces > _frame.room)
        makeRoom(0);
    std::copy_n(&_last.corners[first * 4], (end - first) * 4, &_frame.corners[to * 4]);
    auto command = std::ranges::upper_bound(_last.commands, first, {}, &DrawCommand::first) - 1;
    for (; command != _last.commands.end() && command->first < end; ++command)
        if (_frame.commands.empty() || !(_frame.commands.back().state == command->state))
            _frame.commands.push_back(
                {command->state, static_cast<uint32_t>(to + std::max<size_t>(command->first, first) - first)});
    _isStateNew = true;
}

void Painter::beginCommand(uint32_t texture, bool isSmooth)
{
    copyTaken();
    _state.texture = texture;
    _state.isSmooth = isSmooth;
    _isStateNew = false;
    DrawCommand* before = _frame.commands.empty() ? nullptr : &_frame.commands.back();
    if (before && before->state.texture == PLAIN_ONLY) { // it can use any texture
        before->state.texture = texture;
        before->state.isSmooth = isSmooth;
    }
    if (!before || !(before->state == _state))
        _frame.commands.push_back({_state, static_cast<uint32_t>(_frame.pieces)});
}

/// Removes the last quads, which are outside of the clip rectangle.
void Painter::takeBack(size_t count)
{
    _frame.pieces -= count;
    if (_frame.commands.back().first < _frame.pieces)
        return;
    _frame.commands.pop_back(); // the command has no quads left
    _state.texture = _frame.commands.empty() ? PLAIN_ONLY : _frame.commands.back().state.texture;
    _isStateNew = true;
}

void Painter::picture(const Texture& texture, Color tint)
{
    use(texture._page->id(), texture._isSmooth);
    GpuVertex* corners = add(1);

    const Matrix& m = _view->matrix;
    const Rect& place = texture._area;
    const float x = static_cast<float>(m.a * place.x + m.c * place.y + m.tx);
    const float y = static_cast<float>(m.b * place.x + m.d * place.y + m.ty);
    const float acrossX = static_cast<float>(m.a * place.width), acrossY = static_cast<float>(m.b * place.width);
    const float downX = static_cast<float>(m.c * place.height), downY = static_cast<float>(m.d * place.height);
    const float farX = x + acrossX + downX, farY = y + acrossY + downY;
    const uint32_t color = tint == 0xffffff ? whiteAt(_view->alpha) : packColor(tint, _view->alpha);
    corners[0] = {x, y, texture._corners[0], color};
    corners[1] = {x + acrossX, y + acrossY, texture._corners[1], color};
    corners[2] = {x + downX, y + downY, texture._corners[2], color};
    corners[3] = {farX, farY, texture._corners[3], color};

    // Quickly skips most quads outside of the clip rectangle: compares the distance between the first corner and the
    // centre of the clip.
    const float reach = std::abs(acrossX) + std::abs(acrossY) + std::abs(downX) + std::abs(downY);
    if (std::abs(x - _clipX) > _clipWidth + reach || std::abs(y - _clipY) > _clipHeight + reach)
        takeBack(1);
}

void Painter::piece(const Texture& texture, const Rect& place, const Rect& part, Color tint, double alpha)
{
    Vertex corners[4];
    for (int i = 0; i < 4; ++i)
        corners[i] = {static_cast<float>(i % 2 ? place.right() : place.x),
                      static_cast<float>(i / 2 ? place.bottom() : place.y),
                      static_cast<float>(i % 2 ? part.right() : part.x),
                      static_cast<float>(i / 2 ? part.bottom() : part.y), packColor(tint, alpha)};
    pieces(&texture, corners);
}

void Painter::pieces(const Texture* texture, std::span<const Vertex> corners)
{
    if (corners.empty())
        return;
    if (texture)
        use(texture->_page->id(), texture->_isSmooth);
    else
        use(_state.texture, _state.isSmooth); // keeps the current texture, since these quads need none
    GpuVertex* out = add(corners.size() / 4);
    const Matrix& m = _view->matrix;
    const uint32_t alpha = static_cast<uint32_t>(std::clamp(_view->alpha, 0.0, 1.0) * 256 + 0.5);
    const auto fade = [alpha](uint32_t color) {
        const uint32_t low = (color & 0x00ff00ff) * alpha >> 8, high = (color >> 8 & 0x00ff00ff) * alpha;
        return (low & 0x00ff00ff) | (high & 0xff00ff00);
    };
    float left = 1e9f, top = 1e9f, right = -1e9f, bottom = -1e9f;
    for (const Vertex& corner : corners.first(corners.size() / 4 * 4)) {
        const float x = static_cast<float>(m.a * corner.x + m.c * corner.y + m.tx);
        const float y = static_cast<float>(m.b * corner.x + m.d * corner.y + m.ty);
        left = std::min(left, x), right = std::max(right, x);
        top = std::min(top, y), bottom = std::max(bottom, y);
        *out++ = {x, y, GpuVertex::pack(corner.u, corner.v), alpha == 256 ? corner.color : fade(corner.color)};
    }
    if (left > _clipX + _clipWidth || right < _clipX - _clipWidth || top > _clipY + _clipHeight ||
        bottom < _clipY - _clipHeight)
        takeBack(corners.size() / 4);
}

bool Painter::beginSolid()
{
    if (_view->alpha < 1 || _state.blend != DrawState::Blend::OVER)
        return false;
    _state.blend = DrawState::Blend::SOLID;
    _isStateNew = true;
    return true;
}

void Painter::endSolid()
{
    _state.blend = DrawState::Blend::OVER;
    _isStateNew = true;
}

double Painter::pixelScale() const
{
    return std::sqrt(std::abs(_view->matrix.determinant()));
}

void Painter::snap()
{
    Matrix& m = _view->matrix;
    if (m.b != 0 || m.c != 0)
        return;
    m.tx = std::floor(m.tx + 0.5);
    m.ty = std::floor(m.ty + 0.5);
}

bool Painter::beginClip(const Rect& rect)
{
    const DrawState::Clip inner = overlap(_state.clip, toPixels(_view->matrix.around(rect)));
    if (inner.width == 0 || inner.height == 0)
        return false;
    Clipped clipped{_state.clip, {}};
    setClip(inner);
    if (!isUpright(_view->matrix) && beginMask([&] { fill(rect); }))
        clipped.turned = rect;
    _clips.push_back(clipped);
    return true;
}

void Painter::endClip()
{
    const Clipped clipped = _clips.back();
    _clips.pop_back();
    if (clipped.turned)
        endMask([&] { fill(*clipped.turned); });
    setClip(clipped.outer);
}

void Painter::setClip(const DrawState::Clip& clip)
{
    _state.clip = clip;
    _isStateNew = true;
    _clipWidth = static_cast<float>(clip.width) / 2;
    _clipHeight = static_cast<float>(clip.height) / 2;
    _clipX = static_cast<float>(clip.x) + _clipWidth;
    _clipY = static_cast<float>(clip.y) + _clipHeight;
}

/// Draws an object that has a mask or a filter. The mask also cuts off what the filter adds, such as a glow.
void Painter::drawSpecial(DisplayObject& object, bool isChanged)
{
    const auto mask = [&] {
        View view{_view->matrix * object._mask->matrix()};
        View* outer = std::exchange(_view, &view);
        content(*object._mask);
        _view = outer;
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
/// only drawn where all current masks overlap. Returns false if masks are nested too deeply.
bool Painter::beginMask(const std::function<void()>& draw)
{
    constexpr int DEEPEST = 255;
    if (_state.stencil >= DrawState::Stencil::ADD_MASK || _state.depth == DEEPEST) // masks of masks are ignored
        return false;
    drawMask(draw, DrawState::Stencil::ADD_MASK, _state.depth + 1);
    return true;
}

void Painter::endMask(const std::function<void()>& draw)
{
    drawMask(draw, DrawState::Stencil::REMOVE_MASK, _state.depth - 1);
}

void Painter::drawMask(const std::function<void()>& draw, DrawState::Stencil stencil, int depth)
{
    const bool keeps = std::exchange(_keeps, false); // since `endMask` draws the mask again
    _state.stencil = stencil;
    _isStateNew = true;
    draw();
    _state.depth = static_cast<uint8_t>(depth);
    _state.stencil = depth > 0 ? DrawState::Stencil::INSIDE : DrawState::Stencil::IGNORED;
    _isStateNew = true;
    _keeps = keeps;
}

void Painter::fill(const Rect& rect)
{
    constexpr float NO_TEXTURE = Vertex::PLAIN;
    const float left = static_cast<float>(rect.x), right = static_cast<float>(rect.right());
    const float top = static_cast<float>(rect.y), bottom = static_cast<float>(rect.bottom());
    pieces(nullptr, std::array<Vertex, 4>{{{left, top, NO_TEXTURE},
                                           {right, top, NO_TEXTURE},
                                           {left, bottom, NO_TEXTURE},
                                           {right, bottom, NO_TEXTURE}}});
}

void Painter::content(DisplayObject& object)
{
    object._isChanged = object._isMoved = false; // for masks, which `drawChild` doesn't draw
    object.draw(*this);
}

void Painter::beginColors(const DrawState::Colors& matrix)
{
    const DrawState::Colors outer = _state.colors;
    for (size_t row = 0; row < 12; row += 4)
        for (size_t part = 0; part < 4; ++part)
            _state.colors[row + part] = outer[row] * matrix[part] + outer[row + 1] * matrix[4 + part] +
                                        outer[row + 2] * matrix[8 + part] + (part == 3 ? outer[row + 3] : 0);
    _isStateNew = true;
}

void Painter::endColors(const DrawState::Colors& before)
{
    _state.colors = before;
    _isStateNew = true;
}
