#include "display/Painter.h"

#include "display/Filter.h"
#include "display/Stage.h"
#include "display/Texture.h"
#include "display/TexturePage.h"
#include "gpu/Gpu.h"

#include <algorithm>

namespace {

constexpr uint32_t PLAIN_ONLY = 0; // the texture of a command whose pieces need none

bool isUpright(const Matrix& m)
{
    return (m.b == 0 && m.c == 0) || (m.a == 0 && m.d == 0);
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

} // namespace

Painter::Painter() = default;
Painter::~Painter() = default;

bool Painter::show(Stage& stage, int windowWidth, int windowHeight, const Rect& viewport)
{
    Gpu& gpu = Gpu::current();
    const bool isSame = windowWidth == _width && windowHeight == _height && viewport == _viewport && !_isForgotten;
    if (isSame && !stage._isChanged && !stage._isMoved && gpu.textureChanges() == _textureChanges)
        return false;

    std::swap(_frame, _last);
    _viewport = viewport;
    _keeps = true;
    begin(windowWidth, windowHeight);
    _state.clip = overlap(_state.clip, toPixels(viewport));
    _root.matrix = {viewport.width / stage.stageWidth(),   0,          0,
                    viewport.height / stage.stageHeight(), viewport.x, viewport.y};
    _root.isAnew = !isSame;
    _isForgotten = false;
    child(stage);
    copyTaken();
    gpu.draw(nullptr, _width, _height, {_frame.corners.data(), _frame.pieces * 4}, _frame.commands,
             packColor(stage.color(), 1));
    _textureChanges = gpu.textureChanges();
    return true;
}

void Painter::drawOn(GpuTexture& target, DisplayObject& object, const Matrix& matrix, DrawState::Blend blend,
                     std::optional<uint32_t> background)
{
    begin(target.width(), target.height());
    _state.blend = blend;
    _root.matrix = matrix;
    drawInside(object);
    Gpu::current().draw(&target, _width, _height, {_frame.corners.data(), _frame.pieces * 4}, _frame.commands,
                        background);
}

void Painter::begin(int width, int height)
{
    _width = width;
    _height = height;
    _frame.pieces = 0;
    _frame.commands.clear();
    _takenFirst = _takenEnd = 0;
    _state = {};
    _state.clip = {0, 0, width, height};
    _isStateNew = true;
    _root = {};
    _view = &_root;
}

/// An object that did not change is not asked again: its pieces are taken over from the last frame, where they lie at
/// the same place within those of its parent. So every object above must have been taken or drawn there as well; one
/// that was not seen is marked as moved, which has all in it drawn anew when it shows.
void Painter::child(DisplayObject& object)
{
    if (!object._isVisible || object._alpha <= 0 || object._scaleX == 0 || object._scaleY == 0) {
        object._isMoved = true;
        return;
    }
    const size_t first = count();
    const View& outer = *_view;
    if (!outer.isAnew && !object._isMoved && !object._isChanged)
        takeOver(outer.lastFirst + object._keptFirst, object._keptCount);
    else
        drawInside(object);
    object._keptFirst = static_cast<uint32_t>(first - outer.first);
    object._keptCount = static_cast<uint32_t>(count() - first);
}

void Painter::drawInside(DisplayObject& object)
{
    View* outer = _view;
    View view{outer->matrix * object.matrix(), outer->alpha * object._alpha, count(),
              outer->lastFirst + object._keptFirst, outer->isAnew || object._isMoved};
    _view = &view;
    object._isChanged = false; // first: what changes while it is drawn is for the next frame
    object._isMoved = !_keeps;
    if (object._mask)
        drawMasked(object);
    else
        object.draw(*this);
    _view = outer;
}

void Painter::takeOver(size_t first, size_t count)
{
    if (count == 0)
        return;
    if (first != _takenEnd || _takenFirst == _takenEnd) {
        copyTaken();
        _takenFirst = first;
    }
    _takenEnd = first + count;
}

void Painter::copyTaken()
{
    if (_takenFirst == _takenEnd)
        return;
    auto command = std::ranges::upper_bound(_last.commands, _takenFirst, {}, &DrawCommand::first) - 1;
    const size_t first = _takenFirst, end = _takenEnd, to = _frame.pieces;
    _takenFirst = _takenEnd = 0;
    for (; command != _last.commands.end() && command->first < end; ++command)
        if (_frame.commands.empty() || !(_frame.commands.back().state == command->state))
            _frame.commands.push_back(
                {command->state, static_cast<uint32_t>(to + std::max<size_t>(command->first, first) - first)});
    const size_t corners = (end - first) * 4;
    if (_frame.corners.size() < to * 4 + corners)
        _frame.corners.resize((to * 4 + corners) * 2);
    std::copy_n(&_last.corners[first * 4], corners, &_frame.corners[to * 4]);
    _frame.pieces += end - first;
    _isStateNew = true;
}

/// Room for some pieces, drawn with the texture.
inline Vertex* Painter::add(const Texture* texture, size_t pieces)
{
    if (_takenFirst != _takenEnd)
        copyTaken();
    const uint32_t id = texture ? texture->_page->id() : PLAIN_ONLY;
    const bool isSmooth = texture ? texture->_isSmooth : _state.isSmooth;
    if (_isStateNew || (texture && (id != _state.texture || isSmooth != _state.isSmooth)))
        beginCommand(id, isSmooth);
    const size_t first = _frame.pieces * 4;
    if (_frame.corners.size() < first + pieces * 4)
        _frame.corners.resize((first + pieces * 4) * 2);
    _frame.pieces += pieces;
    return &_frame.corners[first];
}

void Painter::beginCommand(uint32_t texture, bool isSmooth)
{
    DrawCommand* before = _frame.commands.empty() ? nullptr : &_frame.commands.back();
    if (texture == PLAIN_ONLY && before) { // any texture will do
        _state.texture = before->state.texture;
        _state.isSmooth = before->state.isSmooth;
    } else {
        _state.texture = texture;
        _state.isSmooth = isSmooth;
    }
    _isStateNew = false;
    if (before && before->state.texture == PLAIN_ONLY) {
        before->state.texture = _state.texture;
        before->state.isSmooth = _state.isSmooth;
    }
    if (!before || !(before->state == _state))
        _frame.commands.push_back({_state, static_cast<uint32_t>(_frame.pieces)});
}

bool Painter::isOutside(const Vertex* corners) const
{
    const auto [x0, y0, x1, y1] = std::array{static_cast<float>(_state.clip.x), static_cast<float>(_state.clip.y),
                                             static_cast<float>(_state.clip.x + _state.clip.width),
                                             static_cast<float>(_state.clip.y + _state.clip.height)};
    const Vertex &a = corners[0], &b = corners[1], &c = corners[2], &d = corners[3];
    return std::max(std::max(a.x, b.x), std::max(c.x, d.x)) <= x0 ||
           std::min(std::min(a.x, b.x), std::min(c.x, d.x)) >= x1 ||
           std::max(std::max(a.y, b.y), std::max(c.y, d.y)) <= y0 ||
           std::min(std::min(a.y, b.y), std::min(c.y, d.y)) >= y1;
}

void Painter::picture(const Texture& texture, Color tint)
{
    piece(texture, texture._area, texture._pageArea, tint);
}

void Painter::piece(const Texture& texture, const Rect& place, const Rect& part, Color tint)
{
    if (texture.isDisposed())
        return;
    Vertex* corners = add(&texture, 1);
    const Matrix& m = _view->matrix;
    const uint32_t color = packColor(tint, _view->alpha);
    const Point at = m * Point{place.x, place.y};
    const float x = static_cast<float>(at.x), y = static_cast<float>(at.y);
    const float ax = static_cast<float>(m.a * place.width), ay = static_cast<float>(m.b * place.width);
    const float bx = static_cast<float>(m.c * place.height), by = static_cast<float>(m.d * place.height);
    const float u0 = static_cast<float>(part.x), v0 = static_cast<float>(part.y);
    const float u1 = static_cast<float>(part.right()), v1 = static_cast<float>(part.bottom());
    corners[0] = {x, y, u0, v0, color};
    corners[1] = {x + ax, y + ay, u1, v0, color};
    corners[2] = {x + bx, y + by, u0, v1, color};
    corners[3] = {x + ax + bx, y + ay + by, u1, v1, color};
    if (isOutside(corners))
        --_frame.pieces;
}

void Painter::pieces(const Texture* texture, std::span<const Vertex> corners)
{
    if (corners.empty() || (texture && texture->isDisposed()))
        return;
    Vertex* out = add(texture, corners.size() / 4);
    const Matrix& m = _view->matrix;
    const uint32_t alpha = static_cast<uint32_t>(std::clamp(_view->alpha, 0.0, 1.0) * 256 + 0.5);
    const auto fade = [alpha](uint32_t color) {
        const uint32_t low = (color & 0x00ff00ff) * alpha >> 8, high = (color >> 8 & 0x00ff00ff) * alpha;
        return (low & 0x00ff00ff) | (high & 0xff00ff00);
    };
    for (const Vertex& corner : corners) {
        const Point at = m * Point{corner.x, corner.y};
        *out++ = {static_cast<float>(at.x), static_cast<float>(at.y), corner.u, corner.v,
                  alpha == 256 ? corner.color : fade(corner.color)};
    }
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
    const bool isMask = !isUpright(_view->matrix);
    const DrawState::Clip inner = overlap(_state.clip, toPixels(_view->matrix.around(rect)));
    if (inner.width == 0 || inner.height == 0)
        return false;
    _clips.push_back({_state.clip, isMask, rect});
    _state.clip = inner;
    _isStateNew = true;
    return true;
}

void Painter::endClip()
{
    _state.clip = _clips.back().outer;
    _isStateNew = true;
    _clips.pop_back();
}

void Painter::drawMasked(DisplayObject& object)
{
    object.draw(*this);
}
